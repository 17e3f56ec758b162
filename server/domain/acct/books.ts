import { and, eq, sql, type SQLWrapper } from 'drizzle-orm'
import * as v from 'valibot'
import { formatDate, isDate } from '../../../rules/dates'
import type { Money } from '../../../rules/money'
import { amount } from '../../calls/fields'
import type { Database } from '../../database'
import { accountTypes, acctAccount } from '../../tables/acct'
import { team as teams } from '../../tables/teams'
import { changeSettings } from '../teamRecord'

/** A period is a month such as "202601". */
export const periodOf = (date: string) => formatDate(date, 'YYYYMM')
export const firstDayOf = (period: string) => `${period.slice(0, 4)}-${period.slice(4)}-01`

/**
 * Returns the books' first and current month, and locks the books until the call has ended. So no voucher number is
 * given twice, no voucher gets into a month that is being closed, or onto an account that is being divided.
 */
export async function lockBooks(db: Database, teamId: string) {
  const [team] = await db.select({ settings: teams.settings }).from(teams).where(eq(teams.teamId, teamId)).for('update')
  const { startPeriod, nowPeriod } = team!.settings
  return { startPeriod: String(startPeriod), nowPeriod: String(nowPeriod) }
}

export const openPeriod = (db: Database, teamId: string, nowPeriod: string) =>
  changeSettings(db, { teamId }, { nowPeriod, nowPeriodDateYM: formatDate(firstDayOf(nowPeriod), 'YYYY年M月') })

export async function startBooks(db: Database, teamId: string, startPeriod: string) {
  await changeSettings(db, { teamId }, { startPeriod })
  await openPeriod(db, teamId, startPeriod)
}

const isPeriod = (text: string) => /^\d{6}$/.test(text) && isDate(firstDayOf(text))

/** A month as "202601" or "2026-01". */
export const period = v.pipe(
  v.union([v.string(), v.number()], '请选择期间'),
  v.transform((sent) => String(sent).replace('-', '')),
  v.check(isPeriod, '请选择期间'),
)

/** The number of an account, by which calls name it. */
export const accountNumber = v.pipe(v.string('请选择会计科目'), v.regex(/^\d{1,18}$/, '请选择会计科目'))

/** The number of an account, or "" for none. */
export const optionalAccount = v.optional(v.union([v.literal(''), accountNumber], '请选择会计科目'), '')

/** An amount in a voucher line. Below zero, it cancels an earlier entry on the same side. */
export const bookedAmount = (label: string) =>
  v.optional(
    v.pipe(
      v.union([v.string(), v.number()], `请输入${label}`),
      v.transform((typed) => (/\S/.test(String(typed)) ? typed : '0')),
      amount(label),
    ),
    '0',
  )

/** For filters: "" finds all. */
export const accountType = v.optional(v.picklist([...accountTypes, ''], '请选择科目类别'), '')

/** The kinds of auxiliary items that voucher lines name beside an account. */
export const entryType = v.picklist(['项目', '部门', '职员'], '请选择核算项目类别')

export const accountOf = (teamId: string, acId: string) =>
  and(eq(acctAccount.teamId, teamId), eq(acctAccount.acId, acId))

/** Whether this is the number of an account or of one below it. */
export const isWithinAccount = (number: SQLWrapper, teamId: string, acId: string) =>
  sql`${number} in (select ac_id from acct_account account
    where account.team_id = ${teamId} and ${acId} = any(string_to_array(account.path, '-')))`

/** "N" for an account that is divided into others: vouchers name those. */
export const ifCanVoucher = sql<'Y' | 'N'>`case when exists (
  select from acct_account below where below.team_id = acct_account.team_id and below.p_id = acct_account.ac_id
) then 'N' else 'Y' end`

/** Sorts accounts as in the chart, each before those below it. */
export const chartOrder = sql`string_to_array(${acctAccount.path}, '-')::bigint[]`

/** Turns zero into "": a line has an amount on one side only. */
export const amountOrEmpty = (amount: unknown) => sql<Money | ''>`coalesce(nullif(${amount}, 0)::text, '')`
