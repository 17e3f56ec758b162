import { computed, reactive, shallowRef } from 'vue'
import { onPullDown, onReachBottom, onReturn, usePage } from '../shell/page'
import { getValue, setValue } from './localstore'

interface ListSettings {
  rowsAPage?: number
  /** The name under which the device keeps the first page, to show it at once the next time. */
  cachedAs?: string
}

export interface PageRequest {
  page: number
  rows: number
}

/**
 * The rows of a list that comes page by page: the first page replaces them, later ones follow as the person
 * scrolls. Pulling down starts anew; coming back to the page refreshes quietly what is already shown.
 * `load` gets the page asked for and gives its rows; other values of the reply it keeps itself.
 */
export function usePagedList<Row>(
  load: (asked: PageRequest) => Promise<readonly Row[]>,
  { rowsAPage = 20, cachedAs = '' }: ListSettings = {},
) {
  const teamId = usePage().query.teamId || 'ALL'
  const rows = shallowRef<readonly Row[]>((cachedAs && getValue<Row[]>(teamId, cachedAs)) || [])
  const state = reactive({ page: 0, hasEnded: false, isLoading: false })
  let latest = 0

  async function show(asked: PageRequest, page: number) {
    const mine = ++latest
    state.isLoading = true
    try {
      const loaded = await load(asked)
      // A reply that was overtaken by a newer question says nothing any more.
      if (mine !== latest) return
      rows.value = asked.page === 1 ? loaded : [...rows.value, ...loaded]
      state.page = page
      if (cachedAs && asked.page === 1) setValue(teamId, cachedAs, loaded.slice(0, rowsAPage))
      state.hasEnded = loaded.length < asked.rows
    } finally {
      if (mine === latest) state.isLoading = false
    }
  }

  const reload = () => show({ page: 1, rows: rowsAPage }, 1)
  const loadMore = () =>
    state.hasEnded || state.isLoading || !state.page
      ? undefined
      : show({ page: state.page + 1, rows: rowsAPage }, state.page + 1)
  const refresh = () => {
    const pages = Math.min(Math.max(state.page, 1), Math.floor(1000 / rowsAPage))
    return show({ page: 1, rows: pages * rowsAPage }, pages)
  }

  onPullDown(reload)
  onReachBottom(loadMore)
  onReturn(refresh)
  reload()

  return reactive({
    rows,
    /** Nothing there at all. */
    noData: computed(() => state.page > 0 && !rows.value.length),
    /** All rows are shown, and there was more than one page of them. */
    noMoreData: computed(() => state.page > 1 && state.hasEnded),
    isLoading: computed(() => state.isLoading),
    reload,
    refresh,
    loadMore,
  })
}
