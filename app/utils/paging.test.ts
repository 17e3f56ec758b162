/*
 * Checks the page arithmetic over many list lengths, and the loading loop against an in-memory
 * list.
 */
import { expect, it } from 'vitest'
import { loadAll, nextPage, type PageRequest } from './paging'

it('requests the last row shown once more, and at least half a page of new rows', () => {
  for (const rowsAPage of [10, 20, 30]) {
    for (let shown = rowsAPage; shown < 3000; shown++) {
      const { page, rows } = nextPage(shown, rowsAPage)
      // Counts from 0: 10 shown at 10 a page gives page 1 of 20 rows, so 0.
      const first = (page - 1) * rows
      expect(first).toBeLessThan(shown)
      expect(first + rows - shown).toBeGreaterThanOrEqual(rowsAPage / 2)
    }
  }
})

// With exactly 1000 or 2000 rows the last page is full, so `loadAll` stops only after an empty
// one.
it.each([0, 999, 1000, 1001, 2000])('loads all %i rows, each once', async (total) => {
  const all = Array.from({ length: total }, (_, index) => index)
  const load = async ({ page, rows }: PageRequest) => ({ obj: { list: all.slice((page - 1) * rows, page * rows) } })
  expect((await loadAll(load)).obj).toEqual(all)
})
