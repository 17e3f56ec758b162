/*
 * Numbers, checks and stores vouchers with their debit and credit lines. `addVoucher` and
 * `replaceLines` both save through `addLines`, which has `checkLines` validate the lines before it
 * inserts them. Both change the database before that check, so callers need to pass a transaction
 * that is rolled back on refusal.
 */
import { and, eq, inArray, sql } from 'drizzle-orm'
import { compare, subtract } from '../../../rules/decimals'
import { sumMoney, type Money } from '../../../rules/money'
import { formatMoney } from '../../../rules/numbers'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { acctAccount, acctLine, acctVoucher } from '../../tables/acct'
import { dictionaryEntry } from '../../tables/dictionary'
import { ifCanVoucher, periodOf } from './books'
import { retainedProfitAccounts } from './chartOfAccounts'

/**
 * Exactly one of `debit` and `credit` must differ from zero; `checkLines` refuses a line with both
 * or neither.
 */
export interface VoucherLine {
  acId: string
  debit: Money
  credit: Money
  detail?: string
  projectId?: string
  deptId?: string
  clerkId?: string
}

type Voucher = Pick<typeof acctVoucher.$inferSelect, 'vId' | 'teamId' | 'period' | 'flag'>

/**
 * Compares by value, so '0' and '0.00' are both zero.
 */
export const isZero = (amount: Money) => compare(amount, '0') === 0

/** The next free voucher number in the month of this date. */
export async function nextVoucherNo(db: Database, teamId: string, vDate: string) {
  // A month without vouchers gives 0, so its first number is 1. Gaps aren't filled: after 1, 2 and
  // 5 comes 6.
  const [last] = await db
    .select({ vNo: sql<number>`coalesce(max(${acctVoucher.vNo}), 0)::int` })
    .from(acctVoucher)
    .where(and(eq(acctVoucher.teamId, teamId), eq(acctVoucher.period, periodOf(vDate))))
  return last!.vNo + 1
}

type NewVoucher = Omit<typeof acctVoucher.$inferInsert, 'period'>

/**
 * The voucher goes in first because its lines need its `vId`. The period is derived from `vDate`,
 * so the two can't disagree.
 */
export async function addVoucher(db: Database, values: NewVoucher, lines: readonly VoucherLine[]) {
  const [voucher] = await db
    .insert(acctVoucher)
    .values({ ...values, period: periodOf(values.vDate) })
    .returning()
  await addLines(db, voucher!, lines)
  return voucher!
}

/**
 * The voucher itself stays as it is. The new lines copy its period and flag, so pass its current
 * values.
 */
export async function replaceLines(db: Database, voucher: Voucher, lines: readonly VoucherLine[]) {
  await db.delete(acctLine).where(eq(acctLine.vId, voucher.vId))
  await addLines(db, voucher, lines)
}

/** Inserts all lines by one statement: after each statement, the database requires that debit equals credit. */
async function addLines(db: Database, { vId, teamId, period, flag }: Voucher, lines: readonly VoucherLine[]) {
  const accounts = await checkLines(db, teamId, lines)
  // Recognizes a carry-forward by its accounts, even if the voucher has another flag. The
  // voucher's own flag still matters: when income and expense cancel out, `carryProfit` adds no
  // line for the year's profit, and only the flag it passes marks the lines.
  const lineFlag = carriesProfit(accounts) ? 'carry' : flag
  await db
    .insert(acctLine)
    .values(lines.map((line, position) => ({ ...line, vId, teamId, period, flag: lineFlag, position })))
}

type Account = Pick<typeof acctAccount.$inferSelect, 'type' | 'path'>

/** Whether a voucher carries profit forward: it has accounts of profit and loss, of retained profit, and no others. */
function carriesProfit(accounts: readonly Account[]) {
  const isProfitAndLoss = ({ type }: Account) => type === '损益'
  // The second part of a path is the first-level account: '0-3104-310401' gives '3104', so
  // sub-accounts count too.
  const isRetained = ({ path }: Account) => retainedProfitAccounts.includes(path.split('-')[1]!)
  return (
    accounts.some(isProfitAndLoss) &&
    accounts.some(isRetained) &&
    accounts.every((account) => isProfitAndLoss(account) || isRetained(account))
  )
}

/** Refuses invalid voucher lines. Returns the accounts that the lines use. */
async function checkLines(db: Database, teamId: string, lines: readonly VoucherLine[]) {
  if (!lines.length) refuse('请添加分录', 'itemList')
  const accounts = await db
    .select({
      acId: acctAccount.acId,
      acName: acctAccount.acName,
      type: acctAccount.type,
      path: acctAccount.path,
      ifCanVoucher,
    })
    .from(acctAccount)
    .where(
      and(
        eq(acctAccount.teamId, teamId),
        inArray(
          acctAccount.acId,
          lines.map(({ acId }) => acId),
        ),
      ),
    )
  for (const [index, { acId, debit, credit }] of lines.entries()) {
    // Lines are numbered from 1 in messages. The checks below rely on `refuse` not returning.
    const refuseLine = (reason: string) => refuse(`第${index + 1}条分录${reason}`, 'itemList')
    const account = accounts.find((each) => each.acId === acId) ?? refuseLine('的会计科目不存在或已被删除')
    if (account.ifCanVoucher === 'N') refuseLine(`的“${account.acName}”是非明细科目，请选择它的下级科目`)
    if (isZero(debit) && isZero(credit)) refuseLine('没有金额')
    if (!isZero(debit) && !isZero(credit)) refuseLine('不能同时有借方和贷方金额')
  }
  const [debit, credit] = [sumMoney(lines.map(({ debit }) => debit)), sumMoney(lines.map(({ credit }) => credit))]
  // The database requires this balance as well, but checking here lets the message state both
  // totals and the difference.
  if (compare(debit, credit)) {
    // Drops the minus sign: a debit of 90 against a credit of 100 is reported as a difference of
    // 10.
    const difference = formatMoney(subtract(debit, credit)).replace('-', '')
    refuse(`借贷不平：借方${formatMoney(debit)}，贷方${formatMoney(credit)}，相差${difference}`, 'itemList')
  }
  await checkItems(db, teamId, lines)
  return accounts
}

async function checkItems(db: Database, teamId: string, lines: readonly VoucherLine[]) {
  // Pairs each chosen id with its kind, such as ['项目', projectId], and skips empty ones. The
  // Chinese key serves both as the `entryType` to look for and as the word in the message.
  const named = lines.flatMap(({ projectId, deptId, clerkId }) =>
    Object.entries({ 项目: projectId, 部门: deptId, 职员: clerkId }).filter(([, entryId]) => entryId),
  )
  if (!named.length) return
  const items = await db
    .select()
    .from(dictionaryEntry)
    .where(
      and(
        eq(dictionaryEntry.teamId, teamId),
        eq(dictionaryEntry.list, 'acct/assit'),
        inArray(
          dictionaryEntry.entryId,
          named.map(([, entryId]) => entryId!),
        ),
      ),
    )
    // Locks the projects, departments and employees, so that nobody deletes one before the voucher is saved.
    .for('share')
  // The kind must match too: a department's id sent as `projectId` is refused.
  const isThere = ([entryType, entryId]: [string, string | undefined]) =>
    items.some((item) => item.entryId === entryId && item.details.entryType === entryType)
  const missing = named.find((each) => !isThere(each))
  if (missing) refuse(`所选${missing[0]}不存在或已被删除，请重新选择`, 'itemList')
}
