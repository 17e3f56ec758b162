import { expect, it } from 'vitest'
import { nextPage } from './paging'

it('always asks for the last row shown and a good number after it', () => {
  for (const rowsAPage of [10, 20, 30]) {
    for (let shown = rowsAPage; shown < 3000; shown++) {
      const { page, rows } = nextPage(shown, rowsAPage)
      const first = (page - 1) * rows
      expect(first).toBeLessThan(shown)
      expect(first + rows - shown).toBeGreaterThanOrEqual(rowsAPage / 2)
    }
  }
})
