import { inject, onUnmounted, watchPostEffect, type InjectionKey, type Ref } from 'vue'
import { HandledError } from './handledError'
import { back, callPageBelow, currentPage, refreshCurrentPage, settledPage, stack } from './stack'
import type { Retryable, StackedPage } from './stackedPage'

/** State that a page and its components share with the frame around them (PageFrame.vue). */
export interface Frame {
  page: StackedPage
  title: Ref<string>
  pullDown: Ref<(() => unknown) | undefined>
  reachBottom: Set<() => unknown>
  beforeSave: Set<() => unknown>
  footer: Readonly<Ref<HTMLElement | null>>
  /**
   * The page's own element. Sheets and pop-ups that should cover the whole page, even if they open from a drawer, teleport
   * there: they are hidden while another page lies above.
   */
  root: Readonly<Ref<HTMLElement | null>>
  /** Returns the title and address to share. If undefined, the page has no share button. */
  card: Ref<(() => SharedPage) | undefined>
  /** Whether the guided tour of this page is running. */
  isTouring: Ref<boolean>
  /**
   * Parts of the page that show a button "重试" of their own, each as a symbol. While there are any, the frame shows no
   * such button.
   */
  shownFailures: Set<symbol>
}

export const frameKey: InjectionKey<Frame> = Symbol('frame')

export const useFrame = () => {
  const frame = inject(frameKey)
  if (!frame) throw new Error('Only pages and what they hold can ask for the frame')
  return frame
}

const mayRetry = ({ hasFailed, isRefused }: Retryable) => hasFailed && !isRefused

/** Whether anything on the page has failed to load and can be tried again. */
export const hasFailures = ({ retryables }: StackedPage) => [...retryables].some(mayRetry)

/** Repeats everything that has failed to load on the page, so that one tap is enough once the connection is back. */
export const retryFailed = ({ retryables }: StackedPage) =>
  [...retryables].filter(mayRetry).forEach(({ retry }) => retry())

interface PageSettings {
  /** A text, or a function if the title depends on loaded data. */
  title?: string | (() => string | undefined)
  /** Functions by which pages that were opened from this one return a result. */
  callbacks?: StackedPage['callbacks']
}

/** Sets the title and callbacks of the page. Returns its address, its query and `close`. */
export function usePage({ title, callbacks }: PageSettings = {}) {
  const { page, title: shown } = useFrame()
  if (typeof title === 'string') shown.value = title
  // Runs only after the page's setup: `title` may use variables that are defined below this call.
  else if (title) watchPostEffect(() => (shown.value = title() || shown.value))
  Object.assign(page.callbacks, callbacks)
  /**
   * Closes this page, or the topmost `pages` pages. The page directly below gets `value`, through the callback that this
   * page's query names. Doesn't ask about unsaved input. If the person has already gone back, only refreshes the page that
   * they are on: it may show what has just been changed. If a link has opened another page above, waits until they are back.
   */
  function close(value?: unknown, pages = 1): void {
    page.unsavedNotice = undefined
    if (!stack.includes(page)) return void refreshCurrentPage()
    if (currentPage() !== page) return void page.onShow.push(() => close(value, pages))
    if (settledPage() !== page) return
    callPageBelow(page.query.callback, value)
    back(pages)
  }
  return { query: page.query, params: page.params, path: page.path, close }
}

/** Runs `handler` when the person returns to the page or the app refreshes it, but not when the page first opens. */
export function onReturn(handler: () => unknown) {
  const { page } = useFrame()
  page.onShow.push(handler)
  onUnmounted(() => page.onShow.splice(page.onShow.indexOf(handler), 1))
}

/** Runs `handler` when the person pulls the page down. The indicator turns until all handlers have ended. */
export function onPullDown(handler: () => unknown) {
  const { pullDown } = useFrame()
  const others = pullDown.value
  pullDown.value = () => Promise.all([others?.(), handler()])
}

/** A page to share with others. */
export interface SharedPage {
  title: string
  /** Address of the page within the app, with its query. */
  route: string
  /** Path of the picture that WeChat shows with the link; by default, the product's own. */
  picture?: string
  /** Link for people without the app; by default, the page itself. */
  address?: string
}

/** Adds a share button to the title bar. `pageToShare` returns what to share. */
export const addShareButton = (pageToShare: () => SharedPage) => (useFrame().card.value = pageToShare)

/**
 * Runs `handler` each time the person scrolls near the end of the page, even while an earlier call is still running.
 */
export function onReachBottom(handler: () => unknown) {
  const { reachBottom } = useFrame()
  reachBottom.add(handler)
  onUnmounted(() => reachBottom.delete(handler))
}

/** Runs `handler` before the page's form is saved, and waits for it. If it calls `cancelSave()`, nothing is saved. */
export function beforeSave(handler: () => unknown) {
  const { beforeSave: handlers } = useFrame()
  handlers.add(handler)
  onUnmounted(() => handlers.delete(handler))
}

/**
 * Cancels saving without a message: the caller has already told or asked the person something. Call this in a
 * `beforeSave` handler or in the function that sends the form.
 */
export function cancelSave(): never {
  throw new HandledError('cancelled')
}
