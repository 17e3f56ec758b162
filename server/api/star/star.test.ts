/*
 * Runs the flower endpoints against a sample team's server and database, with one caller per
 * member. The tests share that team and run in order: the ranking and date tests first delete the
 * team's flowers, and the test that sets a monthly limit puts it back to 0. Where a date matters,
 * it is written straight to the table, since `send` takes no date.
 */
import { eq, sql } from 'drizzle-orm'
import { beforeAll, expect, test } from 'vitest'
import { monthEnd, monthStart } from '../../../rules/dates'
import { flower } from '../../tables/star'
import { openSampleTeam, type Caller } from '../../testing/server'

const { testServer, lin, zhao, sun, zhou, wu, teamId } = await openSampleTeam('star')

/** A team in which nobody has given a flower. */
beforeAll(async () => {
  await testServer.db.delete(flower).where(eq(flower.teamId, teamId))
  // 0 means no limit, so gifts aren't refused for their number unless a test sets a limit itself.
  await lin('/star/team/updateMonthStarQty', { teamId, qty: 0 })
})

/**
 * `more` is spread last, so a test can replace the reason or `ifRealName`. The result is the raw
 * reply, and a refused flower doesn't throw.
 */
const give = (from: Caller, to: Caller, more: object = {}) =>
  from('/star/star/send', { teamId, receiverId: to.userId, reason: '谢谢', ifRealName: 'Y', ...more })

/** Replies of all endpoints that show or count flowers. */
async function repliesAboutFlowers(caller: Caller, starId: string) {
  const people = [lin, zhao, sun, zhou, wu].map(({ userId }) => userId)
  const ofMembers = ['star/getReceiveStarListByMember', 'star/getSendStarListByMember', 'team/getMemberInfo']
  const year = new Date().getFullYear()
  // Three member paths for five people make 15 requests, and the five others bring it to 20 per
  // caller. Both the real giver and the administrator are among the people asked about, so a count
  // that gave the sender away would differ here.
  const asked: [string, object][] = [
    ['star/getInfo', { starId }],
    ['star/getTrackListByTeam', {}],
    ...ofMembers.flatMap((path) => people.map((userId): [string, object] => [path, { userId }])),
    ['team/getRankList', { period: '本月' }],
    ['report/getSendQtyListByYear', { year }],
    ['report/getReceiveQtyListByYear', { year }],
  ]
  const replies = []
  for (const [path, body] of asked) {
    const reply = await caller(`/star/${path}`, { teamId, ...body })
    // Without this check, two equal error replies would pass the later comparison although nothing
    // about flowers had been compared.
    expect(reply.state).toBe('success')
    // `asOf` changes with every write, whoever made it.
    replies.push({ ...reply, asOf: undefined })
  }
  return replies
}

test('no reply to others depends on who gave an anonymous flower', async () => {
  await give(zhou, sun, { ifRealName: 'N' })
  // The team has just this one flower at this point, so the first row is the one given above.
  const [{ starId }] = (await wu('/star/star/getTrackListByTeam', { teamId })).rows
  const heard = async () => ({
    others: await Promise.all([zhao, sun, wu].map((caller) => repliesAboutFlowers(caller, starId))),
    administrator: await lin('/star/star/getInfo', { starId }),
    giver: await zhou('/star/star/getInfo', { starId }),
  })
  const before = await heard()
  // The first caller is zhao and the first request is `star/getInfo`, hence the two zero indexes.
  expect(before.others[0]![0]).toMatchObject({ receiverId: sun.userId, senderId: '', senderName: '' })
  expect(before.administrator).toMatchObject({ senderId: zhou.userId, senderName: '周白露' })
  expect(before.giver).toMatchObject({ senderId: zhou.userId })
  // The giver's own anonymous flower still counts when the giver asks.
  expect((await zhou('/star/team/getMemberInfo', { teamId, userId: zhou.userId })).sendStarQty).toBe(1)

  // Make the administrator the giver: if this changed the replies to others, they could find out who gave the flower.
  await testServer.db.update(flower).set({ senderId: lin.userId }).where(eq(flower.starId, starId))
  // Just `others` is compared: the administrator and the giver may see the sender, so their
  // replies do depend on it.
  expect((await heard()).others).toEqual(before.others)
})

test('flowers given at once can’t exceed the month’s limit', async () => {
  await lin('/star/team/updateMonthStarQty', { teamId, qty: 2 })
  expect((await give(wu, zhao)).state).toBe('success')
  // One of the two flowers is used up, so exactly one of these three can succeed. Which one is
  // open, so the messages are sorted before they are compared.
  const replies = await Promise.all([sun, zhou, zhao].map((receiver) => give(wu, receiver, { ifRealName: 'N' })))
  expect(replies.map(({ msg }) => msg).sort()).toEqual(['本月送花数已达到上限', '本月送花数已达到上限', '送花成功'])
  // The flower that got through was anonymous, so `obj: 2` also shows that anonymous flowers use
  // up the limit.
  expect(await wu('/star/star/getUserSendStarQty', { teamId })).toMatchObject({ obj: 2, monthStarQty: 2 })

  // Flowers of last month don't count towards this month's limit.
  await testServer.db
    .update(flower)
    .set({ sendDate: sql`date_trunc('month', localtimestamp) - interval '1 second'` })
    .where(eq(flower.senderId, wu.userId))
  // Both of wu's flowers now lie one second before this month, so the count starts again at 0 of
  // 2.
  expect((await give(wu, sun)).state).toBe('success')
  await lin('/star/team/updateMonthStarQty', { teamId, qty: 0 })
})

// The table holds functions, so each request is sent inside its own test, after `beforeAll`, and
// not while the tests are being collected. 201 characters are one more than the limit.
test.each([
  ['oneself', () => give(wu, wu), '收花人不能是自己'],
  ['a stranger', async () => give(wu, await testServer.signIn('new')), '该用户已不是团队成员'],
  ['a long story', () => give(wu, sun, { reason: '好'.repeat(201) }), '送花原因不能超过200个字'],
])('a flower for %s is refused', async (_, send, msg) => {
  expect(await send()).toMatchObject({ state: 'error', msg })
})

test('members with the same number of flowers share a rank, and all members see their own rank', async () => {
  await testServer.db.delete(flower).where(eq(flower.teamId, teamId))
  // Sent one after another, because the order decides the tie: sun gets a second flower with the
  // third gift, zhao with the fourth, so sun is listed first.
  for (const [from, to] of [
    [wu, zhao],
    [wu, sun],
    [zhao, sun],
    [sun, zhao],
    [sun, zhou],
  ] as const)
    await give(from, to)
  // Two rows per page leave zhou off the first page, yet `own` must still be there. Two members
  // share rank 1, so zhou, with one flower, has rank 3 and not 2.
  const { rows, own, userId } = await zhou('/star/team/getRankList', { teamId, period: '本月', pageRows: 2 })
  expect(rows.map(({ userName, qty, rank }: any) => [userName, qty, rank])).toEqual([
    ['孙芒种', 2, 1],
    ['赵立春', 2, 1],
  ])
  expect(own).toMatchObject({ userId, qty: 1, rank: 3 })
  expect((await wu('/star/team/getRankList', { teamId, period: '累计' })).own).toBeUndefined()
  expect((await wu('/star/team/getRankList', { teamId, period: '上月' })).rows).toEqual([])

  // A member who leaves keeps their rank, so nobody moves up.
  await lin('/star/user/setUnValue', { teamId, userId: sun.userId })
  expect((await zhou('/star/team/getRankList', { teamId, period: '本月' })).own.rank).toBe(3)
})

test('a month and a year include their last evening, but not the next morning', async () => {
  await testServer.db.delete(flower).where(eq(flower.teamId, teamId))
  // Last month's two flowers are inserted with the later one first, so the expected order, zhou
  // before sun, must come from `sendDate` and not from the order of insertion.
  const received: [Caller, string][] = [
    [sun, `${monthEnd(-1)} 23:59:59`],
    [zhou, `${monthStart(-1)} 00:00:00`],
    [zhao, `${monthStart()} 00:00:00`],
    [sun, '2023-12-31 23:59:59'],
    [zhao, '2024-01-01 00:00:00'],
  ]
  const given = { teamId, reason: '谢谢', ifRealName: 'Y' as const, senderId: wu.userId }
  await testServer.db
    .insert(flower)
    .values(received.map(([{ userId: receiverId }, sendDate]) => ({ ...given, receiverId, sendDate })))
  const ranked = async (period: string) =>
    (await zhou('/star/team/getRankList', { teamId, period })).rows.map(({ userName, qty }: any) => userName + qty)
  // Members with the same number of flowers are sorted by who reached it first.
  expect([await ranked('上月'), await ranked('本月')]).toEqual([['周白露1', '孙芒种1'], ['赵立春1']])
  const rankOfZhao = async (period?: string) =>
    (await zhou('/star/team/getMemberInfo', { teamId, userId: zhao.userId, period })).rank
  // zhao's flower came at midnight on the first of this month, so zhao has no rank at all for last
  // month.
  expect([await rankOfZhao('上月'), await rankOfZhao('本月')]).toEqual([undefined, 1])
  const ofYear = async (year: number) => (await zhou('/star/report/getReceiveQtyListByYear', { teamId, year })).obj
  // The two flowers are one second apart, but must land in December (`m12`) of 2023 and January
  // (`m1`) of 2024.
  expect((await ofYear(2023))[0]).toMatchObject({ userName: '孙芒种', total: 1, m12: 1 })
  expect((await ofYear(2024))[0]).toMatchObject({ userName: '赵立春', total: 1, m1: 1 })
})
