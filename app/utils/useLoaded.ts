import { useFrame } from '../shell/page'
import { useAutoRefresh, useRequestState } from './requestState'
import { getValue, setValue } from './localstore'

interface Settings {
  /**
   * Asks only once, for what the person works on and nothing may change under their hands. What the device remembers as
   * well only helps to show something else.
   */
  once?: boolean
  /** The name under which the device remembers the value, to show it at once the next time. */
  cachedAs?: string
}

/**
 * What a page shows of the server; `value` is undefined until it is there. It is asked for at once, quietly again
 * when the page is shown again or pulled down, and whenever something changes that `load` reads before its first
 * `await`: a filter, the chosen tab. `LoadState` draws what there is to say meanwhile.
 */
export function useLoaded<Obj>(load: () => Promise<{ obj: Obj }>, { cachedAs, once }: Settings = {}) {
  const teamId = useFrame().page.query.teamId || 'ALL'
  // What another filter finds must not stand under the first one the next time.
  let isFirstQuestion = true
  const { state: loaded, ask } = useRequestState({
    isAround: once && !!cachedAs,
    value: cachedAs ? getValue<Obj>(teamId, cachedAs) : undefined,
    get isReady(): boolean {
      return this.value !== undefined
    },
    get isEmpty(): boolean {
      return Array.isArray(this.value) && !this.value.length
    },
    /** Asks again, after something in it has changed. */
    reload: () => ask(load, ({ obj }) => loaded.keep(obj)),
    /** Takes over what the page itself has changed. */
    keep(value: Obj) {
      loaded.value = value
      if (cachedAs && isFirstQuestion) setValue(teamId, cachedAs, value)
    },
  })
  if (once) void loaded.reload()
  else {
    useAutoRefresh({
      begin(isFirst) {
        isFirstQuestion = isFirst
        return loaded.reload()
      },
      refresh: loaded.reload,
      forget: () => (loaded.value = undefined),
    })
  }
  return loaded
}
