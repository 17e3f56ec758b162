import { and, asc, desc, eq, gt, ne, sql } from 'drizzle-orm'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { crmRecord } from '../../tables/crm'
import { crmTotal } from '../../tables/totals'
import { recordsMatching, visibleTo } from './records'

const qty = sql<number>`sum(${crmTotal.qty})::integer`

/** How many leads and customers the member sees by each name of one of the team's lists, the most frequent first. */
export const countBy = (db: Database, membership: Membership, list: 'status' | 'level' | 'tag') =>
  db
    .select({ name: crmTotal.name, qty })
    .from(crmTotal)
    .where(and(visibleTo(membership, '', crmTotal), eq(crmTotal.list, list), ne(crmTotal.name, '')))
    .groupBy(crmTotal.name)
    .having(gt(qty, 0))
    .orderBy(desc(qty), asc(crmTotal.name))

/** As the lists of claimed records find them that start with these days. */
export const countCreated = (db: Database, membership: Membership, ifCus: 'Y' | 'N', days: CreatedDays) =>
  db.$count(crmRecord, recordsMatching(membership, ifCus, { ifPublic: 'claim', ...days }))

interface CreatedDays {
  startDate: string
  endDate: string
}
