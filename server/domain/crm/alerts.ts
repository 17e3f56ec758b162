import { and, asc, count, eq, sql, type SQL } from 'drizzle-orm'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { orEmpty } from '../../database/sqlText'
import { crmRecord } from '../../tables/crm'
import { dictionaryEntry } from '../../tables/dictionary'
import { teamMember } from '../../tables/teams'
import { crmLatestAct } from '../../tables/totals'
import { hasPublicPool } from './owners'
import { visibleTo } from './records'
import { settingsOf } from '../teamRecord'

/** Time limits for leads and customers. A team sets them separately for each status. */
export interface StatusTimeLimits {
  ifEnableSaleProcess: 'Y' | 'N'
  /** Days after which a lead or customer should have moved on to another status. */
  alertDay: string
  /** Days without any progress after which a record should go back into the public pool. */
  setPublicDay: string
}

const { details } = dictionaryEntry
const daysIn = (name: keyof StatusTimeLimits) =>
  sql<number>`nullif(${details} ->> ${sql.raw(`'${name}'`)}, '')::integer`

const alerts = {
  process: {
    since: crmRecord.statusSince,
    allowed: daysIn('alertDay'),
    reason: (status: string, days: number, allowed: number) => `已在“${status}”${days}天，规定${allowed}天内推进`,
  },
  pool: {
    /** Day of the latest progress: a new status, a new salesperson or a follow-up. */
    since: sql`greatest(${crmRecord.statusSince}, ${crmRecord.ownedSince}, ${crmLatestAct.lastActDate})`,
    allowed: daysIn('setPublicDay'),
    reason: (_status: string, days: number, allowed: number) => `已${days}天没有进展，满${allowed}天应丢入公海`,
  },
}
/**
 * The time limit to which an alert refers: "process" for moving on to another status, "pool" for going back into the
 * public pool.
 */
export type AlertKind = keyof typeof alerts

/**
 * Condition for leads and customers that have exceeded a time limit of their status, or soon will: those of one
 * salesperson, or all that the member sees.
 */
function dueFor(membership: Membership, kind: AlertKind, salesId?: string): SQL | undefined {
  const { team } = membership
  const settings = settingsOf(team)
  const { since, allowed } = alerts[kind]
  const closedPools = (['cus', 'lead'] as const).filter((each) => !hasPublicPool(team, each))
  return and(
    settings.ifEnableSaleProcess === 'Y' ? undefined : sql`false`,
    visibleTo(membership, 'claim'),
    salesId ? eq(crmRecord.salesId, salesId) : undefined,
    sql`${details} ->> 'ifEnableSaleProcess' = 'Y'`,
    sql`${since} <= current_date - ${allowed} + ${Number(settings.advanceNoticeDay)}::integer`,
    ...(kind === 'pool' ? closedPools.map((each) => eq(crmRecord.ifCus, each === 'cus' ? 'N' : 'Y')) : []),
  )
}

const itsStatus = and(
  eq(dictionaryEntry.teamId, crmRecord.teamId),
  eq(dictionaryEntry.list, 'crm/cusstatus'),
  eq(dictionaryEntry.name, crmRecord.cusStatus),
)

export async function countAlerts(db: Database, membership: Membership, kind: AlertKind, salesId: string) {
  const [counted] = await db
    .select({ qty: count() })
    .from(crmRecord)
    .innerJoin(dictionaryEntry, itsStatus)
    .innerJoin(crmLatestAct, eq(crmLatestAct.cusId, crmRecord.cusId))
    .where(dueFor(membership, kind, salesId))
  return counted!.qty
}

/** A page of the leads and customers whose time limit has expired or soon will, the most overdue first. */
export async function pageOfAlerts(
  db: Database,
  membership: Membership,
  kind: AlertKind,
  { salesId, page, rows }: { salesId?: string; page: number; rows: number },
) {
  const { since, allowed, reason } = alerts[kind]
  const found = await db
    .select({
      cusId: crmRecord.cusId,
      teamId: crmRecord.teamId,
      cusName: crmRecord.cusName,
      ifCus: crmRecord.ifCus,
      salesId: orEmpty(crmRecord.salesId),
      salesName: orEmpty(teamMember.userName),
      status: crmRecord.cusStatus,
      days: sql<number>`current_date - ${since}`,
      allowed,
    })
    .from(crmRecord)
    .innerJoin(dictionaryEntry, itsStatus)
    .innerJoin(crmLatestAct, eq(crmLatestAct.cusId, crmRecord.cusId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, crmRecord.teamId), eq(teamMember.userId, crmRecord.salesId)))
    .where(dueFor(membership, kind, salesId))
    .orderBy(asc(sql`${since} + ${allowed}`), asc(crmRecord.cusId))
    .limit(rows)
    .offset((page - 1) * rows)
  return {
    list: found.map(({ status, days, allowed, ...record }) => ({
      ...record,
      remindReason: reason(status, days, allowed),
    })),
  }
}
