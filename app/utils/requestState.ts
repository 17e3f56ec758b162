/**
 * Every piece of data that a page loads has a state: loading, loaded, failed or refused. `LoadState` shows it, and "重试"
 * repeats all requests of the page that have failed. If a newer request was sent meanwhile, the older reply is dropped.
 * Pages don't use this file directly: `useLoaded` loads a record, `usePagedList` a list, and `useForm` a form.
 */

import { onUnmounted, shallowReactive, watchEffect } from 'vue'
import { HandledError } from '../shell/handledError'
import { onPullDown, onReturn, useFrame } from '../shell/page'
import { tell } from '../shell/dialogs'
import { isRefreshingQuietly, back, currentPage } from '../shell/stack'
import type { SeenState } from '../shell/stackedPage'
import { loadWithState } from './seen'

/** State of data that a page loads. `LoadState` shows it. */
export interface Loadable {
  /** Whether there is data to show, from the server or stored on the device. */
  readonly isReady: boolean
  readonly isEmpty?: boolean
  readonly isLoading?: boolean
  /** Whether a list that loads page by page is shown to its end. */
  readonly hasEnded?: boolean
  /** Whether a list that loads page by page is loaded to its end. Short lists are, without an end being shown. */
  readonly hasAllRows?: boolean
  readonly hasFailed: boolean
  /** Whether the person has no right to the data: trying again won't help. */
  readonly isRefused?: boolean
}

interface Progress extends SeenState {
  isLoading: boolean
  hasFailed: boolean
  isRefused: boolean
  retry(): unknown
  /** Promise of the newest request. */
  answer?: Promise<void>
}

/**
 * Returns `shown` as a reactive `state` with `isLoading`, `hasFailed` and so on, and `ask`, which loads data into it. A
 * reply is dropped if a newer request was sent meanwhile. If the record was deleted, says so and closes the page.
 */
export function useRequestState<Shown extends object>(shown: Shown) {
  const { page } = useFrame()
  const progress: Progress = { isLoading: false, hasFailed: false, isRefused: false, retry: () => undefined }
  const state = shallowReactive(Object.assign(shown, progress))
  page.retryables.add(state)
  onUnmounted(() => {
    page.shownData.delete(state)
    page.retryables.delete(state)
  })
  let latest = 0

  const ask = <Reply>(load: () => Promise<Reply>, take: (reply: Reply) => unknown) =>
    (state.answer = askServer(load, take))

  async function askServer<Reply>(load: () => Promise<Reply>, take: (reply: Reply) => unknown): Promise<void> {
    const mine = ++latest
    const mayStay = isRefreshingQuietly() && !state.hasFailed && (state as Partial<Loadable>).isReady !== false
    Object.assign(state, { isLoading: true, hasFailed: false, retry: () => ask(load, take) })
    try {
      const { reply, asOf } = await loadWithState(load)
      if (mine !== latest) return
      state.asOf = asOf
      page.shownData.add(state)
      await take(reply)
    } catch (error) {
      const reason = error instanceof HandledError ? error.reason : ''
      // If a background refresh fails for lack of a connection, the old data stays. `answer` is removed, so that code
      // which awaits it later goes on with that data.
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

/**
 * Loads something merely helpful, such as a proposal in a new form. If that fails, the page offers to try again, and
 * the returned promise rejects. Call it only during a component's setup.
 */
export function loadInBackground(work: () => Promise<unknown>) {
  const { ask } = useRequestState({ isBesideRecord: true })
  return ask(work, () => undefined)
}

interface RefreshHandlers {
  /**
   * Loads the data. `isFirst` is true when the page opens, and false when other data is needed later, such as for a new
   * filter.
   */
  begin(isFirst: boolean): Promise<unknown>
  refresh(): Promise<unknown>
  forget(): void
  /** See the settings of `useLoaded`. */
  day?: () => string
}

/**
 * Calls `begin` now, and again when a reactive value changes that it has read before its first `await`, such as a
 * filter. The old data is then cleared if the new fails to load or takes over 300 ms. Calls `refresh` when the person
 * returns to the page or pulls it down.
 */
export function useAutoRefresh({ begin, refresh, forget, day = () => '' }: RefreshHandlers) {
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
  let shownDay = day()
  onPullDown(refresh)
  onReturn(() => {
    if (shownDay !== day()) forget()
    shownDay = day()
    return refresh()
  })
}
