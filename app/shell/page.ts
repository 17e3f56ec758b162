import { inject, onUnmounted, watchPostEffect, type InjectionKey, type Ref } from 'vue'
import type { Card } from '../phone/share'
import { back, callPageBelow, settledPage, type Retryable, type StackedPage } from './stack'

/** What the frame around a page knows and offers. */
export interface Frame {
  page: StackedPage
  title: Ref<string>
  pullDown: Ref<(() => unknown) | undefined>
  reachBottom: Set<() => unknown>
  beforeSave: Set<() => unknown>
  footer: Readonly<Ref<HTMLElement | null>>
  /** What others get when the page is shared; there is no way to share it without. */
  card: Ref<(() => Card) | undefined>
  /** The guided tour leads through the page. */
  isTouring: Ref<boolean>
  /** What shows in its own place that something could not be loaded. */
  shownFailures: Set<symbol>
}

export const frameKey: InjectionKey<Frame> = Symbol('frame')

export const useFrame = () => {
  const frame = inject(frameKey)
  if (!frame) throw new Error('Only pages and what they hold can ask for the frame')
  return frame
}

const mayRetry = ({ hasFailed, isRefused }: Retryable) => hasFailed && !isRefused

/** Whether something is missing on the page that asking again may bring. */
export const hasFailures = ({ asks }: StackedPage) => [...asks].some(mayRetry)

/** Asks again for all that has failed on the page: whoever has a connection again taps once. */
export function retryFailed({ asks }: StackedPage, tapped?: Retryable) {
  const retries = [...asks].filter(mayRetry).map(({ retry }) => retry)
  // What stands in several places, or is no question of the page's own, is asked for once.
  new Set([...retries, ...(tapped ? [tapped.retry] : [])]).forEach((retry) => retry())
}

interface PageSettings {
  /** A text, or a function where it depends on what has loaded. */
  title?: string | (() => string | undefined)
  /** Methods that pages above may call when they hand something back. */
  callbacks?: StackedPage['callbacks']
}

/** The page's own query and title, and its way back. */
export function usePage({ title, callbacks }: PageSettings = {}) {
  const { page, title: shown } = useFrame()
  if (typeof title === 'string') shown.value = title
  // A function may read what the page's setup has yet to define.
  else if (title) watchPostEffect(() => (shown.value = title() || shown.value))
  Object.assign(page.callbacks, callbacks)
  return {
    query: page.query,
    params: page.params,
    path: page.path,
    /**
     * Hands `value` to the method of the page below that the query names as `callback`, and goes back; nothing
     * when the person has gone back already. `pages` says how many close, this one and some below.
     */
    close(value?: unknown, pages = 1) {
      if (settledPage() !== page) return
      callPageBelow(page.query.callback, value)
      back(pages)
    },
  }
}

/** Runs each time the page comes to the top again, not when it first opens. */
export function onReturn(handler: () => unknown) {
  const { page } = useFrame()
  page.onShow.push(handler)
  onUnmounted(() => page.onShow.splice(page.onShow.indexOf(handler), 1))
}

/** Lets the page be pulled down; the indicator turns until every `handler` has ended. */
export function onPullDown(handler: () => unknown) {
  const { pullDown } = useFrame()
  const others = pullDown.value
  pullDown.value = () => Promise.all([others?.(), handler()])
}

/** Lets the page be shared, from the corner of its title bar. */
export const onShare = (card: () => Card) => (useFrame().card.value = card)

/** Runs near the end of the page whenever the person scrolls: again and again, also while `handler` is at work. */
export function onReachBottom(handler: () => unknown) {
  const { reachBottom } = useFrame()
  reachBottom.add(handler)
  onUnmounted(() => reachBottom.delete(handler))
}

/** Runs before the page's form is saved. Saving waits for its end, and doesn't happen when it throws. */
export function beforeSave(handler: () => unknown) {
  const { beforeSave: handlers } = useFrame()
  handlers.add(handler)
  onUnmounted(() => handlers.delete(handler))
}
