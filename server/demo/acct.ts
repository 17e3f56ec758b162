/*
 * Fills a team's books with vouchers for two past months and the current one, all made from the
 * monthly template `usual`. `linesOf` turns signed amounts into debit and credit lines, both for
 * the opening balances and for the vouchers. The start period and opening balances come first,
 * then the vouchers month by month, with the profit carried after each past month. The open period
 * is moved to today's, and approvals come last because they depend on the dates of the vouchers
 * already written.
 */
import { and, desc, eq, lt } from 'drizzle-orm'
import { monthStart, today } from '../../rules/dates'
import { round } from '../../rules/decimals'
import type { Database } from '../database'
import { setOpenPeriod, periodOf, setStartPeriod } from '../domain/acct/books'
import { carryProfit } from '../domain/acct/settlement'
import { changeSettings } from '../domain/teamRecord'
import { addVoucher, nextVoucherNo } from '../domain/acct/vouchers'
import { acctOpening, acctVoucher } from '../tables/acct'
import { dictionaryEntry } from '../tables/dictionary'
import type { SampleUserIds } from './shared/people'

/** Amounts by account; credits are negative. */
type Amounts = Record<string, number>

/**
 * Debits and credits both come to 203000, so the amounts sum to zero; changing one needs a
 * matching change in another. The 26000 in 2211 and the 9600 in 2202 are what the payments on days
 * 10 and 12 of the first month settle.
 */
const opening: Amounts = {
  1001: 3000,
  1002: 86000,
  1403: 12000,
  1601: 102000,
  1602: -20400,
  2202: -9600,
  2211: -26000,
  3001: -100000,
  310401: -47000,
}

/**
 * The three amounts cancel out: for 15000, 15150 is debited to 1002, and 15000 and 150 are
 * credited to 5001 and 222101.
 */
const takings = (net: number): Amounts => ({ 1002: net * 1.01, 5001: -net, 222101: -net * 0.01 })

/** A bakery's usual vouchers of a month, by day. */
const usual: readonly { day: string; detail: string; department?: '门店' | '后厨'; amounts: Amounts }[] = [
  { day: '01', detail: '支付本月门店房租', department: '门店', amounts: { 560203: 4500, 1002: -4500 } },
  { day: '03', detail: '购入面粉、黄油，货款未付', amounts: { 1403: 9600, 2202: -9600 } },
  { day: '07', detail: '第一周门店销售', department: '门店', amounts: takings(15000) },
  { day: '10', detail: '发放上月工资', amounts: { 2211: 26000, 1002: -26000 } },
  { day: '12', detail: '支付上月货款', amounts: { 2202: 9600, 1002: -9600 } },
  { day: '14', detail: '第二周门店销售', department: '门店', amounts: takings(14200) },
  { day: '16', detail: '购入包装袋和标签', department: '门店', amounts: { 560202: 268.5, 1001: -268.5 } },
  { day: '18', detail: '购入鸡蛋、牛奶', amounts: { 1403: 7800, 1002: -7800 } },
  { day: '21', detail: '第三周门店销售', department: '门店', amounts: takings(16800) },
  { day: '22', detail: '支付水电费', department: '后厨', amounts: { 560204: 731.2, 1002: -731.2 } },
  { day: '25', detail: '结转本月销售成本', department: '后厨', amounts: { 5401: 17200, 1403: -17200 } },
  { day: '26', detail: '计提本月工资', department: '后厨', amounts: { 560201: 12000, 560101: 14000, 2211: -26000 } },
  { day: '27', detail: '计提固定资产折旧', department: '后厨', amounts: { 560207: 850, 1602: -850 } },
  { day: '28', detail: '第四周门店销售', department: '门店', amounts: takings(15600) },
  { day: '28', detail: '银行手续费', amounts: { 560302: 15, 1002: -15 } },
]

/** Returns the lines of a voucher, debits first. */
const linesOf = (amounts: Amounts) =>
  Object.entries(amounts)
    .sort(([, one], [, other]) => Math.sign(other) - Math.sign(one))
    .map(([acId, amount]) => ({
      acId,
      debit: round(String(Math.max(amount, 0)), 2),
      credit: round(String(Math.max(-amount, 0)), 2),
    }))

/** Adds the bakery's books: two closed months, and the current one up to today. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  const departments = await db
    .insert(dictionaryEntry)
    .values(['门店', '后厨'].map((name) => ({ teamId, list: 'acct/assit', name, details: { entryType: '部门' } })))
    .returning()
  await changeSettings(db, { teamId }, { ifEnableDept: 'Y' })
  await setStartPeriod(db, teamId, periodOf(monthStart(-2)))
  await db.insert(acctOpening).values(linesOf(opening).map((each) => ({ ...each, teamId })))

  for (const month of [-2, -1, 0]) {
    const firstDay = monthStart(month)
    for (const { day, detail, department, amounts } of usual) {
      const vDate = firstDay.slice(0, 8) + day
      // `usual` is sorted by day, so the first entry after today ends the month. Dates in the form
      // YYYY-MM-DD compare correctly as text.
      if (vDate > today()) break
      const deptId = departments.find(({ name }) => name === department)?.entryId
      // Asked for anew in each round, after the previous voucher has been added, so these calls
      // can't run in parallel.
      const vNo = await nextVoucherNo(db, teamId, vDate)
      const lines = linesOf(amounts).map((line) => ({ ...line, detail, deptId }))
      await addVoucher(db, { teamId, vDate, vNo, creatorId: people.wu }, lines)
    }
    // The current month is 0 and therefore falsy: its profit isn't carried.
    if (month) await carryProfit(db, teamId, periodOf(firstDay), people.wu)
  }
  await setOpenPeriod(db, teamId, periodOf(today()))
  await approveAllButLatest(db, teamId, people.zhao)
}

async function approveAllButLatest(db: Database, teamId: string, approverId: string) {
  const [latest] = await db
    .select({ vDate: acctVoucher.vDate })
    .from(acctVoucher)
    .where(eq(acctVoucher.teamId, teamId))
    .orderBy(desc(acctVoucher.vDate))
    .limit(1)
  // The comparison is strict, so vouchers that share the latest date all stay unapproved, such as
  // both of day 28. `latest` exists because the two past months always get vouchers.
  await db
    .update(acctVoucher)
    .set({ approverId })
    .where(and(eq(acctVoucher.teamId, teamId), lt(acctVoucher.vDate, latest!.vDate)))
}
