import { and, eq, sql, type SQL } from 'drizzle-orm'
import type { Money } from '../../rules/money'
import type { Team } from '../calls/guards'
import type { Database } from '../database'
import { documentTotal, type CountedDocument } from '../tables/totals'

/**
 * Number and total amount of a team's documents of one kind, read from the stored totals. `isOwner` is a condition for
 * `documentTotal.ownerId`, such as the applicant of applications or the salesperson of deals.
 */
export async function totalOfDocuments(
  db: Database,
  { teamId }: Pick<Team, 'teamId'>,
  kind: CountedDocument,
  isOwner?: SQL,
) {
  const [total] = await db
    .select({
      qty: sql<number>`coalesce(sum(${documentTotal.qty}), 0)::int`,
      amount: sql<Money>`coalesce(sum(${documentTotal.amount}), 0.00)::text`,
    })
    .from(documentTotal)
    .where(and(eq(documentTotal.teamId, teamId), eq(documentTotal.kind, kind), isOwner))
  return total!
}
