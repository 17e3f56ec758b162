/*
 * Sends forms to the sample server more than once, and checks whether `runOnce` repeats the first
 * reply, refuses with `earlier`, or does the work again. What decides is the user, the path, the
 * id before the slash, and a hash of the content. Since the path counts, several tests can use the
 * id "1-2-3-4" without meeting each other's stored replies.
 */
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
  const sent = { wxFormId: '1-2-3-4' }
  const first = await makeForm(sent)
  expect(first.state).toBe('success')
  expect(await makeForm(sent)).toEqual(first)
})

// The constant text doesn't match `ownFormId`, so no call is recognized as a repeat. One name
// comes twice to show that even equal content is saved again.
test('each form of a mini program is saved, though all have the same `formId`', async () => {
  const names = ['早餐券', '午餐券', '晚餐券', '晚餐券']
  for (const prodName of names) {
    await lin('/vip/prod/create', { teamId: teams.vip, prodName, formId: 'requestFormId:fail deprecated' })
  }
  const { list } = (await lin('/vip/prod/getList', { teamId: teams.vip, keyword: '餐券' })).obj
  expect(list.map(({ prodName }: { prodName: string }) => prodName).sort()).toEqual(names.sort())
})

// Here `formId` names the form that the record belongs to, not one sending of it. The third call
// equals the first: if it counted as a repeat, it would get the stored reply and the status would
// stay 新到.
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
  const first = await repay('1-2-3-4/1')
  expect(await repay('1-2-3-4/1')).toEqual(first)
  // The same form with a higher number: the id still finds the stored row, but the hash differs,
  // so the server asks instead of paying.
  expect(await repay('1-2-3-4/2')).toMatchObject({ earlier: { meaning: 'creation', reply: { msg: first.msg } } })
  expect((await repay('5-6-7-8/2')).state).toBe('success')
  // Of the four calls, only the first and the last have paid 100 each.
  expect((await lin('/vip/sale/getInfo', { saleId })).obj.recAmt).toBe('200.00')
})

test('a template that is sent again with changes is recognized as a correction', async () => {
  const save = (fieldName: string) =>
    lin('/workrept/dataTemplate/save', { teamId: teams.workrept, formId: '1-2-3-4', fieldList: [{ fieldName }] })
  await save('营业额')
  // The id is known but the content differs, so the second version isn't saved. The page learns
  // from `meaning` that sending it again would change the template, not add one.
  expect(await save('收入')).toMatchObject({ earlier: { meaning: 'change' } })
})

test('a repeated call gets its first reply even if it has ended the caller’s right, and nobody else gets it', async () => {
  const customer = { teamId: teams.crm, cusName: '送回的', cusNo: 'T1' }
  const { cusId } = (await sun('/crm/cus/create', customer)).obj
  const given = { cusIds: cusId, finishReason: '没有回音', formId: '1-2-3-4/0' }
  const first = await sun('/crm/cus/sendBack', given)
  expect(first.msg).toBe('已丢入公海')
  // Sun has just lost the right to this customer, so the guard refuses, and `findFirstReply`
  // supplies the stored reply.
  expect(await sun('/crm/cus/sendBack', given)).toEqual(first)
  // The first differs in content, the second in user, so neither matches the stored row. The
  // guard's refusal stands, without a hint that an earlier reply exists.
  const others = [sun('/crm/cus/sendBack', { ...given, finishReason: '搬走了' }), zhou('/crm/cus/sendBack', given)]
  for (const { state, obj, earlier } of await Promise.all(others)) {
    expect([state, obj, earlier]).toEqual(['noPermit', null, undefined])
  }
})
