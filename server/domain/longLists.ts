import { setImmediate } from 'node:timers/promises'
import { refuse } from '../calls/refusal'

/** Limit for all texts of a list together: far more than anybody reads, and little enough for the server's memory. */
const maxCharacters = 5_000_000

/**
 * Joins the parts in which a long list is read. Refuses the call if the texts of all rows get too long. Between two
 * parts, the server can handle other requests: the embedded database runs in this process and would keep them waiting.
 */
export async function collectRows<Row extends object>(
  parts: AsyncIterable<readonly Row[]>,
  textsOf: (row: Row) => object = (row) => row,
) {
  const rows: Row[] = []
  let characters = 0
  for await (const part of parts) {
    rows.push(...part)
    characters += part.reduce((sum, row) => sum + Object.values(textsOf(row)).join('').length, 0)
    if (characters > maxCharacters) refuse('记录的内容太长，请用搜索条件缩小范围')
    await setImmediate()
  }
  return rows
}
