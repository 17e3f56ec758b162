import { beforeAll, expect, test } from 'vitest'
import { openSampleTeam, teamIdOfProduct } from '../testing/server'

const { lin, sun, zhou } = await openSampleTeam('form')
const teams: Record<string, string> = {}
beforeAll(async () => {
  for (const product of ['form', 'vip', 'workrept', 'crm']) teams[product] = await teamIdOfProduct(lin, product)
})

const design = {
  ...{ formName: '订餐', ownerUserId: '', ifAllowAllMemberCreate: 'Y', recStatus: '新到,完成' },
  fieldList: [{ fieldId: 'dish', fieldName: '菜', fieldType: '单行框' }],
}
const makeForm = (more: object) =>
  lin('/form/form/create', { teamId: teams.form, ...design, ownerUserId: lin.userId, ...more })

test('a newly designed form is created once, however often it is sent', async () => {
  const sent = { wxFormId: 'designed' }
  const first = await makeForm(sent)
  expect(first.state).toBe('success')
  expect(await makeForm(sent)).toEqual(first)
})

test('a record’s status can change several times, though each call has the same formId', async () => {
  const { formId } = (await makeForm({})).obj
  const { recId } = (await lin('/form/rec/create', { formId, creatorUserName: '林小满', valueList: [] })).obj
  const turn = (recStatus: string) => lin('/form/rec/update', { recId, formId, recStatus })
  for (const status of ['完成', '新到', '完成']) expect((await turn(status)).state).toBe('success')
  expect((await lin('/form/rec/getInfo', { recId })).obj.recStatus).toBe('完成')
})

test('a payment sent from a reopened dialog isn’t made twice without a question', async () => {
  const { prodId } = (await lin('/vip/prod/create', { teamId: teams.vip, prodName: '面粉', unit: '袋', initQty: 9 }))
    .obj
  const itemList = [{ prodId, qty: 1, stdPrice: 300 }]
  const { saleId } = (await lin('/vip/sale/create', { teamId: teams.vip, bizType: 'amt', itemList })).obj
  const repay = (formId: string) => lin('/vip/sale/addRecAmt', { saleId, recAmt: '100', formId })
  const first = await repay('a/1')
  expect(await repay('a/1')).toEqual(first)
  expect(await repay('a/2')).toMatchObject({ earlier: { meaning: 'creation', reply: { msg: first.msg } } })
  expect((await repay('b/2')).state).toBe('success')
  expect((await lin('/vip/sale/getInfo', { saleId })).obj.recAmt).toBe('200.00')
})

test('a template that is sent again with changes is recognized as a correction', async () => {
  const save = (fieldName: string) =>
    lin('/workrept/dataTemplate/save', { teamId: teams.workrept, formId: 'items', fieldList: [{ fieldName }] })
  await save('营业额')
  expect(await save('收入')).toMatchObject({ earlier: { meaning: 'change' } })
})

test('a repeated call gets its first reply even if it has ended the caller’s right, and nobody else gets it', async () => {
  const customer = { teamId: teams.crm, cusName: '送回的', cusNo: 'T1' }
  const { cusId } = (await sun('/crm/cus/create', customer)).obj
  const given = { cusIds: cusId, finishReason: '没有回音', formId: 'given/0' }
  const first = await sun('/crm/cus/sendBack', given)
  expect(first.msg).toBe('已丢入公海')
  expect(await sun('/crm/cus/sendBack', given)).toEqual(first)
  const others = [sun('/crm/cus/sendBack', { ...given, finishReason: '搬走了' }), zhou('/crm/cus/sendBack', given)]
  for (const { state, obj, earlier } of await Promise.all(others)) {
    expect([state, obj, earlier]).toEqual(['noPermit', null, undefined])
  }
})
