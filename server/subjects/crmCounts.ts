import { and, asc, desc, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Membership } from '../calls/guards'
import type { Database } from '../database'
import { crmRecord } from '../tables/crm'
import { recordsMatching, seenBy } from './crmRecords'

const qty = sql<number>`count(*)::integer`

/** How many leads and customers the member sees of each status or level, the most frequent first. */
export function countBy(db: Database, membership: Membership, column: PgColumn) {
  return db
    .select({ name: sql<string>`${column}`, qty })
    .from(crmRecord)
    .where(and(seenBy(membership), sql`${column} <> ''`))
    .groupBy(column)
    .orderBy(desc(qty), asc(column))
}

export function countByTag(db: Database, membership: Membership) {
  const tag = sql<string>`unnest(${crmRecord.tags})`
  const tagged = db
    .select({ tag: tag.as('tag') })
    .from(crmRecord)
    .where(seenBy(membership))
    .as('tagged')
  return db.select({ tag: tagged.tag, qty }).from(tagged).groupBy(tagged.tag).orderBy(desc(qty), asc(tagged.tag))
}

/** As the lists of claimed records find them that start with these days. */
export const countCreated = (db: Database, membership: Membership, ifCus: 'Y' | 'N', days: CreatedDays) =>
  db.$count(crmRecord, recordsMatching(membership, ifCus, { ifPublic: 'claim', ...days }))

interface CreatedDays {
  startDate: string
  endDate: string
  salesId?: string
}
