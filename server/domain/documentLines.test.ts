/*
 * Checks lists that return documents together with their lines, either all lines or just the first
 * few of each document. The counts that come with a shortened list are compared with what the full
 * list contains, and a few oversized documents show where a full list is refused.
 */
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { add, compare, round } from '../../rules/decimals'
import { stockNote, stockNoteLine } from '../tables/goods'
import { openSampleTeam, teamIdOfProduct } from '../testing/server'

const { testServer, lin, teamId } = await openSampleTeam('stock')

test.each([
  ['stock', 'stockin/getListWithItem'],
  ['stock', 'stockout/getListWithItem'],
  ['vip', 'sale/getListWithItem'],
  ['vip', 'charge/getListWithItem'],
  ['crm', 'bizrecord/getListWithItem'],
])('lists with the first lines of documents also count all lines and goods: /%s/%s', async (product, path) => {
  const ask = async (more = {}) =>
    (await lin(`/${product}/${path}`, { teamId: await teamIdOfProduct(lin, product), rows: 1000, ...more })).obj.list
  const whole = await ask()
  const most = Math.max(...whole.map(({ itemList }: { itemList: object[] }) => itemList.length))
  expect(most).toBeGreaterThan(0)

  // One line fewer than the longest document has, so at least one document is really cut short. If
  // the longest has a single line, this asks for 0 lines, which is allowed.
  const lines = most - 1
  const listed = await ask({ lines })
  expect(listed).toEqual(whole.map((each: any) => ({ ...each, itemList: each.itemList.slice(0, lines) })))
  for (const [index, { lineQty, goodsQty }] of listed.entries()) {
    const { itemList } = whole[index]
    const total = itemList.reduce((sum: string, { qty }: { qty: string }) => round(add(sum, qty), 2), '0')
    expect([lineQty, compare(goodsQty, total)]).toEqual([itemList.length, 0])
  }
})

test('a list of documents with thousands of long lines opens; older apps are asked to narrow the search', async () => {
  const { db } = testServer
  const [note] = await db.select().from(stockNote).where(eq(stockNote.teamId, teamId))
  const [line] = await db.select().from(stockNoteLine).where(eq(stockNoteLine.teamId, teamId))
  for (const noteId of ['5000001', '5000002', '5000003']) {
    await db.insert(stockNote).values({ ...note!, noteId, noteNo: noteId, guid: noteId, noteDate: '2020-01-01' })
    // Each quantity is rounded before adding: 1.005 becomes 1.01, and 1000 of them make 1010.
    // Rounding only the sum would give 1005.
    const lines = Array.from({ length: 1000 }, (_, position) => ({ ...line!, noteId, position, qty: '1.005' }))
    await db.insert(stockNoteLine).values(lines.map((each) => ({ ...each, remark: '甲'.repeat(2000) })))
  }
  const path = `/stock/stock${note!.direction}/getListWithItem`
  const { list } = (await lin(path, { teamId, rows: 1000, lines: 20 })).obj
  expect(list.slice(-3)).toMatchObject(Array(3).fill({ lineQty: 1000, goodsQty: '1010' }))
  expect(list.at(-1).itemList).toHaveLength(20)
  // Without `lines`, all 3000 long remarks would have to be read, about 6 million characters,
  // instead of 20 lines per document.
  expect((await lin(path, { teamId, rows: 1000 })).msg).toContain('请用搜索条件缩小范围')
})
