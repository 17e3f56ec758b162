export interface PageRequest {
  page: number
  rows: number
}

/** Maximum number of rows that the server returns at once. */
export const maxRows = 1000

/**
 * Lists of stock documents load only the first 20 lines of each document. `RecordLines` loads the others on request.
 */
export const firstLines = { lines: 20 }

/** Loads all rows of a list that comes page by page. Returns them as `{ obj: rows }`, as `useLoaded` expects. */
export async function loadAll<Row>(load: (paging: PageRequest) => Promise<{ obj: { list: readonly Row[] } }>) {
  const rows: Row[] = []
  for (let page = 1; rows.length === (page - 1) * maxRows; page++) {
    const { obj } = await load({ page, rows: maxRows })
    rows.push(...obj.list)
  }
  return { obj: rows }
}

/**
 * Returns the page to request when `shown` rows are on screen. The page overlaps them by at least one row, so that
 * `usePagedList` notices if rows were added or removed above. The page size is chosen to bring as many new rows as
 * possible.
 */
export function nextPage(shown: number, rowsAPage: number): PageRequest {
  const last = shown - 1
  const sizes = Array.from({ length: rowsAPage + 1 }, (_, more) => rowsAPage + more)
  const rows = sizes.reduce((best, size) => (size - (last % size) > best - (last % best) ? size : best))
  return { page: Math.floor(last / rows) + 1, rows }
}
