/*
 * Gives a new team its units, and reports how many notes it wrote in a period for goods coming in
 * and going out.
 */
import { and, eq, sql } from 'drizzle-orm'
import { isBetween } from '../database/sqlText'
import { stockNote } from '../tables/goods'
import { addFirstEntries } from '../domain/firstEntries'
import type { ProductWork } from './types'

export default {
  addFirstRecords: (db, teamId) =>
    addFirstEntries(db, teamId, [{ list: 'unit', names: ['个', '件', '盒', '箱', '袋', '块', '公斤'] }]),

  async dailyReport(db, { teamId }, entered) {
    // The filter lets a single query count both directions. The cast matters: Postgres counts in
    // bigint, which drivers usually hand over as text, and the text '0' would pass the test below
    // as true.
    const written = (direction: string) =>
      sql<number>`(count(*) filter (where ${stockNote.direction} = ${direction}))::int`
    // Counts without grouping give one row even if no note matches, so `notes!` holds.
    const [notes] = await db
      .select({ in: written('in'), out: written('out') })
      .from(stockNote)
      .where(and(eq(stockNote.teamId, teamId), isBetween(stockNote.createDate, entered)))
    if (notes!.in || notes!.out) return `入库单${notes!.in}张，出库单${notes!.out}张`
  },
} satisfies ProductWork
