/*
 * Checks the lists of names that each team keeps for itself by calling their endpoints on a test
 * server, as two people with different rights. Where records hold a name instead of an id, the
 * tests read those records straight from the database to see whether a change to the list has
 * reached them. The tests share one server, so entries that one of them adds are still there for
 * the next.
 */
import { eq, sql } from 'drizzle-orm'
import { pgTable, text } from 'drizzle-orm/pg-core'
import { expect, test } from 'vitest'
import { id } from '../database/columns'
import { dictionaryEntry } from '../tables/dictionary'
import { goods } from '../tables/goods'
import { openTestServer, teamIdOfProduct } from '../testing/server'
import { removeFromArrayColumns, renameInRecords } from './copiedNames'

const testServer = await openTestServer()
const owner = await testServer.signIn('lin')
const member = await testServer.signIn('sun')

/**
 * Some lists arrive as `{ list, total }` and others as a bare array, so both shapes are accepted.
 */
const namesIn = async (path: string, body: object) => {
  const { obj } = await owner(path, body)
  return (obj.list ?? obj).map(({ unit, status }: Record<string, string>) => unit ?? status)
}

test('renaming a unit changes the goods of its team only; goods keep the name of a deleted unit', async () => {
  const { db } = testServer
  const [stock, vip] = [await teamIdOfProduct(owner, 'stock'), await teamIdOfProduct(owner, 'vip')]
  // These goods get their units before the list has a matching entry. They hold the name and no
  // id, so the entry created below applies to them merely because the text is the same.
  await db.insert(goods).values([
    { teamId: stock, prodName: '桂花酱', unit: '坛' },
    { teamId: stock, prodName: '糯米', unit: '块' },
    { teamId: vip, prodName: '米酒', unit: '坛' },
  ])
  const unitOf = async (prodName: string) =>
    (await db.select({ unit: goods.unit }).from(goods).where(eq(goods.prodName, prodName)))[0]!.unit

  const { unitId } = (await owner('/stock/unit/create', { teamId: stock, unit: '坛' })).obj
  expect((await owner('/stock/unit/create', { teamId: stock, unit: ' 坛 ' })).msg).toBe('已有名称相同的单位')
  // The entry belongs to the stock team, so its id is of no use at another product's endpoint.
  expect((await owner('/vip/unit/update', { unitId, unit: '大坛' })).state).toBe('noTeam')
  expect((await member('/stock/unit/update', { unitId, unit: '大坛' })).state).toBe('noPermit')

  expect((await owner('/stock/unit/update', { unitId, unit: '大坛' })).state).toBe('success')
  expect([await unitOf('桂花酱'), await unitOf('糯米'), await unitOf('米酒')]).toEqual(['大坛', '块', '坛'])
  await owner('/stock/unit/delete', { unitId })
  expect(await unitOf('桂花酱')).toBe('大坛')
  expect(await namesIn('/stock/unit/getList', { teamId: stock })).not.toContain('大坛')
})

test('if several people add the same name at once, it is added once', async () => {
  const teamId = await teamIdOfProduct(owner, 'stock')
  // In the first round, connections to the database are still being opened, so the calls arrive one by one. Only the
  // later rounds test simultaneous calls.
  for (const unit of ['箩', '筐', '篓']) {
    // The lock that `refuseSecond` takes lasts until its transaction ends. The calls therefore
    // check the name one after another, and the seven that come later find it taken.
    const adding = Array.from({ length: 8 }, () => owner('/stock/unit/create', { teamId, unit }))
    const made = (await Promise.all(adding)).filter(({ state }) => state === 'success')
    expect(made).toHaveLength(1)
  }
})

test('in records with several names, one of them can be renamed or removed', async () => {
  const { db } = testServer
  const tagged = pgTable('tagged', { teamId: id().notNull(), tags: text().array().notNull() })
  await db.execute(sql`create table tagged (team_id bigint, tags text[])`)
  await db.insert(tagged).values([
    { teamId: '1', tags: ['老客户', '老', '新'] },
    { teamId: '2', tags: ['老'] },
  ])
  const tags = async () => (await db.select().from(tagged).orderBy(tagged.teamId)).map((row) => row.tags)
  // `老客户` contains `老` but is a different name, so only a whole element of the array may change.
  // The second row has the very same name, but under another team.
  await renameInRecords(db, [tagged.tags], { teamId: '1', name: '老' }, '旧')
  expect(await tags()).toEqual([['老客户', '旧', '新'], ['老']])
  await removeFromArrayColumns(db, [tagged.tags], { teamId: '1', name: '旧' })
  expect(await tags()).toEqual([['老客户', '新'], ['老']])
})

test('statuses are sorted by their stages, and can be read by page or by a part of their name', async () => {
  const teamId = await teamIdOfProduct(owner, 'crm')
  const path = '/crm/cusstatus/getList'
  const { statusId } = (await member('/crm/cusstatus/create', { teamId, status: '电话沟通' })).obj
  expect((await namesIn(path, { teamId })).slice(0, 3)).toEqual(['初步接触', '电话沟通', '需求确认'])

  await owner('/crm/cusstatus/update', { teamId, statusId, status: '电话沟通', sysStatus: '结束-无效' })
  // This update leaves out `sysStatus`. Details in a request are merged over the stored ones, so
  // the stage from the update before is kept.
  await owner('/crm/cusstatus/update', { teamId, statusId, status: '打不通' })
  expect((await owner(path, { teamId, status: '不通' })).obj).toEqual({
    list: [{ teamId, statusId, status: '打不通', sysStatus: '结束-无效' }],
    total: 1,
  })
  // With nine statuses in pages of four, page 3 skips eight and holds the last one. Page 4 starts
  // beyond the end: its list is empty, but the total still counts all nine.
  expect(await namesIn(path, { teamId, page: 3, rows: 4 })).toEqual(['打不通'])
  expect((await owner(path, { teamId, page: 4, rows: 4 })).obj).toEqual({ list: [], total: 9 })
  expect((await owner('/crm/custag/create', { teamId, tag: '甲,乙' })).msg).toContain('逗号')
  expect((await member('/crm/cusstatus/delete', { teamId, statusId })).state).toBe('noPermit')
})

test('a call without a number of rows returns the whole list, however long; a call with an id only that entry', async () => {
  const teamId = await teamIdOfProduct(owner, 'cash')
  const rows = Array.from({ length: 1001 }, (_, index) => ({ teamId, list: 'cash/ac', name: `账户${index}` }))
  const added = await testServer.db.insert(dictionaryEntry).values(rows).returning()
  const { entryId: acId, name: acName } = added.at(-1)!
  const { obj: all } = await owner('/cash/ac/getList', { teamId })
  expect(all.length).toBeGreaterThan(1001)
  // Without an `order` of its own, a list is sorted by id, so the entry inserted last comes last.
  expect(all.at(-1)).toMatchObject({ acId, acName })
  expect((await owner('/cash/ac/getList', { teamId, acId })).obj).toEqual([{ teamId, acId, acName }])
})
