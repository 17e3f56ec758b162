import { and, eq, gte, lte } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import * as fields from '../../calls/fields'
import type { Team } from '../../calls/guards'
import { goods } from '../../tables/goods'
import { teamMember } from '../../tables/teams'

/** Filters for lists of sales and of prepayments (`charge`). */
export const documentFilters = {
  startDate: fields.optionalDate('开始日期'),
  endDate: fields.optionalDate('结束日期'),
  salesId: fields.optionalId,
  cusId: fields.optionalId,
  prodId: fields.optionalId,
}
export type DocumentFilters = v.InferOutput<v.ObjectSchema<typeof documentFilters, undefined>>

type Documents = Record<'teamId' | 'salesId' | 'cusId', PgColumn>

/**
 * Condition for the team's documents that match the filters. Ignores `prodId`, because goods are in the documents'
 * lines: to filter by goods, add a condition for the lines.
 */
export const documentsMatching = (table: Documents, date: PgColumn, { teamId }: Team, filters: DocumentFilters) =>
  and(eq(table.teamId, teamId), documentFilterCondition(table, date, filters))

/** Like `documentsMatching`, but without the condition for the team. Undefined if no filter is set. */
export const documentFilterCondition = (
  table: Documents,
  date: PgColumn,
  { startDate, endDate, salesId, cusId }: DocumentFilters,
) =>
  and(
    startDate ? gte(date, startDate) : undefined,
    endDate ? lte(date, endDate) : undefined,
    salesId ? eq(table.salesId, salesId) : undefined,
    cusId ? eq(table.cusId, cusId) : undefined,
  )

/** Join condition for the salesperson of a customer or a document. */
export const isSalespersonOf = (record: Record<'teamId' | 'salesId', PgColumn>) =>
  and(eq(teamMember.teamId, record.teamId), eq(teamMember.userId, record.salesId))

/** Columns of the goods that are shown in a document's line. */
export const goodsColumns = {
  teamId: goods.teamId,
  prodId: goods.prodId,
  // The same code under two names: some products read `barcode`, others `prodNo`.
  barcode: goods.code,
  prodNo: goods.code,
  prodName: goods.prodName,
  prodSpec: goods.prodSpec,
  unit: goods.unit,
  imgFileId: goods.imgFileId,
}
