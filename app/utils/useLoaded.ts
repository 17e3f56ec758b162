import { today } from '@/rules/dates'
import { useAutoRefresh, useRequestState } from './requestState'
import { useReplyCache, type CacheSettings } from './useReplyCache'

interface Settings extends CacheSettings {
  /**
   * Loads the data only once, for example because the person is editing it. If `cachedAs` is set, too, the data counts
   * as something beside the record, such as its list of fields; see `isBesideRecord` in stackedPage.ts.
   */
  once?: boolean
  /**
   * Returns the current day, for data that the page shows as today's: when another day begins, the data is cleared
   * before the server replies. With `cachedToday`, this happens at midnight.
   */
  day?: () => string
}

/**
 * Loads data into `value`, which is undefined until then. Loads again when the page is shown again or pulled down. Also
 * loads again when a filter changes, or any other reactive value that `load` reads before its first `await`.
 */
export function useLoaded<Obj>(load: () => Promise<{ obj: Obj }>, { once, day, ...cached }: Settings = {}) {
  const { readCache, writeCache } = useReplyCache<Obj>(cached)
  // Only the first result is stored on the device. Results for another filter would be wrong when the page opens next
  // time.
  let isFirstLoad = true
  const { state: loaded, ask } = useRequestState({
    isBesideRecord: once && !!cached.cachedAs,
    value: readCache(),
    get isReady(): boolean {
      return this.value !== undefined
    },
    get isEmpty(): boolean {
      return Array.isArray(this.value) && !this.value.length
    },
    /** Loads the data again, after something in it has changed. */
    reload: () => ask(load, ({ obj }) => loaded.keep(obj)),
    /** Shows and stores a value that the page itself has changed. */
    keep(value: Obj) {
      loaded.value = value
      if (isFirstLoad) writeCache(value)
    },
  })
  if (once) void loaded.reload()
  else {
    useAutoRefresh({
      begin(isFirst) {
        isFirstLoad = isFirst
        return loaded.reload()
      },
      refresh: loaded.reload,
      forget: () => (loaded.value = undefined),
      day: day ?? (cached.cachedToday ? today : undefined),
    })
  }
  return loaded
}
