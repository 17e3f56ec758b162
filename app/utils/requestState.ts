import { onUnmounted, shallowReactive, watchEffect } from 'vue'
import { onPullDown, onReturn, useFrame } from '../shell/page'
import { tell } from '../shell/dialogs'
import { asksQuietly, back, currentPage } from '../shell/stack'
import { HandledError } from './request'
import { withState, type SeenState } from './seen'

/** What `LoadState` draws of a thing that a page has asked the server for. */
export interface Loadable {
  /** Something can be shown: what the server said, or what the device remembers of it. */
  readonly isReady: boolean
  readonly isEmpty?: boolean
  readonly isLoading?: boolean
  /** The last row of several pages is shown. */
  readonly hasEnded?: boolean
  readonly hasFailed: boolean
  /** It is not for this person: asking again won't help. */
  readonly isRefused?: boolean
  /** Asks once more what has failed. */
  retry(): unknown
}

interface Progress extends SeenState {
  isLoading: boolean
  hasFailed: boolean
  isRefused: boolean
  retry(): unknown
  /** Ends with the newest question. */
  answer?: Promise<void>
}

/**
 * Asks the server for what the members of `shown` will hold, and hands a reply over only while it answers the
 * newest question: one that was overtaken says nothing any more. A page whose record was deleted meanwhile tells
 * so and closes.
 */
export function useRequestState<Shown extends object>(shown: Shown) {
  const { page } = useFrame()
  const progress: Progress = { isLoading: false, hasFailed: false, isRefused: false, retry: () => undefined }
  const state = shallowReactive(Object.assign(shown, progress))
  page.asks.add(state)
  onUnmounted(() => {
    page.shows.delete(state)
    page.asks.delete(state)
  })
  let latest = 0

  const ask = <Reply>(load: () => Promise<Reply>, take: (reply: Reply) => unknown) =>
    (state.answer = askServer(load, take))

  async function askServer<Reply>(load: () => Promise<Reply>, take: (reply: Reply) => unknown): Promise<void> {
    const mine = ++latest
    const mayStay = asksQuietly() && !state.hasFailed && (state as Partial<Loadable>).isReady !== false
    Object.assign(state, { isLoading: true, hasFailed: false, retry: () => ask(load, take) })
    try {
      const { reply, asOf } = await withState(load)
      if (mine !== latest) return
      state.asOf = asOf
      page.shows.add(state)
      await take(reply)
    } catch (error) {
      const reason = error instanceof HandledError ? error.reason : ''
      // What is there holds, for those as well who wait for it.
      if (mine === latest && mayStay && reason === 'network') state.answer = undefined
      else if (mine === latest)
        Object.assign(state, { hasFailed: true, isRefused: ['noPermit', 'notForDemo'].includes(reason) })
      if (error instanceof HandledError && reason === 'gone') closeGone(error)
      throw error
    } finally {
      if (mine === latest) state.isLoading = false
    }
  }

  async function closeGone(error: HandledError) {
    error.isTold = true
    if (currentPage() !== page) return
    await tell(error.message)
    if (currentPage() === page) back()
  }

  return { state, ask }
}

/** For what only helps, such as a proposal in a new form: nothing has to wait for it, and the page asks again if it fails. */
export function loadInBackground(work: () => Promise<unknown>) {
  const { ask } = useRequestState({ isAround: true })
  return ask(work, () => undefined)
}

interface Questions {
  /** `isFirst` while it asks for what the page opens with. */
  begin(isFirst: boolean): Promise<unknown>
  refresh(): Promise<unknown>
  forget(): void
}

/**
 * Keeps what a page shows up to date: `begin` asks at once, and again whenever something changes that it reads
 * before it first waits; `refresh` asks the same again when the page is shown again or pulled down. What answers an
 * older question is forgotten, unless the new answer comes in the blink of an eye.
 */
export function useAutoRefresh({ begin, refresh, forget }: Questions) {
  let hasBegun = false
  watchEffect((onChange) => {
    const answer = begin(!hasBegun)
    if (hasBegun) {
      const timer = setTimeout(forget, 300)
      const stopTimer = () => clearTimeout(timer)
      let isNewest = true
      onChange(() => (isNewest = false))
      onChange(stopTimer)
      answer.finally(stopTimer).catch(() => isNewest && forget())
    }
    hasBegun = true
  })
  onPullDown(refresh)
  onReturn(refresh)
}
