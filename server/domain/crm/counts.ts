import { and, asc, desc, eq, gt, ne, sql } from 'drizzle-orm'
import type { Period } from '../../../rules/dates'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { crmRecord } from '../../tables/crm'
import { crmTotal } from '../../tables/totals'
import { recordsMatching, visibleTo } from './records'

const qty = sql<number>`sum(${crmTotal.qty})::integer`

/** Number of leads and customers that the member sees for each status, level or tag, the most frequent first. */
export const countRecordsBy = (db: Database, membership: Membership, list: 'status' | 'level' | 'tag') =>
  db
    .select({ name: crmTotal.name, qty })
    .from(crmTotal)
    .where(and(visibleTo(membership, '', crmTotal), eq(crmTotal.list, list), ne(crmTotal.name, '')))
    .groupBy(crmTotal.name)
    .having(gt(qty, 0))
    .orderBy(desc(qty), asc(crmTotal.name))

/** Counts the leads or customers that the member sees and that were created on these days, without the public pool. */
export const countCreatedRecords = (db: Database, membership: Membership, ifCus: 'Y' | 'N', days: Period) =>
  db.$count(crmRecord, recordsMatching(membership, ifCus, { ifPublic: 'claim', ...days }))
