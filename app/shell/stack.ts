import { ref, shallowReactive, type App } from 'vue'
import { createRouter, createWebHistory, type RouteLocationNormalized } from 'vue-router'
import { confirmWhile } from './dialogs'
import { expectReopening, forgetEarlierInput, forgetInputIfReopened, storeInput } from './storedInput'
import { closeOverlay } from './overlays'
import type { StackedPage } from './stackedPage'
import { coverTappedPlace } from './tappedPlace'

export const homePath = '/office/home/main'

/** Query for a page to be opened. Values become texts; undefined, null and false are left out. */
export type Query = Record<string, string | number | boolean | undefined | null>

export const stack = shallowReactive<StackedPage[]>([])
document.addEventListener('visibilitychange', () => document.hidden && storeInput(stack))
export const currentPage = () => stack.at(-1)

export const unsavedInput = '填写的内容还没有保存'
export const unsentFiles = '有文件还没有上传成功'
/** Notices like a page's `unsavedNotice`, about work that goes on after its page has closed. */
export const lastingNotices = new Set<() => string>()

/** Says what would be lost if the app closed or reloaded. Returns "" if nothing would. */
export function unsavedAnywhere() {
  const notices = [...stack.map((page) => page.unsavedNotice), ...lastingNotices]
  return notices.map((notice) => notice?.()).find(Boolean) ?? ''
}

/**
 * Must be called before the app reloads itself, after the person has agreed. Stores their input, and keeps the browser from
 * asking them again.
 */
export function prepareReload() {
  storeInput(stack)
  for (const page of stack) page.unsavedNotice = undefined
  lastingNotices.clear()
}

/**
 * Returns the function that loads a route's page. Routes hold `{ load }` instead of a component
 * (scripts/pages-by-folder.ts), so that a page's frame shows while its script loads.
 */
export const pageLoaderOf = ({ matched }: Pick<RouteLocationNormalized, 'matched'>) =>
  (matched.at(-1)!.components!.default as unknown as StackedPage).load

export const browserHistory = createWebHistory()
/** main.ts adds the routes of the pages: pages import this file, so importing them here would be circular. */
export const router = createRouter({
  history: browserHistory,
  routes: [{ path: '/:path(.*)*', name: 'unknown', component: {} }],
  sensitive: true,
})

/** Whether there is a page for this route. Some products lack pages that others have. */
export const hasPage = (route: string) => router.resolve(absolute(route)).name !== 'unknown'

/**
 * Opens a page above the current one. `title` is shown until the page sets its own. With the `key` of an earlier page,
 * the new one gets that page's stored input. Returns false if there is no page for the route.
 */
export const open = (route: string, query?: Query, title?: string, key?: string) => go('push', route, query, title, key)

/** Opens a page in place of the one on screen. */
export const replace = (route: string, query?: Query, title?: string) => go('replace', route, query, title)

/** Closes all pages and opens another one. Unlike `back`, doesn't ask before unsaved input is lost. */
export const relaunch = (route: string, query?: Query) => go('relaunch', route, query)

/**
 * Goes back by `steps` pages, or to the home page if fewer lie below this one. Asks first if unsaved input would be
 * lost.
 */
export function back(steps = 1) {
  // After saving, the app goes back by itself. A tap at that moment would close the page below, too, or even leave the
  // app.
  if (isLeaving && performance.now() - leftAt < 2000) return
  if (currentPage()?.unsavedNotice?.()) return askToLeave(steps)
  if (steps < stack.length) {
    isLeaving = true
    leftAt = performance.now()
    // On slow phones, the page stays for a moment: another tap on “保存” would save a second record.
    coverTappedPlace()
    router.go(-steps)
  } else if (currentPage()?.path !== homePath) relaunch(homePath)
}

/**
 * Asks whether to leave a page or sheet although something would be lost. `notice` says what, such as `unsavedInput`, and
 * returns "" once nothing would: then the question closes, for example because the form has been saved meanwhile.
 */
export const confirmLeaving = (notice: () => string) =>
  confirmWhile(() => !!notice(), `${notice()}，确定要离开吗?`, '离开', { cancelButtonText: '继续填写' })

async function askToLeave(steps?: number) {
  const page = currentPage()!
  if (!(await confirmLeaving(() => page.unsavedNotice?.() ?? '')) || currentPage() !== page) return
  page.unsavedNotice = undefined
  forgetEarlierInput([page.inputKey])
  back(steps)
}

window.addEventListener('beforeunload', (event) => {
  if (unsavedAnywhere()) event.preventDefault()
})

/**
 * True from a call of `back` until the browser has gone back. Meanwhile, `beforeEach` doesn't stop for open sheets or
 * unsaved input.
 */
let isLeaving = false
let leftAt = 0
/** The page on screen; undefined while it is being closed. */
export const settledPage = () => (isLeaving ? undefined : currentPage())

/** Calls the callback of this name on the page below. Returns undefined if there is none. */
export const callPageBelow = (name: string | undefined, value?: unknown) =>
  name ? stack.at(-2)?.callbacks[name]?.(value) : undefined

/**
 * False until the page in the browser's address is open. App.vue shows no page before that: the home page, which opens
 * first and is then covered, would load its data in vain.
 */
export const hasStarted = ref(false)

/** A page below another one, as the browser's history remembers it: after a reload, it can be opened again. */
export type PageBelow = {
  key: string
  position: number
  route: string
}

/**
 * Opens the page that the browser's address names. Below it lie the pages that were there before the browser reloaded
 * the app or, if there were none, the home page.
 */
export async function start(app: App) {
  const { pagesBelow = [] } = history.state as { pagesBelow?: readonly PageBelow[] }
  const { pathname, search } = window.location
  // Vue Router now begins to open the page in the address.
  app.use(router)
  if (pagesBelow.length && hasPage(pathname + search)) {
    for (const { key, position, route } of pagesBelow) stack.push(pageAt(router.resolve(route), key, position))
    // Vue Router opens the page on top by itself.
    await router.isReady()
  } else {
    // An invitation link may name a product's home page, with the address of the invitation in `goto`. Only members can
    // open that page: open the app's own home page instead, which leads on to `goto`.
    const isHome = pathname === homePath || (pathname.endsWith('/home/main') && new URLSearchParams(search).has('goto'))
    await relaunch(homePath + (isHome ? search : ''))
    if (!isHome && hasPage(pathname + search)) await open(pathname + search)
  }
  hasStarted.value = true
}

type Way = 'push' | 'replace' | 'relaunch'

/** Pages that are being opened, by their key in the browser's history. `depth` is the number of pages left below. */
const coming = new Map<string, { depth: number; title: string }>()
let keys = 0

async function go(way: Way, route: string, query: Query = {}, title = '', pageKey = `${Date.now()}-${keys++}`) {
  const target = router.resolve(absolute(route))
  if (target.name === 'unknown') return false
  // `false` is left out: pages only check whether a flag is in their query.
  const given = Object.entries(query).filter(([, value]) => value !== undefined && value !== null && value !== false)
  const below = stack.slice(0, { push: stack.length, replace: -1, relaunch: 0 }[way])
  coming.set(pageKey, { depth: below.length, title })
  const pagesBelow = below.map(({ key, position, route }) => ({ key, position, route }))
  try {
    await router.push({
      path: target.path,
      query: { ...target.query, ...Object.fromEntries(given.map(([key, value]) => [key, String(value)])) },
      replace: way !== 'push',
      force: true,
      state: { pageKey, pagesBelow },
    })
  } finally {
    coming.delete(pageKey)
  }
  return true
}

/** Makes a route absolute: "info?inId=7" on /lend/stockin/main becomes "/lend/stockin/info?inId=7". */
const absolute = (route: string) =>
  route.startsWith('/') ? route : (currentPage()?.path ?? homePath).replace(/[^/]*$/, '') + route

/** The back button first closes an open sheet, drawer or picture. Only the next tap leaves the page. */
router.beforeEach(() => {
  if (coming.size > 0 || isLeaving) return true
  if (closeOverlay()) return false
  if (!currentPage()?.unsavedNotice?.()) return true
  askToLeave()
  return false
})

/**
 * Updates the stack after each move in the browser's history: people also go back with the browser's or the phone's
 * button.
 */
router.afterEach((to, _from, failure) => {
  isLeaving = false
  if (failure) return
  const { pageKey = '', position = 0 } = (history.state ?? {}) as { pageKey?: string; position?: number }
  const { depth, title } = coming.get(pageKey) ?? {}
  const known = stack.findIndex((page) => page.key === pageKey)
  if (depth !== undefined) {
    stack.splice(depth, stack.length, pageAt(to, pageKey, position, stack[depth - 1], title))
  } else if (known >= 0) {
    stack.splice(known + 1)
  } else if (position > (currentPage()?.position ?? 0)) {
    // The browser's forward button or a reload leads to a page that was closed: open it again.
    stack.push(pageAt(to, pageKey, position))
  } else {
    // The person has gone back to a page that the last `relaunch` closed: open the home page instead.
    relaunch(homePath)
    return
  }
  const awaited = callbackNeededBy(currentPage()!)
  if (awaited && !stack.at(-2)?.callbacks[awaited]) {
    expectReopening(currentPage()!.inputKey)
    return back()
  }
  // After a crash, a form that was given up would otherwise come back.
  storeInput(stack)
  coverTappedPlace()
  refreshCurrentPage()
})

/** Refreshes the page on top. */
export const refreshCurrentPage = () => Promise.all(currentPage()!.onShow.map((shown) => shown()))

/**
 * If a request got no reply, refreshes the page, because the server may have done what was asked. Otherwise the next
 * tap would be refused, as if somebody else had made that change. Forms aren't refreshed, so that they keep what was
 * typed. Returns undefined if nothing is refreshed.
 */
export function refreshIfOutcomeUnknown(error: unknown) {
  const isUnknown = (error as { reason?: string }).reason === 'network'
  return isUnknown && !currentPage()?.unsavedNotice ? refreshCurrentPage() : undefined
}

let isQuiet = false
/**
 * True only while `refreshQuietly` starts the page's requests: read it before the first `await`. If these requests fail
 * for lack of a connection, the page stays as it is and no message appears.
 */
export const isRefreshingQuietly = () => isQuiet

export function refreshQuietly() {
  isQuiet = true
  try {
    return refreshCurrentPage()
  } finally {
    isQuiet = false
  }
}

const isPicker = ({ query }: Pick<StackedPage, 'query'>) => !!query.callback?.startsWith('picked')

/**
 * Names the callback without which a page must close. After a reload, the page below no longer waits for a picker's
 * choice, which would be lost. A stock count below couldn't be told which of its differences were saved.
 */
export const callbackNeededBy = (page: Pick<StackedPage, 'query'>) =>
  isPicker(page) ? page.query.callback : page.query.counted && 'savedNote'

function pageAt(
  to: Omit<RouteLocationNormalized, 'name'>,
  key: string,
  position: number,
  below = currentPage(),
  title = '',
): StackedPage {
  const query = { ...to.query } as Record<string, string>
  const inputKey = below && isPicker({ query }) ? `${below.inputKey} ${to.fullPath}` : key
  forgetInputIfReopened(inputKey)
  return {
    key,
    inputKey,
    position,
    path: to.path,
    fullPath: to.fullPath,
    // The home page opens the link in its query only once.
    route: to.path === homePath ? to.path : to.fullPath,
    query,
    params: to.params as Record<string, string>,
    meta: to.meta,
    title,
    load: pageLoaderOf(to),
    callbacks: {},
    onShow: [],
    shownData: new Set(),
    retryables: shallowReactive(new Set()),
    inputs: new Set(),
  }
}
