import { inject, onUnmounted, watchEffect, type InjectionKey, type Ref } from 'vue'
import { back, callPageBelow, type StackedPage } from './stack'

/** What the frame around a page knows and offers. */
export interface Frame {
  page: StackedPage
  title: Ref<string>
  pullDown: Ref<(() => unknown) | undefined>
  reachBottom: Set<() => unknown>
  footer: Readonly<Ref<HTMLElement | null>>
}

export const frameKey: InjectionKey<Frame> = Symbol('frame')

export const useFrame = () => {
  const frame = inject(frameKey)
  if (!frame) throw new Error('Only pages and what they hold can ask for the frame')
  return frame
}

interface PageSettings {
  /** A text, or a function where it depends on what has loaded. */
  title?: string | (() => string | undefined)
  /** Methods that pages above may call when they hand something back. */
  answers?: StackedPage['answers']
}

/** The page's own query and title, and its way back. */
export function usePage({ title, answers }: PageSettings = {}) {
  const { page, title: shown } = useFrame()
  if (title) watchEffect(() => (shown.value = (typeof title === 'string' ? title : title()) || 'dizi'))
  Object.assign(page.answers, answers)
  return {
    query: page.query,
    params: page.params,
    path: page.path,
    /** Hands `value` to the method of the page below that the query names as `callback`, and goes back. */
    close(value?: unknown) {
      callPageBelow(page.query.callback, value)
      back()
    },
  }
}

/** Runs each time the page comes to the top again, not when it first opens. */
export function onReturn(handler: () => unknown) {
  const { page } = useFrame()
  page.onShow.push(handler)
  onUnmounted(() => page.onShow.splice(page.onShow.indexOf(handler), 1))
}

/** Lets the page be pulled down; the indicator turns until `handler` has ended. */
export const onPullDown = (handler: () => unknown) => (useFrame().pullDown.value = handler)

/** Runs when the person has scrolled near the end of the page. */
export function onReachBottom(handler: () => unknown) {
  const { reachBottom } = useFrame()
  reachBottom.add(handler)
  onUnmounted(() => reachBottom.delete(handler))
}
