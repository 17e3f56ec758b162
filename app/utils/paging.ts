export interface PageRequest {
  page: number
  rows: number
}

/** As many as the server gives at once. */
export const maxRows = 1000

/** For lists of documents: they come with so many lines each, and `RecordLines` loads the others on request. */
export const firstLines = { lines: 20 }

/** All of a list that comes page by page, for what needs its rows together. */
export async function loadAll<Row>(load: (paging: PageRequest) => Promise<{ obj: { list: readonly Row[] } }>) {
  const rows: Row[] = []
  for (let page = 1; rows.length === (page - 1) * maxRows; page++) {
    const { obj } = await load({ page, rows: maxRows })
    rows.push(...obj.list)
  }
  return { obj: rows }
}

/**
 * The page to ask for after `shown` rows. It begins with one that is shown already, which tells whether the list
 * above it is still the same; among such pages it is the one that brings most new rows.
 */
export function nextPage(shown: number, rowsAPage: number): PageRequest {
  const last = shown - 1
  const sizes = Array.from({ length: rowsAPage + 1 }, (_, more) => rowsAPage + more)
  const rows = sizes.reduce((best, size) => (size - (last % size) > best - (last % best) ? size : best))
  return { page: Math.floor(last / rows) + 1, rows }
}
