import { onReachBottom, useFrame } from '../shell/page'
import { useAutoRefresh, useRequestState } from './requestState'
import { getValue, setValue } from './localstore'
import { maxRows, nextPage, type PageRequest } from './paging'

interface Settings {
  rowsAPage?: number
  /** The name under which the device remembers the first rows, to show them at once the next time. */
  cachedAs?: string
}

/**
 * The rows of a list that comes page by page, more of them as the person scrolls. `load` gets the page to ask for.
 * The list starts anew whenever something changes that `load` reads before its first `await`: a filter, the chosen
 * month. Coming back to the page, or pulling it down, refreshes what is shown.
 */
export function usePagedList<Reply extends { list: readonly unknown[] }>(
  load: (paging: PageRequest) => Promise<{ obj: Reply }>,
  { rowsAPage = 20, cachedAs }: Settings = {},
) {
  type Rows = Reply['list']
  const nothing = [] as unknown as Rows
  const teamId = useFrame().page.query.teamId || 'ALL'
  const remembered = cachedAs ? getValue<Rows>(teamId, cachedAs) : undefined

  // What another filter finds must not stand under the first one the next time.
  let isFirstQuestion = true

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
    /** Asks again for all that is shown, after something in it has changed. */
    reload: () => loadFirst(Math.max(list.rows.length + 1, rowsAPage)),
    /** Asks for the next page, for whoever doesn't wait until the person has scrolled. */
    loadMore: () => loadMore(),
  })

  function loadFirst(wanted: number) {
    // Whoever has scrolled far stays there.
    const pages = Array.from({ length: Math.ceil(wanted / maxRows) }, (_, index) => index + 1)
    const rowsOfEach = Math.ceil(wanted / pages.length)
    return ask(
      () => Promise.all(pages.map((page) => load({ page, rows: rowsOfEach }))),
      (replies) => {
        const rows = replies.flatMap(({ obj }) => obj.list)
        const hasAllRows = rows.length < pages.length * rowsOfEach
        Object.assign(list, { rows, reply: replies[0]!.obj, isReady: true, hasAllRows })
        if (cachedAs && isFirstQuestion) setValue(teamId, cachedAs, rows.slice(0, rowsAPage))
      },
    )
  }

  async function loadMore() {
    // Rows that the device remembers may be scrolled to their end before the server has answered.
    if (!list.reply) await list.answer?.catch(() => undefined)
    if (!list.reply || list.hasAllRows || list.isLoading || list.hasFailed) return
    const paging = nextPage(list.rows.length, rowsAPage)
    const kept = list.rows.slice(0, (paging.page - 1) * paging.rows)
    const { asOf } = list
    await ask(
      () => load(paging),
      ({ obj }) => {
        // Where rows have come or gone above, the page doesn't begin where the rows shown lead to.
        const fits = !kept.length || JSON.stringify(obj.list[0]) === JSON.stringify(list.rows[kept.length])
        if (!fits) return loadFirst(list.rows.length + rowsAPage)
        Object.assign(list, { asOf, rows: [...kept, ...obj.list], hasAllRows: obj.list.length < paging.rows })
      },
    )
  }

  useAutoRefresh({
    begin(isFirst) {
      isFirstQuestion = isFirst
      return loadFirst(rowsAPage)
    },
    refresh: list.reload,
    forget: () => Object.assign(list, { rows: nothing, reply: undefined, isReady: false }),
  })
  onReachBottom(loadMore)
  return list
}
