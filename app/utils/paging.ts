export interface PageRequest {
  page: number
  rows: number
}

/** As many as the server gives at once. */
export const mostRows = 1000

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
