/*
 * Tests customers, levels, goods, charges and sales through the server's endpoints, as a shop
 * would use them. One server and one new team serve the whole file, so data from earlier tests
 * stays and each test adds its own customers and goods. `obj` is for calls that must succeed and
 * `msg` for calls whose message matters. A few tests write to the database directly, to set up
 * states that the endpoints wouldn't produce.
 */
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { customer } from '../../tables/vip'
import { openTestServer } from '../../testing/server'

const testServer = await openTestServer()
/**
 * lin creates the team and works in it. sun has an account but doesn't belong to the team.
 */
const [lin, sun] = await Promise.all([testServer.signIn('lin'), testServer.signIn('sun')])
const teamId = (await lin('/vip/team/create', { teamName: '新店' })).obj.teamId

/**
 * Throws with the path and the message on failure, so that a broken preparation step isn't
 * mistaken for a failed expectation.
 */
const obj = async (path: string, body: object = {}) => {
  const reply = await lin(path, { teamId, ...body })
  if (reply.state !== 'success') throw new Error(`${path}: ${reply.msg}`)
  return reply.obj
}
/**
 * Returns the message whether the call succeeded or not, so a test must compare it to notice a
 * failure.
 */
const msg = async (path: string, body: object = {}) => (await lin(path, { teamId, ...body })).msg
const addGoods = async (prodName: string, more = {}) => (await obj('/vip/prod/create', { prodName, ...more })).prodId
const addMember = async (cusName: string, more = {}) => (await obj('/vip/cus/create', { cusName, ...more })).cusId
/**
 * Charges an amount that is paid in full.
 */
const chargeCard = async (cusId: string, chargeAmt: string) =>
  (await obj('/vip/charge/create', { cusId, chargeType: 'amt', chargeAmt, recAmt: chargeAmt })).chargeId
/**
 * Sends a wrong `chargeAmt` on purpose: the server must work out the amount from the lines.
 */
const chargeTimes = async (cusId: string, ...lines: [prodId: string, qty: unknown, price?: string][]) =>
  (
    await obj('/vip/charge/create', {
      cusId,
      chargeType: 'times',
      chargeAmt: '0.01',
      itemList: lines.map(([prodId, qty, price]) => ({ prodId, qty, price })),
    })
  ).chargeId

test('customers can’t share a number or a phone, and “散客” stands for all non-members', async () => {
  const { levelId } = await obj('/vip/cuslevel/create', { sortId: 1, levelName: '金卡', disRate: '0.9' })
  // A rate above 1, a percentage and an empty rate each get a message of their own.
  expect(await msg('/vip/cuslevel/create', { sortId: 2, levelName: '错', disRate: '1.5' })).toBe('折扣率不能大于1')
  expect(await msg('/vip/cuslevel/create', { sortId: 2, levelName: '错', disRate: '88%' })).toBe(
    '折扣率不正确，请按“0.88”这样输入',
  )
  expect(await msg('/vip/cuslevel/create', { sortId: 2, levelName: '空', disRate: '' })).toBe('请输入折扣率')

  // Asking for a number doesn't use it up. Only after 王芳 is saved with it does the next request
  // return one more.
  const cusNo = await obj('/vip/cus/getNewNo')
  const cusId = await addMember('王芳', { cusNo, mobile: '13800000011', levelId, salesId: lin.userId, birthday: '' })
  expect(await obj('/vip/cus/getNewNo')).toBe(String(Number(cusNo) + 1))
  expect(await msg('/vip/cus/create', { cusName: '李雷', cusNo })).toContain('王芳')
  expect(await msg('/vip/cus/create', { cusName: '李雷', mobile: '13800000011' })).toContain('王芳')

  const { list, total } = await obj('/vip/cus/getlist')
  expect([list, total]).toMatchObject([
    [
      { cusName: '散客', ifSanke: 'Y', balAmt: '0.00' },
      { cusName: '王芳', levelName: '金卡', salesName: '林小满', birthday: '', balAmt: '0.00', balTimes: '0' },
    ],
    2,
  ])
  // The first customer in the list is “散客”, which this test never created. It can be neither
  // deleted nor charged.
  expect(await msg('/vip/cus/delete', { cusId: list[0].cusId })).toContain('散客')
  const charge = { cusId: list[0].cusId, chargeType: 'amt', chargeAmt: '100' }
  expect(await msg('/vip/charge/create', charge)).toBe('“散客”代表所有非会员，不能充值')
  // 王芳 still has this level.
  expect(await msg('/vip/cuslevel/delete', { levelId })).toContain('不能删除')

  await chargeCard(cusId, '5')
  // The charge just made is what blocks the deletion.
  expect(await msg('/vip/cus/delete', { cusId })).toContain('不能删除')
  expect((await sun('/vip/cus/getList', { teamId })).state).toBe('noMember')

  // sun stands for a salesperson who has left the team.
  await testServer.db.update(customer).set({ salesId: sun.userId }).where(eq(customer.cusId, cusId))
  // `salesId` equals the stored one, so the check for membership is skipped although sun isn't a
  // member.
  const changed = { cusId, cusName: '王芳芳', salesId: sun.userId }
  expect(await msg('/vip/cus/update', changed), 'changing a customer whose salesperson has left').toBe('保存成功')
})

test('a phone number belongs to one customer, however it is written or was stored earlier', async () => {
  // The country code, blanks and hyphens are removed from the mobile number, while a landline with
  // an extension stays as typed.
  const cusId = await addMember('赵敏', { mobile: '+86 138-0000-0021', recMobile: '0571-88001122-801' })
  const { mobile, recMobile } = await obj('/vip/cus/getInfo', { cusId })
  expect([mobile, recMobile]).toEqual(['13800000021', '0571-88001122-801'])
  expect((await obj('/vip/cus/getlist', { keyword: '138 0000 0021' })).total).toBe(1)

  // Written straight to the table, because the endpoint would tidy it. The first digit is
  // full-width.
  await testServer.db.update(customer).set({ mobile: '１38 0000 0021' }).where(eq(customer.cusId, cusId))
  // The last spelling is wrapped in invisible marks for text direction, which can come along when
  // a number is copied. The message shows the tidied number for all three.
  for (const mobile of ['13800000021', '8613800000021', '\u202d138 0000 0021\u202c']) {
    expect(await msg('/vip/cus/create', { cusName: '周芷若', mobile })).toBe('手机号“13800000021”已用于“赵敏”')
  }
  // The same number in another spelling counts as unchanged, so the stored text survives the
  // update.
  await obj('/vip/cus/update', { cusId, cusName: '赵敏敏', mobile: '13800000021' })
  expect((await obj('/vip/cus/getInfo', { cusId })).mobile).toBe('１38 0000 0021')
})

test('cards hold what was charged, and the server computes the price of prepaid services', async () => {
  const cusId = await addMember('韩梅梅')
  const haircut = await addGoods('理发', { ifGoods: 'N', stdPrice: '30' })
  const chargeId = await chargeCard(cusId, '1,200.50')
  // Ten at 25.5 make 255.00. The second line has no price and adds two uses for nothing, so the
  // card holds 12.
  const timesId = await chargeTimes(cusId, [haircut, 10, '25.5'], [haircut, '2', ''])
  expect(await obj('/vip/cus/getInfo', { cusId })).toMatchObject({ balAmt: '1200.50', balTimes: '12' })
  expect(await obj('/vip/charge/getInfo', { chargeId: timesId })).toMatchObject({
    chargeAmt: '255.00',
    cusName: '韩梅梅',
    itemList: [{ prodName: '理发', qty: '10', price: '25.5', amt: '255.00' }, { amt: '0.00' }],
  })
  expect(await obj('/vip/cus/getNoUseTimes', { cusId })).toMatchObject({
    list: [{ prodName: '理发', chargeTimes: '12', noUseTimes: '12' }],
  })
  // 1200.50 and 255.00 make 1455.50. Filtering by the haircut leaves only the second charge.
  expect(await obj('/vip/charge/getListWithItem', { cusId })).toMatchObject({ chargeAmt: '1455.50' })
  expect(await obj('/vip/charge/getListWithItem', { prodId: haircut })).toMatchObject({ chargeAmt: '255.00' })
  expect(await msg('/vip/prod/delete', { prodId: haircut })).toBe('已有充值记录，不能删除')

  // Only the success message is ruled out here, as the wording differs by input.
  for (const chargeAmt of ['', '0', '-5', 'abc', '1e9']) {
    expect(await msg('/vip/charge/create', { cusId, chargeType: 'amt', chargeAmt }), chargeAmt).not.toBe('充值成功')
  }
  // The balance follows the 100 charged and not the 80 paid.
  await obj('/vip/charge/update', { chargeId, chargeAmt: '100', recAmt: '80' })
  await obj('/vip/charge/delete', { chargeId: timesId })
  expect(await obj('/vip/cus/getInfo', { cusId })).toMatchObject({ balAmt: '100.00', balTimes: '0' })
})

const card = (cusId: string) => obj('/vip/cus/getInfo', { cusId })
/**
 * Reads the stock anew on each call, so it can be compared before and after a step.
 */
const stockOf = async (prodNo: string) => (await obj('/vip/prod/getInfoByProdNo', { prodNo })).stockQty

test('the customer’s level decides the price; without a price for the level, its discount applies', async () => {
  const { levelId } = await obj('/vip/cuslevel/create', { sortId: 5, levelName: '银卡', disRate: '0.95' })
  const form = { prodName: '香皂', prodNo: 'soap', stdPrice: '10' }
  const { prodId } = await obj('/vip/prod/create', { ...form, [`${levelId}_price`]: '8.8' })
  const price = async () => (await obj('/vip/prod/getInfoByProdNo', { prodNo: 'soap' }))[`${levelId}_price`]
  // 10 × 0.95 = 9.50. The level's own price of 8.8 is stored but has no effect until prices by
  // level are switched on.
  expect(await price()).toBe('9.50')
  await obj('/vip/team/setEnableMultiLevelPrice')
  expect(await price()).toBe('8.80')
  expect((await obj('/vip/prod/getInfo', { prodId }))[`${levelId}_price`]).toBe('8.8')
  expect(await msg('/vip/prod/update', { prodId, ...form, [`${levelId}_price`]: '-1' })).toBe('银卡不能小于0')
  // A form without the price field keeps the stored price, while an empty field, as below, removes
  // it and brings the discount back.
  await obj('/vip/prod/update', { prodId, ...form })
  expect(await price()).toBe('8.80')
  await obj('/vip/prod/update', { prodId, ...form, [`${levelId}_price`]: '' })
  expect(await price()).toBe('9.50')

  // A saved sale keeps the prices that it was made at.
  const cusId = await addMember('银子', { levelId })
  const line = { prodId, qty: 1, stdPrice: '9.50' }
  // The soap was created without any stock, so this is an order (`ifSo` “Y”) and not an immediate
  // sale.
  const { saleId } = await obj('/vip/sale/create', { cusId, bizType: 'amt', ifSo: 'Y', itemList: [line] })
  await obj('/vip/prod/update', { prodId, ...form, stdPrice: '20' })
  // With the new standard price, the level would now pay 19.00, but the saved line still shows
  // 9.5.
  const { itemList } = await obj('/vip/sale/getInfo', { saleId })
  expect(itemList).toMatchObject([{ stdPrice: '9.5', [`${levelId}_price`]: '9.5', amt: '9.50' }])
})

test('a sale is paid by card, by cash and later; deleting it restores the card and the stock', async () => {
  const cusId = await addMember('张伟')
  const chargeId = await chargeCard(cusId, '100')
  const tea = await addGoods('茶叶', { prodNo: 'tea', initQty: 5, unit: '盒', stdPrice: '58' })
  // `totalAmt`, `price` and `amt` are wrong on purpose and must be ignored.
  const sell = (more: object) => ({
    cusId,
    bizType: 'amt',
    totalAmt: '0.01',
    itemList: [{ prodId: tea, qty: 3, stdPrice: '58', disRate: '0.9', price: '0.01', amt: '0.01' }],
    ...more,
  })
  // The server computes the price itself: 58 × 0.9 = 52.20 each, 156.60 for three.
  const { saleId } = await obj('/vip/sale/create', sell({ disAmt: '6.60', lessChargeAmt: '80', recAmt: '50' }))
  // 156.60 less the discount of 6.60 is 150.00. The card pays 80 and cash 50, which leaves 20.00
  // owed.
  expect(await obj('/vip/sale/getInfo', { saleId })).toMatchObject({
    ...{ totalAmt: '156.60', saleAmt: '150.00', arAmt: '20.00', ifRec: 'N', ifSd: 'Y', cusName: '张伟' },
    itemList: [{ price: '52.20', amt: '156.60', sdQty: 0 }],
  })
  expect([(await card(cusId)).balAmt, await stockOf('tea')]).toEqual(['20.00', '2'])

  // 80 of the 100 charged is spent, so taking the charge back leaves the card 80.00 short, and
  // lowering it to 79.99 leaves it 0.01 short.
  expect(await msg('/vip/charge/delete', { chargeId })).toBe('储值卡余额不足，还差80.00元')
  expect(await msg('/vip/charge/update', { chargeId, chargeAmt: '79.99' })).toBe('储值卡余额不足，还差0.01元')
  expect(
    await msg(
      '/vip/sale/create',
      sell({ lessChargeAmt: '20.01', itemList: [{ prodId: tea, qty: 1, stdPrice: '58' }] }),
    ),
  ).toBe('储值卡余额不足，还差0.01元')
  // Three are wanted, but the first sale left two.
  expect(await msg('/vip/sale/create', sell({}))).toBe('“茶叶”库存不足，现有2盒')
  expect(await msg('/vip/sale/update', { saleId, ...sell({ disAmt: '157' }) })).toBe('折扣金额不能大于销售金额')
  // After a discount of 100 only 56.60 is left to pay, so the card can't be asked for 80.
  expect(await msg('/vip/sale/update', { saleId, ...sell({ disAmt: '100', lessChargeAmt: '80' }) })).toBe(
    '储值卡最多扣56.60元',
  )

  expect(await msg('/vip/sale/addRecAmt', { saleId, recAmt: '20.01' })).toBe('不能大于还款金额')
  // Calls `lin` directly because `obj` would drop `asOf`, which is needed for the outdated update
  // below.
  const { obj: owed, asOf } = await lin('/vip/sale/getListWithItem', { teamId, ifRec: 'N', cusId })
  expect(owed).toMatchObject({ saleAmt: '150.00', list: [{ saleId, arAmt: '20.00' }] })
  await obj('/vip/sale/addRecAmt', { saleId, recAmt: '20.00' })
  expect((await obj('/vip/sale/getListWithItem', { ifRec: 'N', cusId })).list).toEqual([])
  // A settled sale has the number 0 in the list, not the text “0.00”.
  expect((await obj('/vip/sale/getListWithItem', { cusId })).list).toMatchObject([{ saleId, arAmt: 0 }])
  const begunBefore = { saleId, asOf, ...sell({}) }
  // `asOf` dates from before the payment of 20.00, so this update would overwrite a state its
  // sender hasn't seen.
  expect(await msg('/vip/sale/update', begunBefore)).toContain('刚刚被修改过')

  // The card can pay 100 because the 80 this sale took before is given back first. Without the
  // discount, 156.60 − 100 − 70 = −13.40, so the customer has paid too much.
  await obj('/vip/sale/update', { saleId, ...sell({ lessChargeAmt: '100', recAmt: '70' }) })
  expect(await obj('/vip/sale/getInfo', { saleId })).toMatchObject({ arAmt: '-13.40', ifRec: 'Y' })
  // A negative payment returns the excess: 70 − 13.40 = 56.60.
  await obj('/vip/sale/addRecAmt', { saleId, recAmt: '-13.40' })
  expect(await obj('/vip/sale/getInfo', { saleId })).toMatchObject({ arAmt: '0.00', recAmt: '56.60' })
  await obj('/vip/sale/delete', { saleId })
  expect([(await card(cusId)).balAmt, await stockOf('tea')]).toEqual(['100.00', '5'])
  // Succeeds now because the deleted sale has given the card its full 100 back.
  await obj('/vip/charge/delete', { chargeId })
})

test('prepaid services can be used as often as they were paid for, and no more', async () => {
  const cusId = await addMember('刘洋')
  const wash = await addGoods('洗车', { ifGoods: 'N', stdPrice: '40' })
  const chargeId = await chargeTimes(cusId, [wash, 5, '30'])
  const use = (qty: number) => ({ cusId, bizType: 'times', itemList: [{ prodId: wash, qty }] })
  const { saleId } = await obj('/vip/sale/create', use(2))
  // Two of five uses are taken, which leaves three. The sale costs nothing, so it counts as paid.
  expect(await obj('/vip/sale/getInfo', { saleId })).toMatchObject({
    ...{ bizType: 'times', saleAmt: '0.00', ifRec: 'Y', ifSd: 'Y' },
    itemList: [{ qty: '2', noUseTimes: '3' }],
  })
  // Four are wanted and three are left. Services are counted in whole uses, so 2.5 is refused for
  // its form.
  expect(await msg('/vip/sale/create', use(4))).toBe('“洗车”的剩余次数不足，还差1次')
  expect(await msg('/vip/sale/create', use(2.5))).toBe('第1行服务的次数必须是整数')
  const half = { cusId, chargeType: 'times', itemList: [{ prodId: wash, qty: 0.5 }] }
  expect(await msg('/vip/charge/create', half)).toBe('第1行服务的次数必须是整数')
  // Without the charge, the two uses already taken wouldn't be covered.
  expect(await msg('/vip/charge/delete', { chargeId })).toBe('“洗车”的剩余次数不足，还差2次')
  // All five are allowed, since the two that this sale held are counted as free again.
  await obj('/vip/sale/update', { saleId, ...use(5) })
  // Services with no uses left disappear from the list.
  expect((await obj('/vip/cus/getNoUseTimes', { cusId })).list).toEqual([])
  await obj('/vip/sale/delete', { saleId })
  expect((await card(cusId)).balTimes).toBe('5')
})

test('a sale without a customer belongs to “散客”, and invalid sales are refused', async () => {
  const pen = await addGoods('笔', { initQty: 100 })
  const sell = (more: object) => ({ bizType: 'amt', itemList: [{ prodId: pen, qty: 1, stdPrice: 2 }], ...more })
  const { saleId } = await obj('/vip/sale/create', sell({ recAmt: 2 }))
  expect((await obj('/vip/sale/getInfo', { saleId })).cusName).toBe('散客')
  const line = { prodId: pen, qty: 1, stdPrice: 2 }
  // Each entry pairs the lines of a sale with the exact message expected. They cover quantities,
  // rates, prices, an amount that is too large, repeated goods and unknown goods.
  for (const [itemList, why] of [
    [[], '请选择商品'],
    [[{ ...line, qty: 0 }], '第1行商品的数量必须大于0'],
    [[{ ...line, qty: -1 }], '第1行商品的数量必须大于0'],
    [[{ ...line, disRate: 1.2 }], '折扣率不能大于1'],
    [[{ ...line, qty: '1e12' }], '数量不正确，请按“1234.5”这样输入'],
    [[{ ...line, qty: '1.005' }], '数量最多2位小数'],
    [[{ ...line, disRate: '88%' }], '折扣不正确，请按“0.88”这样输入'],
    [[{ ...line, qty: 999999999, stdPrice: 999999999 }], '金额太大，请检查数量和单价'],
    [[{ prodId: pen, qty: 1 }], '请输入第1行商品的标价'],
    [[line, line], '第2行商品重复，请合并成一行'],
    [[{ ...line, prodId: '1' }], '所选商品不存在或已被删除，请重新选择'],
  ] as const) {
    expect(await msg('/vip/sale/create', sell({ itemList }))).toBe(why)
  }
  expect(await msg('/vip/sale/create', sell({ cusId: '1' }))).toContain('会员不存在')

  // Disabled goods can't be sold any more, but stay in sales made before.
  await obj('/vip/prod/updateIfValue', { prodIds: pen, ifValue: 'N' })
  expect(await msg('/vip/sale/create', sell({}))).toBe('“笔”已禁用，请先从单据中删除')
  // The quantity can even rise from 1 to 3, because the goods were already in this sale when they
  // were disabled.
  expect(await msg('/vip/sale/update', { saleId, itemList: [{ ...line, qty: 3 }] })).toBe('保存成功')
})
