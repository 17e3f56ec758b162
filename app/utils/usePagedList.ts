import { today } from '@/rules/dates'
import { onReachBottom } from '../shell/page'
import { useAutoRefresh, useRequestState } from './requestState'
import { maxRows, nextPage, type PageRequest } from './paging'
import { useReplyCache, type CacheSettings } from './useReplyCache'

/** If the list is cached, the device remembers only its first rows. */
interface Settings extends CacheSettings {
  rowsAPage?: number
}

/**
 * Loads a list page by page as the person scrolls; `paging` says which page to request. The list starts again when a
 * filter changes, or any other reactive value that `load` reads before its first `await`. Returning to the page or
 * pulling it down refreshes the rows shown.
 */
export function usePagedList<Reply extends { list: readonly unknown[] }>(
  load: (paging: PageRequest) => Promise<{ obj: Reply }>,
  { rowsAPage = 20, ...cached }: Settings = {},
) {
  type Rows = Reply['list']
  const nothing = [] as unknown as Rows
  const { readCache, writeCache } = useReplyCache<Rows>(cached)
  const remembered = readCache()

  // Only the first result is stored on the device. Results for another filter would be wrong when the page opens next
  // time.
  let isFirstLoad = true

  const { state: list, ask } = useRequestState({
    rows: remembered ?? nothing,
    /** The newest reply as a whole, for the totals beside its rows. */
    reply: undefined as Reply | undefined,
    isReady: !!remembered,
    hasAllRows: false,
    get isEmpty(): boolean {
      return !this.rows.length
    },
    get hasEnded(): boolean {
      return this.hasAllRows && this.rows.length >= rowsAPage
    },
    /** Reloads all rows that are on screen, after one of them has changed. */
    reload: () => loadFirst(Math.max(list.rows.length + 1, rowsAPage)),
    /** Loads the next page without waiting for the person to scroll. */
    loadMore: () => loadMore(),
  })

  function loadFirst(wanted: number) {
    // Loads as many rows as were shown, so that people who have scrolled far stay there.
    const pages = Array.from({ length: Math.ceil(wanted / maxRows) }, (_, index) => index + 1)
    const rowsOfEach = Math.ceil(wanted / pages.length)
    return ask(
      () => Promise.all(pages.map((page) => load({ page, rows: rowsOfEach }))),
      (replies) => {
        const rows = replies.flatMap(({ obj }) => obj.list)
        const hasAllRows = rows.length < pages.length * rowsOfEach
        Object.assign(list, { rows, reply: replies[0]!.obj, isReady: true, hasAllRows })
        if (isFirstLoad) writeCache(rows.slice(0, rowsAPage))
      },
    )
  }

  async function loadMore() {
    // At first, the list shows the rows that the device has stored. If the person scrolls to their end, wait for the
    // server.
    if (!list.reply) await list.answer?.catch(() => undefined)
    if (!list.reply || list.hasAllRows || list.isLoading || list.hasFailed) return
    const paging = nextPage(list.rows.length, rowsAPage)
    const kept = list.rows.slice(0, (paging.page - 1) * paging.rows)
    const { asOf } = list
    await ask(
      () => load(paging),
      ({ obj }) => {
        // If rows were added or removed above, the new page doesn't fit the rows shown: reload from the top.
        const fits = !kept.length || JSON.stringify(obj.list[0]) === JSON.stringify(list.rows[kept.length])
        if (!fits) return loadFirst(list.rows.length + rowsAPage)
        Object.assign(list, { asOf, rows: [...kept, ...obj.list], hasAllRows: obj.list.length < paging.rows })
      },
    )
  }

  useAutoRefresh({
    begin(isFirst) {
      isFirstLoad = isFirst
      return loadFirst(rowsAPage)
    },
    refresh: list.reload,
    forget: () => Object.assign(list, { rows: nothing, reply: undefined, isReady: false }),
    day: cached.cachedToday ? today : undefined,
  })
  onReachBottom(loadMore)
  return list
}
