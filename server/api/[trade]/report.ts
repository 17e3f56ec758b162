/*
 * Answers the stock report by handing filters, period and paging to periodReport, for members who
 * hold the stockreport_read permit.
 */
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { permit } from '../../calls/guards'
import { goodsFilters } from '../../domain/goods/goods'
import { periodFields, periodReport } from '../../domain/goods/reports'

export const getStockReport = query(
  permit('stockreport_read'),
  { ...goodsFilters, ...periodFields, ...fields.paging },
  ({ db, team }, wanted) => periodReport(db, team, wanted),
)
