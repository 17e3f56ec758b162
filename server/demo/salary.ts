/*
 * Stores a payroll for last month and a payslip for each row of a small sheet. The payroll goes
 * first, as its id is part of every payslip.
 */
import { formatDate, monthStart } from '../../rules/dates'
import type { Database } from '../database'
import { payroll, payslip } from '../tables/salary'
import type { SampleUserIds } from './shared/people'

/**
 * The cells below follow this order. Deductions are negative, so the last column is the sum of the
 * four before it: for 赵立春, 5200 + 200 - 700 + 0 = 4700.
 */
const titles = ['姓名', '基本工资', '加班费', '社保', '个税', '实发工资']
const sheet = [
  { who: 'lin', cells: ['林小满', '6900', '0', '-900', '0', '6000'] },
  { who: 'zhao', cells: ['赵立春', '5200', '200', '-700', '0', '4700'] },
  { who: 'sun', cells: ['孙芒种', '4100', '200', '-500', '0', '3800'] },
  { who: 'zhou', cells: ['周白露', '4200', '0', '-500', '0', '3700'] },
  { who: 'wu', cells: ['吴霜降', '3700', '100', '-500', '0', '3300'] },
  { who: 'ayi', cells: ['阿依古丽·买买提热依木', '3900', '0', '-500', '0', '3400'] },
  { who: undefined, cells: ['陈小暑', '1100', '0', '0', '0', '1100'] },
] as const

/** Adds last month's payroll. It was sent to all but a former member, who is still on the sheet. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  const payName = `${formatDate(monthStart(-1), 'YYYY年M月')}工资`
  const [created] = await db
    .insert(payroll)
    .values({ teamId, payName, userNameField: '姓名', payAmtField: '实发工资', creatorId: people.wu })
    .returning({ payId: payroll.payId })
  // Cells 0 and 5 are the columns named in `userNameField` and `payAmtField`; they must change
  // together. A row without `who` gets no user id and stays unsent.
  await db.insert(payslip).values(
    sheet.map(({ who, cells }, position) => ({
      ...{ ...created!, teamId, position },
      userId: who && people[who],
      userName: cells[0],
      payAmt: cells[5],
      data: Object.fromEntries(titles.map((title, column) => [title, cells[column]!])),
      ifSend: who ? ('Y' as const) : ('N' as const),
    })),
  )
}
