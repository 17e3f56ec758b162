/*
 * Offers three tables of work reports that take the same filter and see the caller's membership
 * apart from the database.
 */
import { query } from '../../calls/endpoint'
import { anyMember } from '../../calls/guards'
import { reportListFilter } from '../../domain/workrept/reports'
import { tableOfReportedPeriods, tableOfValues } from '../../domain/workrept/tables'

export const getList = query(anyMember, reportListFilter, ({ db, ...membership }, asked) =>
  tableOfReportedPeriods(db, membership, asked),
)
/**
 * This table and the next share one function; only the heading passed last differs, 姓名 or 项目.
 */
export const getListForUser2 = query(anyMember, reportListFilter, ({ db, ...membership }, asked) =>
  tableOfValues(db, membership, asked, '姓名'),
)
export const getListForData2 = query(anyMember, reportListFilter, ({ db, ...membership }, asked) =>
  tableOfValues(db, membership, asked, '项目'),
)
