/*
 * Stores long texts and searches them through the lists of the endpoints: a term must be found
 * whatever its length or case, even at the very end of a text. The tests share one server and one
 * user, but no text of the first contains the term of the second, so they don't disturb each
 * other's counts.
 */
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { today } from '../../rules/dates'
import { reportPeriod } from '../../rules/workrept'
import { openTestServer, teamIdOfProduct } from '../testing/server'

const { db, signIn } = await openTestServer()
const lin = await signIn('lin')

const day = { startDate: today(), endDate: today() }
const leave = { ...day, bukaType: '事假', startAmPm: 'am', endAmPm: 'pm' }
const { cusId } = (await lin('/crm/cus/getList', { teamId: await teamIdOfProduct(lin, 'crm') })).obj.list[0]

test.each([
  ['/cash/rec', 'detail', 'detail', { inOut: 'in', amount: '1', recDate: today() }],
  ['/crm/act', 'detail', 'detail', { cusId, actDate: today() }],
  ['/crm/marketAct', 'detail', 'keyword', { ...day, actName: '试吃' }],
  ['/crm/lead', 'remark', 'remark', { cusNo: 'long', cusName: '长备注' }],
  ['/workrept/rept', 'detail', 'keyword', { reptType: '年报', reptDate: reportPeriod('年报', '2020-01-01').reptDate }],
  ['/attend/buka', 'remark', 'keyword', { ...leave, approverUserIds: lin.userId }],
])('%s/getList finds short and long parts of a text in upper and lower case', async (path, field, searched, more) => {
  const teamId = await teamIdOfProduct(lin, path.split('/')[1]!)
  // The words to find stand behind 300 × 3 = 900 characters, or 2700 bytes, far above `quickText`.
  const text = `${'很长。'.repeat(300)}Ｎｏ７ Invoice for two cakes, paid in cash`
  expect((await lin(`${path}/create`, { teamId, ...more, [field]: text })).state).toBe('success')
  // With 7 and 25 characters, these parts lie on either side of `quickTerm`.
  for (const part of ['Ｎｏ７ INV', 'Ｎｏ７ INVOICE FOR TWO cakes']) {
    expect((await lin(`${path}/getList`, { teamId, [searched]: part })).obj.list).toHaveLength(1)
  }
  expect((await lin(`${path}/getList`, { teamId, [searched]: 'invoice for two cookies' })).obj.list).toEqual([])
})

test('a search that takes several queries finds the records of all of them', async () => {
  const teamId = await teamIdOfProduct(lin, 'cash')
  // Almost matches at each place in a row of a's. That can take 3801 × 200 comparisons for one
  // text, so 1300 rows hardly fit into the first time limit.
  const detail = `b${'a'.repeat(199)}`
  await db.execute(sql`
    insert into cash_record (team_id, is_in_out, amount, rec_date, detail, creator_id)
    select ${teamId}, 'in', n, current_date, repeat('a', 4000) || case when n in (1, 700, 1300) then ${detail} else '' end,
      ${lin.userId} from generate_series(1, 1300) n`)
  // Each amount is the number of its row, so the sum also tells which rows were found: 1 + 700 +
  // 1300 = 2001.
  const { list, income } = (await lin('/cash/rec/getList', { teamId, detail })).obj
  expect([list.length, income]).toEqual([3, '2001.00'])
})
