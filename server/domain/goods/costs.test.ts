/*
 * Calls the endpoints of the products that keep stock and searches the replies for known cost
 * figures. Each endpoint runs with three sets of permissions, from all down to a seller's, and its
 * path is noted under each set that reveals a figure. The assertions at the end compare these
 * lists.
 */
import { and, eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { allPermitsOf, products } from '../../../products'
import type { FoundEndpoint } from '../../calls/endpoints'
import { Refusal } from '../../calls/refusal'
import { forEachEndpoint, prepareCall, runAndRollBack, type SampleTeam } from '../../testing/sampleCalls'
import { goods } from '../../tables/goods'
import { team, teamMember } from '../../tables/teams'
import { openDatabaseWithSampleTeams } from '../../testing/server'

const db = await openDatabaseWithSampleTeams()

/** The price that this test gives all goods, and the value of a hundred of them in stock. */
const [price, worth] = ['31.4159', '3141.59']

/** The reply that an ordinary member with these permissions gets, or "" if the call is refused. */
const replyTo = (one: FoundEndpoint, { projectId, id, other }: SampleTeam, permitActs: string[]) =>
  runAndRollBack(db, async (db) => {
    const body = await prepareCall(db, one, { projectId, id, other, text: 'a' })
    // Set after `prepareCall`, so that goods it may have added get the price too.
    await db.update(goods).set({ inPrice: price, outPrice: price, initPrice: price }).where(eq(goods.teamId, id))
    // Someone else becomes the admin, so that the reply depends on `permitActs`.
    await db.update(team).set({ adminId: other }).where(eq(team.teamId, id))
    const member = and(eq(teamMember.teamId, id), eq(teamMember.userId, id))
    await db.update(teamMember).set({ role: '普通用户', permitActs }).where(member)
    const call = { projectId, userId: id, path: one.path, address: '', isLocal: true }
    return JSON.stringify(await one.endpoint.run(db, call, body))
  }).then((reply) => (reply instanceof Refusal ? '' : reply))

test('no call reveals costs or values of goods to members who work with neither stock nor goods', async () => {
  const revealing = { all: [] as string[], storekeeper: [] as string[], seller: [] as string[] }
  const hasStock = ({ projectId }: FoundEndpoint) => projectId === 'stock' || projectId === 'vip'
  await forEachEndpoint(hasStock, async (one, sample) => {
    const all = allPermitsOf(products[sample.projectId]!)
    const storekeeper = all.filter((permit) => permit !== 'stockreport_read')
    const seller = storekeeper.filter((permit) => !/^stock(in|out)|^prod_edit/.test(permit))
    // 3141.59 doesn't contain the text 31.4159, so price and value need separate searches.
    if ((await replyTo(one, sample, all)).includes(worth)) revealing.all.push(one.path)
    // Only the value is searched for here: storekeepers keep permissions such as `stockin_read`,
    // which show some prices.
    if ((await replyTo(one, sample, storekeeper)).includes(worth)) revealing.storekeeper.push(one.path)
    const toSeller = await replyTo(one, sample, seller)
    if (toSeller.includes(price) || toSeller.includes(worth)) revealing.seller.push(one.path)
  })
  // Proves that the search can find something. Refused calls give "", so the empty lists below
  // would also result if every call failed.
  expect(revealing.all).toEqual(expect.arrayContaining(['/vip/prod/getList', '/stock/prod/getStockListTemp']))
  expect(revealing).toMatchObject({ storekeeper: [], seller: [] })
})
