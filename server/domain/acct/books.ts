import { and, eq, sql, type SQLWrapper } from 'drizzle-orm'
import * as v from 'valibot'
import { formatDate, isDate } from '../../../rules/dates'
import type { Money } from '../../../rules/money'
import { amount, textOrNumber } from '../../calls/fields'
import type { Database } from '../../database'
import { accountTypes, acctAccount } from '../../tables/acct'
import { team as teams } from '../../tables/teams'
import { changeSettings } from '../teamRecord'

/** The accounting period of a date: its month, such as "202601". */
export const periodOf = (date: string) => formatDate(date, 'YYYYMM')
export const firstDayOf = (period: string) => `${period.slice(0, 4)}-${period.slice(4)}-01`

/**
 * Returns the first month of the books and the earliest one that isn't closed, and locks the books until the
 * transaction ends. This keeps voucher numbers unique, and keeps other calls from closing a month or adding a
 * sub-account while a voucher is being saved.
 */
export async function lockBooks(db: Database, teamId: string) {
  const [team] = await db.select({ settings: teams.settings }).from(teams).where(eq(teams.teamId, teamId)).for('update')
  const { startPeriod, nowPeriod } = team!.settings
  return { startPeriod: String(startPeriod), nowPeriod: String(nowPeriod) }
}

export const setOpenPeriod = (db: Database, teamId: string, nowPeriod: string) =>
  changeSettings(db, { teamId }, { nowPeriod, nowPeriodDateYM: formatDate(firstDayOf(nowPeriod), 'YYYY年M月') })

/** Sets the first month of a team's books, and opens it. `addFirstAccounts` adds the accounts. */
export async function setStartPeriod(db: Database, teamId: string, startPeriod: string) {
  await changeSettings(db, { teamId }, { startPeriod })
  await setOpenPeriod(db, teamId, startPeriod)
}

const isPeriod = (text: string) => /^\d{6}$/.test(text) && isDate(firstDayOf(text))

/** A month as "202601" or "2026-01". */
export const period = v.pipe(
  textOrNumber('请选择期间'),
  v.transform((sent) => sent.replace('-', '')),
  v.check(isPeriod, '请选择期间'),
)

/** An account number such as "1001": requests refer to accounts by number. */
export const accountNumber = v.pipe(textOrNumber('请选择会计科目'), v.regex(/^\d{1,18}$/, '请选择会计科目'))

/** An account number, or "" for none. */
export const optionalAccountNumber = v.optional(v.union([v.literal(''), accountNumber], '请选择会计科目'), '')

/** The debit or credit amount of a voucher line. A negative amount cancels an earlier entry on the same side. */
export const bookedAmount = (label: string) =>
  v.optional(
    v.pipe(
      textOrNumber(`请输入${label}`),
      v.transform((typed) => (/\S/.test(typed) ? typed : '0')),
      amount(label),
    ),
    '0',
  )

/** Filter by account type: "" stands for all types. */
export const accountTypeFilter = v.optional(v.picklist([...accountTypes, ''], '请选择科目类别'), '')

/** Kind of thing to which a voucher line can refer besides its account: a project, a department or an employee. */
export const entryType = v.picklist(['项目', '部门', '职员'], '请选择核算项目类别')

export const isAccount = (teamId: string, acId: string) =>
  and(eq(acctAccount.teamId, teamId), eq(acctAccount.acId, acId))

/** Condition that an account number is `acId` or one of its sub-accounts. */
export const isWithinAccount = (number: SQLWrapper, teamId: string, acId: string) =>
  sql`${number} in (select ac_id from acct_account account
    where account.team_id = ${teamId} and ${acId} = any(string_to_array(account.path, '-')))`

/** SQL for "Y" if vouchers can use the account, or "N" if it has sub-accounts: vouchers can only use those. */
export const ifCanVoucher = sql<'Y' | 'N'>`case when exists (
  select from acct_account below where below.team_id = acct_account.team_id and below.p_id = acct_account.ac_id
) then 'N' else 'Y' end`

/** Sorts accounts as a tree: each account comes before its sub-accounts. */
export const chartOrder = sql`string_to_array(${acctAccount.path}, '-')::bigint[]`

/** SQL that turns zero into "": a voucher line has either a debit or a credit amount, and the other one stays blank. */
export const amountOrEmpty = (amount: unknown) => sql<Money | ''>`coalesce(nullif(${amount}, 0)::text, '')`
