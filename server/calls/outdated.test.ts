/*
 * Checks when a write is refused because somebody else has changed the data since the caller
 * loaded it. Replies to `getInfo` carry `asOf`, a state of the database, which the tests send back
 * with a later write, so that the database can compare it with the rows' last changes. Many of the
 * tests share one cash record, which keeps whatever amount the previous save gave it. They
 * therefore load a fresh `asOf` first instead of counting on a starting value.
 */
import { eq } from 'drizzle-orm'
import { beforeAll, expect, inject, test } from 'vitest'
import { cashRecord } from '../tables/cash'
import { openSampleTeam, teamIdOfProduct } from '../testing/server'
import { setSeenState, rethrowAsOutdated } from './outdated'
import { inTransaction } from '../database/inTransaction'

const { testServer, lin, zhao, teamId } = await openSampleTeam('cash')
const refused = { state: 'error', isOutdated: true }

let recId: string
const content = { inOut: 'out', amount: '100', recDate: '2026-01-31' }
beforeAll(async () => {
  recId = (await lin('/cash/rec/create', { teamId, ...content })).obj.recId
})

/**
 * The state isn't tied to this record: the last test sends it with calls about customers, notices
 * and forms.
 */
const look = async () => (await lin('/cash/rec/getInfo', { recId })).asOf
/**
 * Without an `asOf` in `more`, the save isn't checked, so it can play the part of somebody else's
 * change.
 */
const save = (amount: string, more: object = {}) => lin('/cash/rec/update', { recId, ...content, amount, ...more })
const readAmount = async () => (await lin('/cash/rec/getInfo', { recId })).obj.amount

test('a change is refused if others have changed the record since the caller loaded it', async () => {
  // Both states precede the first save, like two pages opened side by side. Saving 200 makes
  // `other` outdated, so neither the 300 nor the deletion may get through.
  const [before, other] = [await look(), await look()]
  expect(await save('200', { asOf: before })).toMatchObject({ state: 'success' })
  expect(await save('300', { asOf: other })).toMatchObject(refused)
  expect(await lin('/cash/rec/delete', { recId, asOf: other })).toMatchObject(refused)
  expect(await readAmount()).toBe('200.00')
  expect(await save('300', { asOf: await look() })).toMatchObject({ state: 'success' })
})

test('a caller’s own earlier changes don’t make a record outdated', async () => {
  const before = await look()
  // The colon at the end opens an empty list of the caller's own transactions. The next save puts
  // the id `wrote` there, so `before` is still accepted although the row is newer than it.
  const { wrote } = await save('1', { asOf: `${before}:` })
  expect(await save('2', { asOf: `${before}:${wrote}` })).toMatchObject({ state: 'success' })
})

test('of three changes that arrive at the same moment, one is saved', async () => {
  const asOf = await look()
  // Which of the three wins is left open, so the states are sorted before they are compared.
  const states = (await Promise.all(['3', '4', '5'].map((amount) => save(amount, { asOf })))).map(({ state }) => state)
  expect(states.sort()).toEqual(['error', 'error', 'success'])
})

test.skipIf(!inject('samples').postgres)('a transaction that began first but writes last is refused, too', async () => {
  const asOf = await look()
  // `setSeenState` gives this transaction its id before `save('9')` commits under a later one.
  // Comparing the order of ids alone would take the update to 10 for the newer change and lose the
  // 9.
  const late = inTransaction(testServer.db, async (db) => {
    await setSeenState(db, asOf)
    await save('9')
    await db.update(cashRecord).set({ amount: '10' }).where(eq(cashRecord.recId, recId))
  })
  // The update goes straight to the database instead of through an endpoint, so its error has to
  // be turned into a refusal here. The rollback then leaves 9.00.
  await expect(late.catch(rethrowAsOutdated)).rejects.toMatchObject({ about: { isOutdated: true } })
  expect(await readAmount()).toBe('9.00')
})

test('a form that is sent again gets its first reply, though it has changed the record', async () => {
  const form = { formId: '1-2-3-4/0', asOf: await look() }
  // The first save makes the form's own `asOf` outdated. If the repeated form were carried out
  // again, it would be refused instead of getting an equal reply.
  const first = await save('6', form)
  expect(await save('6', form)).toEqual(first)
})

test('a form that was changed after a lost reply can be saved over its first try', async () => {
  const form = { formId: '5-6-7-8/0', asOf: await look() }
  await save('6', form)
  // The form id is known, but the amount differs, so the reply tells of the earlier try. Adding
  // `wrote` to the old state marks the saved 6 as the caller's own change, and the 7 may replace
  // it.
  const { earlier, wrote } = await save('7', form)
  expect(earlier.meaning).toBe('change')
  expect(await save('7', { asOf: `${form.asOf}:${wrote}` })).toMatchObject({ state: 'success' })
})

test('a refusal that others’ changes have caused makes the page reload the record', async () => {
  const teamId = await teamIdOfProduct(lin, 'vip')
  const { prodId } = (await lin('/vip/prod/create', { teamId, prodName: '面粉', unit: '袋', initQty: 9 })).obj
  const sale = { teamId, bizType: 'amt', itemList: [{ prodId, qty: 1, stdPrice: 100 }] }
  const { saleId } = (await lin('/vip/sale/create', sale)).obj
  const { asOf } = await lin('/vip/sale/getInfo', { saleId })
  await lin('/vip/sale/addRecAmt', { saleId, recAmt: '60' })
  // After 60 of the price of 100 has been paid, another 100 is too much, whichever state is sent.
  const repay = (asOf?: string) => lin('/vip/sale/addRecAmt', { saleId, recAmt: '100', asOf })
  expect(await repay(asOf)).toMatchObject(refused)
  const { isOutdated, msg } = await repay((await lin('/vip/sale/getInfo', { saleId })).asOf)
  // Both refusals have the same message, because `refuseOrReportOutdated` passes on the original
  // one. Only the outdated state adds `isOutdated`, since reloading wouldn't help a caller who has
  // already seen the payment.
  expect([isOutdated, (await repay(asOf)).msg]).toEqual([undefined, msg])
})

test('the same form id sent to two paths does the work of both', async () => {
  const form = { formId: '1-2-3-4/0', teamId }
  const create = (path: string, more: object) => lin(path, { ...form, ...more })
  const [record, account] = [
    await create('/cash/rec/create', content),
    await create('/cash/ac/create', { acName: '备用金' }),
  ]
  // Two different objects show that the second call wasn't answered with the remembered reply to
  // the first.
  expect([record.state, account.state]).toEqual(['success', 'success'])
  expect(record.obj).not.toEqual(account.obj)
})

// `validState` turns both values into an empty string, which switches the check off.
test.each([
  ['missing', undefined],
  ['malformed', '1:2; drop'],
])('a change is saved without the check if its `asOf` is %s', async (_, asOf) => {
  await look()
  expect(await save('7', { asOf })).toMatchObject({ state: 'success' })
})

// The first state has the valid form, so it reaches the database and is refused there. The second
// adds 900,000 characters, far beyond `longestState`, and is replaced by `0:0:`, for which every
// row counts as changed.
test.each([
  ['from another database', () => '900000000:900000000:'],
  ['that is too long', async () => `${await look()}:${'1,'.repeat(450_000)}`],
])('a change is refused if it has an `asOf` %s', async (_, state) => {
  expect(await save('8', { asOf: await state() })).toMatchObject(refused)
})

test('a change isn’t refused because colleagues have read the record or added something to it', async () => {
  const create = async (path: string, body: object) => (await lin(`/${path}/create`, body)).obj
  const look = async () => (await lin('/cash/rec/getInfo', { recId })).asOf
  const [crm, notices, forms] = [
    await teamIdOfProduct(lin, 'crm'),
    await teamIdOfProduct(lin, 'notice'),
    await teamIdOfProduct(lin, 'form'),
  ]

  const { statusId } = await create('crm/cusstatus', { teamId: crm, status: '初谈', sysStatus: '阶段一' })
  const customer = { cusNo: 'K1', cusName: '茶馆', cusStatus: '初谈' }
  const { cusId } = await create('crm/cus', { teamId: crm, ...customer })
  const { noticeId } = await create('notice/notice', { teamId: notices, subject: '停水' })
  const design = {
    ...{ formName: '订餐', ownerUserId: lin.userId, ifAllowAllMemberCreate: 'Y' },
    fieldList: [{ fieldId: 'dish', fieldName: '菜', fieldType: '单行框' }],
  }
  const { formId } = await create('form/form', { teamId: forms, ...design })

  // Taken before zhao's follow-up, visit and form entry, so all three are newer than the state
  // that lin sends below.
  const before = await look()
  await zhao('/crm/act/create', { cusId, actDate: '2026-01-31', detail: '通了电话' })
  await zhao('/notice/notice/getInfo', { noticeId })
  await zhao('/form/rec/create', { formId, creatorUserName: '赵立春', valueList: [] })
  // Putting the customer back into the public pool is refused, unlike the changes below: the salesperson must first see
  // the new follow-up.
  await lin('/crm/team/updateIfEnablePublicCus', { teamId: crm, ifEnablePublicCus: 'Y' })
  expect(await lin('/crm/cus/sendBack', { cusIds: cusId, asOf: before })).toMatchObject(refused)
  const afterwards = {
    '/crm/cus/updateLevel': { teamId: crm, cusIds: cusId, level: '' },
    '/notice/notice/delete': { noticeId },
  }
  // The path is passed to `expect` as its message, to show which of the calls failed.
  for (const [path, body] of Object.entries({ ...afterwards, '/form/form/update': { formId, ...design } })) {
    expect(await lin(path, { ...body, asOf: before }), path).toMatchObject({ state: 'success' })
  }

  // A renamed status changes in all records, even in those that others have just edited.
  const known = await look()
  await zhao('/crm/cus/update', { cusId, mobile: '13800000000' })
  const renamed = { statusId, status: '初次接触', asOf: known }
  // Renaming the status also writes to the customer, which zhao has changed since `known`. The
  // last check shows that only the copied name was replaced: zhao's mobile number and follow-up
  // are still there.
  expect(await lin('/crm/cusstatus/update', renamed)).toMatchObject({ state: 'success' })
  expect((await lin('/crm/cus/getInfo', { cusId })).obj).toMatchObject({
    ...{ cusStatus: '初次接触', mobile: '13800000000', lastActDetail: '通了电话' },
  })
})
