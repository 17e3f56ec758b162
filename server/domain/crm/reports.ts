import { and, asc, between, count, eq, gt, gte, isNotNull, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { unionAll, type PgColumn } from 'drizzle-orm/pg-core'
import { actTypes } from '../../../rules/crm'
import { monthEnd, type Period } from '../../../rules/dates'
import { compare, sum } from '../../../rules/decimals'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import { isBetween, plainNumber } from '../../database/sqlText'
import { createGroupFinder } from '../../createGroupFinder'
import type { EntryPeriod } from '../../products/types'
import { crmRecord } from '../../tables/crm'
import { dictionaryEntry } from '../../tables/dictionary'
import { crmAct, crmDeal } from '../../tables/crmDeals'
import { teamMember } from '../../tables/teams'
import { crmTotal } from '../../tables/totals'
import { actsMatching } from './acts'
import { dealsMatching, dealTotals } from './deals'
import { isOfVisibleMember, visibleTo } from './records'

/** A cell of a report: a number that measures a member's work, and its column, such as a month. */
interface Figure {
  userId: string
  column: string
  value: string
}

/**
 * Returns a row for each member whose work the caller sees, the highest total first. Former members appear only if they
 * have figures: without them, the rows would add up to less than the lists of deals or follow-ups.
 */
async function byMember(db: Database, membership: Membership, figures: readonly Figure[]) {
  const members = await db
    .select({ userId: teamMember.userId, userName: teamMember.userName, ifValue: teamMember.ifValue })
    .from(teamMember)
    .where(and(eq(teamMember.teamId, membership.team.teamId), isOfVisibleMember(membership, teamMember.userId)))
    .orderBy(asc(teamMember.yjm), asc(teamMember.userId))
  const figuresOf = createGroupFinder([...figures], 'userId')
  return members
    .map(({ userId, userName, ifValue }) => {
      const own = figuresOf(userId)
      const total = sum(own.map(({ value }) => value))
      return { userId, userName, ifValue, total, columns: new Map(own.map(({ column, value }) => [column, value])) }
    })
    .filter(({ ifValue, columns }) => ifValue === 'Y' || columns.size)
    .sort((one, other) => compare(other.total, one.total))
}

const counted = plainNumber(sql`count(*)::numeric`)
const amount = plainNumber(sql`sum(${crmDeal.amount})`)
const monthOf = (time: PgColumn) => sql<string>`extract(month from ${time})::text`
const wholeTime = sql<string>`''`

type Days = Partial<Period>

type TimeFilter = (time: PgColumn) => SQL | undefined

const onDays =
  ({ startDate, endDate }: Days): TimeFilter =>
  (time) =>
    and(startDate ? gte(time, startDate) : undefined, endDate ? sql`${time} < ${endDate}::date + 1` : undefined)

/**
 * Leads and customers that members entered at these times, whoever their salesperson is now. A lead that became a
 * customer counts as both.
 */
function entriesOf(db: Database, { team }: Membership, matches: TimeFilter) {
  const { createDate, creatorId, inviterId, leadDate, leadCreatorId } = crmRecord
  const isIn = (time: PgColumn) => and(eq(crmRecord.teamId, team.teamId), matches(time))
  const entry = (ifCus: SQLWrapper, userId: SQLWrapper, time: PgColumn) => ({
    ifCus: sql<'Y' | 'N'>`${ifCus}`.as('if_cus'),
    userId: sql<string>`${userId}`.as('user_id'),
    month: monthOf(time).as('month'),
  })
  return unionAll(
    db
      .select(entry(crmRecord.ifCus, sql`coalesce(${inviterId}, ${creatorId})`, createDate))
      .from(crmRecord)
      .where(isIn(createDate)),
    db
      .select(entry(sql`'N'`, leadCreatorId, leadDate))
      .from(crmRecord)
      .where(and(isIn(leadDate), isNotNull(leadDate))),
  ).as('entry')
}

async function countEntries(db: Database, membership: Membership, days: Days, isByMonth = false) {
  const entry = entriesOf(db, membership, onDays(days))
  return db
    .select({ userId: sql<string>`${entry.userId}::text`, column: isByMonth ? entry.month : wholeTime, value: counted })
    .from(entry)
    .where(isOfVisibleMember(membership, entry.userId))
    .groupBy(sql`1`, sql`2`)
}

/** Condition for follow-ups by the day of the contact, even if they were entered later. */
const actsIn = (membership: Membership, { startDate, endDate }: Period, salesId?: string) =>
  and(actsMatching(membership, { salesId }), between(crmAct.actDate, startDate, endDate))

/**
 * Counts new customers, new leads, follow-ups and deals on these days, by one member or by all whose work the caller
 * sees.
 */
export async function countWork(db: Database, membership: Membership, days: Period, userId?: string) {
  return {
    ...(await countNew(db, membership, onDays(days), userId)),
    acts: await db.$count(crmAct, actsIn(membership, days, userId)),
    deals: await dealTotals(db, membership, { ...days, salesId: userId }),
  }
}

async function countNew(db: Database, membership: Membership, matches: TimeFilter, userId?: string) {
  const entry = entriesOf(db, membership, matches)
  const isWanted = userId ? eq(entry.userId, userId) : isOfVisibleMember(membership, entry.userId)
  const entered = await db.select({ ifCus: entry.ifCus, qty: count() }).from(entry).where(isWanted).groupBy(entry.ifCus)
  const qtyOf = (wanted: 'Y' | 'N') => entered.find(({ ifCus }) => ifCus === wanted)?.qty ?? 0
  return { customers: qtyOf('Y'), leads: qtyOf('N') }
}

/**
 * Counts the customers, leads, follow-ups and deals that were entered in this time, whatever date they have. Includes
 * all members whose work this member sees.
 */
export const countNewWork = async (db: Database, membership: Membership, entered: EntryPeriod) => ({
  ...(await countNew(db, membership, (time) => isBetween(time, entered))),
  acts: await db.$count(crmAct, and(actsMatching(membership, {}), isBetween(crmAct.createDate, entered))),
  deals: await db.$count(crmDeal, and(dealsMatching(membership, {}), isBetween(crmDeal.createDate, entered))),
})

const sumDeals = (db: Database, membership: Membership, days: Days, column: SQL<string>) =>
  db
    .select({ userId: sql<string>`${crmDeal.salesId}::text`, column, value: amount })
    .from(crmDeal)
    .where(dealsMatching(membership, days))
    .groupBy(sql`1`, sql`2`)

const rank = async (db: Database, membership: Membership, figures: readonly Figure[]) =>
  (await byMember(db, membership, figures)).map(({ userId, userName, total }) => ({
    userId,
    userName,
    qty: Number(total),
    total: Number(total),
  }))

/** How many leads and customers each member has entered on these days. */
export const rankByCreatedRecords = async (db: Database, membership: Membership, days: Days) =>
  rank(db, membership, await countEntries(db, membership, days))

/** How many leads or customers each salesperson has now. */
export async function rankByRecords(db: Database, membership: Membership, ifCus: 'Y' | 'N') {
  const isOfKind = and(eq(crmTotal.ifCus, ifCus), eq(crmTotal.list, ''), gt(crmTotal.qty, 0))
  const figures = await db
    .select({ userId: crmTotal.salesId, column: wholeTime, value: plainNumber(sql`${crmTotal.qty}::numeric`) })
    .from(crmTotal)
    .where(and(visibleTo(membership, 'claim', crmTotal), isOfKind))
  return rank(db, membership, figures)
}

export const rankByDealAmount = async (db: Database, membership: Membership, days: Days) =>
  (await byMember(db, membership, await sumDeals(db, membership, days, wholeTime))).map(
    ({ userId, userName, total }) => ({ userId, name: userName, amt: total, total }),
  )

export async function rankCustomers(db: Database, membership: Membership, { page, rows, ...days }: Days & Paging) {
  const found = await db
    .select({ cusId: crmDeal.cusId, name: crmRecord.cusName, amt: amount })
    .from(crmDeal)
    .innerJoin(crmRecord, eq(crmRecord.cusId, crmDeal.cusId))
    .where(dealsMatching(membership, days))
    .groupBy(crmDeal.cusId, crmRecord.cusName)
    .orderBy(sql`sum(${crmDeal.amount}) desc`, asc(crmDeal.cusId))
    .limit(rows)
    .offset((page - 1) * rows)
  return found.map((row) => ({ ...row, total: row.amt }))
}

const monthColumns = ['m1', 'm2', 'm3', 'm4', 'm5', 'm6', 'm7', 'm8', 'm9', 'm10', 'm11', 'm12'] as const
type Months = Record<(typeof monthColumns)[number], string>
const daysOf = (year: number) => ({ startDate: `${year}-01-01`, endDate: `${year}-12-31` })

async function byMonth(db: Database, membership: Membership, figures: readonly Figure[]) {
  const rows = await byMember(db, membership, figures)
  return rows.map(({ userId, userName, total, columns }) => ({
    userId,
    userName,
    total,
    ...(Object.fromEntries(monthColumns.map((name) => [name, columns.get(name.slice(1)) ?? '0'])) as Months),
  }))
}

/** How many leads and customers each member has entered in each month of a year. */
export const createdRecordsByMemberAndMonth = async (db: Database, membership: Membership, year: number) =>
  byMonth(db, membership, await countEntries(db, membership, daysOf(year), true))
/** Amount of each member's deals in each month of a year. */
export const dealAmountsByMemberAndMonth = async (db: Database, membership: Membership, year: number) =>
  byMonth(db, membership, await sumDeals(db, membership, daysOf(year), monthOf(crmDeal.recDate)))

const untyped = '未填类型'

/** Number of each member's follow-ups in a month, by type. */
export async function actsByMemberAndType(db: Database, membership: Membership, month: string) {
  const days = { startDate: `${month}-01`, endDate: monthEnd(0, `${month}-01`) }
  const figures = await db
    .select({
      userId: sql<string>`${crmAct.editorId}::text`,
      column: sql<string>`coalesce(nullif(${crmAct.actType}, ''), ${untyped})`,
      value: counted,
    })
    .from(crmAct)
    .where(actsIn(membership, days))
    .groupBy(sql`1`, sql`2`)
  const rows = await byMember(db, membership, figures)
  const types = [...actTypes, ...(figures.some(({ column }) => column === untyped) ? [untyped] : [])]
  return {
    columnList: ['业务员', '合计', ...types],
    list: rows.map(({ userName, total, columns }) => ({
      业务员: userName,
      合计: Number(total),
      ...Object.fromEntries(types.map((type) => [type, Number(columns.get(type) ?? 0)])),
    })),
  }
}

/** How many leads or customers are in each status, in the order of the team's list. */
export const countByStatus = (db: Database, membership: Membership, ifCus: 'Y' | 'N') =>
  db
    .select({ status: crmTotal.name, qty: sql<number>`sum(${crmTotal.qty})::integer` })
    .from(crmTotal)
    .leftJoin(
      dictionaryEntry,
      and(
        eq(dictionaryEntry.teamId, crmTotal.teamId),
        eq(dictionaryEntry.list, 'crm/cusstatus'),
        eq(dictionaryEntry.name, crmTotal.name),
      ),
    )
    .where(and(visibleTo(membership, '', crmTotal), eq(crmTotal.ifCus, ifCus), eq(crmTotal.list, 'status')))
    .groupBy(crmTotal.name, dictionaryEntry.entryId)
    .having(sql`sum(${crmTotal.qty}) > 0`)
    .orderBy(sql`${dictionaryEntry.entryId} asc nulls last`)
