import { ref, shallowReactive, type Component } from 'vue'
import { createRouter, createWebHistory, type RouteLocationNormalized, type RouteMeta } from 'vue-router'
import { handleHotUpdate, routes } from 'vue-router/auto-routes'
import { confirm } from './dialogs'
import { closeOverlay } from './overlays'
import type { HandledError } from '../utils/request'
import type { SeenState } from '../utils/seen'

export const homePath = '/office/home/main'

export type Query = Record<string, string | number | boolean | undefined | null>

/** A page on the stack. It stays alive, with what was typed in it, until it leaves the stack. */
export interface StackedPage {
  readonly key: string
  /** Its place in the browser's history. */
  readonly position: number
  readonly path: string
  readonly fullPath: string
  readonly query: Readonly<Record<string, string>>
  readonly params: Readonly<Record<string, string>>
  readonly meta: RouteMeta
  /** What whoever opened it knows of its title, until it says so itself. */
  readonly title: string
  readonly load: PageLoader
  /** Methods that the page above may call by name; a query can name nothing else. */
  readonly callbacks: Record<string, (value?: any) => unknown>
  readonly onShow: (() => unknown)[]
  /** What of the server's it shows, and in which state; see utils/seen.ts. */
  readonly shows: Set<SeenState>
  /** What it has asked the server for, whether there or not. */
  readonly asks: Set<Retryable>
  /** The state of which the person was told that it had changed. */
  acknowledgedState?: string
  /** Takes over into its form what others have changed. */
  mergeOthersChanges?: () => Promise<unknown>
  /** Whether something typed here would be lost. */
  holdsUnsaved?: () => boolean
  /** It was sent, but no reply came: nobody here knows whether it was saved. */
  isOutcomeUnknown?: boolean
  /** What was changed in a new record after it had been saved unnoticed, for the form that now changes the record. */
  corrections?: object
  /** What the person is told who is no longer in its team. */
  farewell?: Farewell
}

export interface Retryable {
  readonly hasFailed: boolean
  readonly isRefused?: boolean
  retry(): unknown
}

export interface Farewell {
  message: string
  confirmButtonText: string
}

export const stack = shallowReactive<StackedPage[]>([])
export const currentPage = () => stack.at(-1)

type PageLoader = () => Promise<{ default: Component }>

/** The build hands over each page unloaded, because its frame is to stand before its script is there. */
export const loaderOf = ({ matched }: Pick<RouteLocationNormalized, 'matched'>) =>
  (matched.at(-1)!.components!.default as unknown as { load: PageLoader }).load

export const router = createRouter({
  history: createWebHistory(),
  routes: [...routes, { path: '/:path(.*)*', name: 'unknown', component: {} }],
  sensitive: true,
})

// A page that is saved during development stays where it is: only its route is renewed.
if (import.meta.hot) handleHotUpdate({ ...router, clearRoutes: () => {}, replace: async () => {} })

/** Whether some page answers to this route. Rows and tabs that would lead nowhere are left out by it. */
export const hasPage = (route: string) => router.resolve(absolute(route)).name !== 'unknown'

/**
 * Puts a page on top, at first with the title that the caller knows. A route without a page changes nothing and
 * gives false.
 */
export const open = (route: string, query?: Query, title?: string) => go('push', route, query, title)

/** Puts a page in the place of the one on screen. */
export const replace = (route: string, query?: Query, title?: string) => go('replace', route, query, title)

/** Starts again with this page alone. */
export const relaunch = (route: string, query?: Query) => go('relaunch', route, query)

export function back(steps = 1) {
  if (currentPage()?.holdsUnsaved?.()) return askToLeave(steps)
  if (steps < stack.length) {
    isLeaving = true
    router.go(-steps)
  } else if (currentPage()?.path !== homePath) relaunch(homePath)
}

async function askToLeave(steps?: number) {
  const page = currentPage()!
  const state = page.isOutcomeUnknown ? '没有收到回复，不知道填写的内容是否已保存' : '填写的内容还没有保存'
  const leaves = await confirm(`${state}，确定要离开吗?`, '离开', { cancelButtonText: '继续填写' })
  if (!leaves || currentPage() !== page) return
  page.holdsUnsaved = undefined
  back(steps)
}

window.addEventListener('beforeunload', (event) => {
  if (stack.some((page) => page.holdsUnsaved?.())) event.preventDefault()
})

/** The app itself is going back, whatever lies over the page. The browser takes a moment for it. */
let isLeaving = false
/** What is on screen; nothing while its page is being left. */
export const settledPage = () => (isLeaving ? undefined : currentPage())

/** Calls a method of the page below that it offers under this name. */
export const callPageBelow = (name: string | undefined, value?: unknown) =>
  name ? stack.at(-2)?.callbacks[name]?.(value) : undefined

/** Until the first page is open nothing shows: the home below it would begin to load for nobody. */
export const hasStarted = ref(false)

/** The app always starts at the home; an address of an inner page opens above it. */
export async function start() {
  const { pathname, search } = window.location
  // Invitations may name a product's home to go on from, though outsiders have no team there.
  const isHome = pathname === homePath || (pathname.endsWith('/home/main') && new URLSearchParams(search).has('goto'))
  await relaunch(homePath + (isHome ? search : ''))
  if (!isHome && hasPage(pathname + search)) await open(pathname + search)
  hasStarted.value = true
}

type Way = 'push' | 'replace' | 'relaunch'

/** Pages on their way to the stack, by the key that they bear in the browser's history. */
const coming = new Map<string, { way: Way; title: string }>()
let keys = 0

async function go(way: Way, route: string, query: Query = {}, title = '') {
  const target = router.resolve(absolute(route))
  if (target.name === 'unknown') return false
  // Pages only ask whether a flag is there.
  const given = Object.entries(query).filter(([, value]) => value !== undefined && value !== null && value !== false)
  const pageKey = `${Date.now()}-${keys++}`
  coming.set(pageKey, { way, title })
  try {
    await router.push({
      path: target.path,
      query: { ...target.query, ...Object.fromEntries(given.map(([key, value]) => [key, String(value)])) },
      replace: way !== 'push',
      force: true,
      state: { pageKey },
    })
  } finally {
    coming.delete(pageKey)
  }
  return true
}

/** "info?inId=7" on /lend/stockin/main is /lend/stockin/info?inId=7. */
const absolute = (route: string) =>
  route.startsWith('/') ? route : (currentPage()?.path ?? homePath).replace(/[^/]*$/, '') + route

/** The back button closes what lies over the page before it leaves the page. */
router.beforeEach(() => {
  if (coming.size > 0 || isLeaving) return true
  if (closeOverlay()) return false
  if (!currentPage()?.holdsUnsaved?.()) return true
  askToLeave()
  return false
})

/** Keeps the stack in step with the browser's history, whose back button is the phone's as well. */
router.afterEach((to, _from, failure) => {
  isLeaving = false
  if (failure) return
  const { pageKey = '', position = 0 } = (history.state ?? {}) as { pageKey?: string; position?: number }
  const { way, title } = coming.get(pageKey) ?? {}
  const known = stack.findIndex((page) => page.key === pageKey)
  if (way) {
    const kept = { push: stack.length, replace: Math.max(stack.length - 1, 0), relaunch: 0 }[way]
    stack.splice(kept, stack.length, pageAt(to, pageKey, position, title))
  } else if (known >= 0) {
    stack.splice(known + 1)
  } else if (position > (currentPage()?.position ?? 0)) {
    // The browser's forward button, to a page that has been closed.
    stack.push(pageAt(to, pageKey, position))
  } else {
    // Below the bottom of the stack lies what was open before it was started again: only the home is left there.
    relaunch(homePath)
    return
  }
  refreshShown()
})

/** Lets the page on top show what has changed since it was last seen. */
export const refreshShown = () => Promise.all(currentPage()!.onShow.map((shown) => shown()))

/**
 * A call that failed without a reply may have been carried out. The page then shows how things stand; otherwise the person's
 * own change would look like somebody else's at the next tap. Forms keep what was typed.
 */
export function showOutcome(error: unknown) {
  const isUnknown = (error as HandledError).reason === 'network'
  if (isUnknown && !currentPage()?.holdsUnsaved) void refreshShown()
}

let isQuiet = false
/** Nobody waits for what is asked right now: without a connection, the page stays as it was and nothing is said. */
export const asksQuietly = () => isQuiet

export function refreshQuietly() {
  isQuiet = true
  try {
    return refreshShown()
  } finally {
    isQuiet = false
  }
}

function pageAt(to: RouteLocationNormalized, key: string, position: number, title = ''): StackedPage {
  return {
    key,
    position,
    path: to.path,
    fullPath: to.fullPath,
    query: { ...to.query } as Record<string, string>,
    params: to.params as Record<string, string>,
    meta: to.meta,
    title,
    load: loaderOf(to),
    callbacks: {},
    onShow: [],
    shows: new Set(),
    asks: shallowReactive(new Set()),
  }
}
