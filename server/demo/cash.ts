/*
 * Builds the cash records of the last 60 days from the list `usual` and inserts them in one go.
 * The loop walks back from today, with `daysAgo` and `recDate` moving together, and a balance
 * brought forward is added for the day before the oldest of those days.
 */
import { eq } from 'drizzle-orm'
import { previousDay, today } from '../../rules/dates'
import type { Database } from '../database'
import { cashRecord } from '../tables/cash'
import { dictionaryEntry } from '../tables/dictionary'
import type { SampleUserIds } from './shared/people'

/** A bakery's usual income and expenses: either every few days (`every`) or on one day of the month (`on`). */
const usual = [
  { every: 1, inOut: 'in', type: '销售收入', account: '微信', amount: 1180, detail: '门店零售' },
  { every: 2, inOut: 'in', type: '销售收入', account: '现金', amount: 320, detail: '' },
  { every: 5, inOut: 'in', type: '服务收入', account: '支付宝', amount: 560, detail: '生日蛋糕定制' },
  { every: 3, inOut: 'out', type: '进货', account: '银行卡', amount: 860, detail: '面粉、黄油、鸡蛋' },
  { every: 7, inOut: 'out', type: '交通', account: '现金', amount: 45, detail: '送货加油' },
  { every: 10, inOut: 'out', type: '办公', account: '微信', amount: 68.5, detail: '包装袋和标签' },
  { on: '01', inOut: 'out', type: '房租', account: '银行卡', amount: 4500, detail: '门店房租' },
  { on: '10', inOut: 'out', type: '工资', account: '银行卡', amount: 26000, detail: '七个人' },
  { on: '22', inOut: 'out', type: '水电', account: '支付宝', amount: 731.2, detail: '' },
] as const

/** Adds the last two months of the bakery's cash records. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  const entries = await db.select().from(dictionaryEntry).where(eq(dictionaryEntry.teamId, teamId))
  // Searches all the team's dictionary entries regardless of their list and takes the first match.
  // An unknown name gives undefined, not an error.
  const idOf = (name: string) => entries.find((entry) => entry.name === name)?.entryId
  const records = []
  let recDate = today()
  for (let daysAgo = 0; daysAgo < 60; daysAgo++, recDate = previousDay(recDate)) {
    for (const { inOut, type, account, amount, detail, ...when } of usual) {
      // `when` holds either `on` or `every`. With `every: 5`, a record appears 0, 5, 10 and so on
      // days ago; with `on: '01'`, on dates that end in 01.
      if ('on' in when ? !recDate.endsWith(when.on) : daysAgo % when.every) continue
      // Income differs from day to day, as in a real shop.
      const fen = Math.round(amount * (inOut === 'in' ? 85 + ((daysAgo * 37) % 31) : 100))
      // The factor for income runs from 85 to 115 percent. One day ago it is 85 + 37 % 31 = 91, so
      // 1180 becomes 107380 fen, or 1073.80.
      records.push({
        teamId,
        isInOut: inOut,
        amount: (fen / 100).toFixed(2),
        acId: idOf(account),
        typeId: idOf(type),
        recDate,
        detail,
        creatorId: inOut === 'in' ? people.zhao : people.lin,
      })
    }
  }
  // After the loop, `recDate` is 60 days ago, one day before the earliest date in it.
  records.push({
    teamId,
    isInOut: 'in' as const,
    amount: '80000.00',
    acId: idOf('银行卡'),
    typeId: idOf('其他收入'),
    recDate,
    detail: '上期结余',
    creatorId: people.lin,
  })
  // Collected from newest to oldest, so reversing them inserts the balance first and today's
  // records last.
  await db.insert(cashRecord).values(records.reverse())
}
