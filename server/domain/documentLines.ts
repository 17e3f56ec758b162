import { and, inArray, lt, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import * as fields from '../calls/fields'
import type { Database } from '../database'
import { plainNumber } from '../database/sqlText'
import { createGroupFinder } from '../createGroupFinder'
import { collectRows } from './longLists'

/** Paging for lists of documents that include their lines. */
export const documentPaging = {
  ...fields.paging,
  /**
   * How many lines of each document to return. Older versions of the app leave this out: they get all lines, and count
   * them themselves.
   */
  lines: v.optional(fields.wholeNumber('行数', 0, 100)),
}
export type DocumentPaging = v.InferOutput<v.ObjectSchema<typeof documentPaging, undefined>>

interface LinesOf<Id extends string, Line> {
  table: PgTable & Record<Id | 'position' | 'qty', PgColumn>
  /** Name of the column with the document's id, in `table` and in the lines that `read` returns. */
  id: Id
  /** Returns lines in the order in which they stand in their documents. */
  read(db: Database, matches: SQL): Promise<Line[]>
}

interface Counted {
  recordId: string
  /** Number of all lines of the document. */
  lineQty: number
  /** Total quantity of goods in the document. Each line is rounded to two decimals first. */
  goodsQty: string
}

const documentsAtOnce = 20
/** How many lines one query reads at most. No document has more. */
const linesAtOnce = 1000

/** Adds the first `maxLines` lines to each document, and how many lines and goods it has in all. */
export async function withLines<
  Id extends string,
  Document extends Record<Id, string>,
  Line extends Record<Id, string>,
>(db: Database, documents: readonly Document[], { table, id, read }: LinesOf<Id, Line>, maxLines = Infinity) {
  const counted: Counted[] = []
  async function* readParts() {
    for (let start = 0; start < documents.length; start += documentsAtOnce) {
      const ids = documents.slice(start, start + documentsAtOnce).map((document) => document[id])
      const counts = await countLines(db, table, table[id], ids)
      counted.push(...counts)
      for (const some of readTogether(counts, maxLines)) {
        const isFirst = maxLines < Infinity ? lt(table.position, maxLines) : undefined
        yield await read(db, and(inArray(table[id], some), isFirst)!)
      }
    }
  }
  const linesOf = createGroupFinder(await collectRows(readParts()), id)
  const countOf = createGroupFinder(counted, 'recordId')
  return documents.map((document) => {
    const { lineQty, goodsQty } = countOf(document[id])[0] ?? { lineQty: 0, goodsQty: '0' }
    return { ...document, itemList: linesOf(document[id]), lineQty, goodsQty }
  })
}

const countLines = (db: Database, table: LinesOf<string, unknown>['table'], id: PgColumn, ids: readonly string[]) =>
  db
    .select({
      recordId: sql<string>`${id}::text`,
      lineQty: sql<number>`count(*)::int`,
      goodsQty: plainNumber(sql`sum(round(${table['qty']!}, 2))`),
    })
    .from(table as PgTable)
    .where(inArray(id, [...ids]))
    .groupBy(id)

/** Groups documents so that one query reads at most `linesAtOnce` lines. */
function readTogether(counts: readonly Counted[], maxLines: number) {
  const groups: string[][] = [[]]
  let room = linesAtOnce
  for (const { recordId, lineQty } of counts) {
    const lines = Math.min(lineQty, maxLines)
    if (lines > room) {
      groups.push([])
      room = linesAtOnce
    }
    groups.at(-1)!.push(recordId)
    room -= lines
  }
  return groups
}
