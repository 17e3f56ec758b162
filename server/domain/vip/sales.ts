/*
 * Saves, changes, deletes, reads and prints a store's sales. Each write works out its lines first
 * and then nests callbacks: changeBalances outside, changeStock within it, and the SQL that
 * touches the rows innermost, so both helpers get the customer and goods concerned before a row
 * changes. New and edited forms pass through computeAmounts, which checks them by the same rules.
 * Reading goes from readSale through readSales to readSaleLines, and the records that result are
 * what saleToPrintedNote lays out. Two fields steer much of this: `bizType` separates sales for
 * money from those using prepaid services, and `ifSo` marks orders whose lines leave later, by
 * shipment.
 */
import { and, asc, desc, eq, notInArray, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import { compare } from '../../../rules/decimals'
import { formatMoney } from '../../../rules/numbers'
import { addUpSale, maxCardPayment, priceLine, allocate } from '../../../rules/vip'
import * as fields from '../../calls/fields'
import type { Membership, Team } from '../../calls/guards'
import { refuse, refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import type { PrintedNote } from '../../printing/printedNote'
import { randomSecretId } from '../../randomIds'
import { asInserted, orEmpty, plainNumber } from '../../database/sqlText'
import { goods } from '../../tables/goods'
import { customer, sale, saleLine } from '../../tables/vip'
import { teamMember } from '../../tables/teams'
import { changeBalances, requireWholeTimes, servicesLeft } from './cards'
import { withPicture } from '../goods/goods'
import { toLevelPriceFields } from '../goods/levelPrices'
import { withLines, type DocumentPaging } from '../documentLines'
import { nextDocumentNumber } from '../numbering'
import { changeStock, prodIdsOf, refuseDisabled, refuseHuge } from '../goods/stock'
import { goodsColumns, isSalespersonOf } from '../goods/documents'

type Sale = typeof sale.$inferSelect

/** Fields of the form for a sale, new or existing. Amounts that follow from others are computed, not sent. */
export const saleContent = {
  remark: fields.text('备注', 2000),
  /** Forms that don't ask for a recipient leave out these three fields. */
  recManName: v.optional(fields.text('收件人姓名', 50)),
  recMobile: v.optional(fields.phone('收件人电话')),
  recAddress: v.optional(fields.text('收件地址', 500)),
  freightAmt: fields.amountOrZero('运费'),
  disAmt: fields.amountOrZero('折扣金额'),
  lessChargeAmt: fields.amountOrZero('储值卡金额'),
  recAmt: fields.amountOrZero('收款金额'),
  itemList: v.pipe(
    v.array(
      v.object({
        prodId: fields.id,
        qty: fields.decimal('数量', 2),
        stdPrice: v.optional(fields.price('标价')),
        disRate: v.optional(fields.price('折扣', '0.88'), '1'),
        remark: fields.text('备注', 500),
      }),
      '请选择商品',
    ),
    v.minLength(1, '请选择商品'),
    v.maxLength(1000, '一张销售单最多1000行'),
  ),
}
/**
 * The form after validation: a missing `disRate` has become '1', while `stdPrice` may still be
 * undefined, which computeAmounts refuses for sales that need prices.
 */
type Content = v.InferOutput<v.ObjectSchema<typeof saleContent, undefined>>

/** Fields that never change once a sale is saved. */
type FixedFields = Pick<Sale, 'bizType' | 'ifSo' | 'saleDate'> & { cusId?: string }

/**
 * Creates a sale to one of the store's members or, without a `cusId`, to "散客", who stands for all walk-in customers.
 */
export async function createSale(db: Database, { team, member }: Membership, body: Content & FixedFields) {
  const { teamId } = team
  const { bizType, ifSo, saleDate } = body
  // The form has no `wxPayAmt`, so a new sale starts with '0'; updateSale passes the stored record
  // instead. Running this first means that a refused form reaches neither balances nor stock.
  const { head, lines } = computeAmounts(body, { bizType, wxPayAmt: '0' })
  return changeBalances(db, team, body.cusId ?? (await walkInOf(db, teamId)), ({ cusId, salesId }) => {
    const write = async () => {
      // A 'times' sale uses up services that are already paid for, so it skips this check and a
      // service disabled since then can still be redeemed.
      if (bizType === 'amt') await refuseDisabled(db, prodIdsOf(lines))
      const [created] = await db
        .insert(sale)
        .values({
          ...head,
          teamId,
          bizType,
          ifSo,
          cusId,
          salesId,
          saleDate,
          saleNo: await nextDocumentNumber(db, teamId, 'XS', saleDate),
          saleGuid: randomSecretId(),
          creatorId: member.userId,
        })
        .returning({ saleId: sale.saleId })
      const { saleId } = created!
      // Lines of an order stay without a day here; `ship` sets `leftOn` from the shipment's date.
      // In a plain sale dated 2024-03-05, goods get that day and services get null.
      const leaves = (prodId: string) => (ifSo === 'N' ? dayIfGoods(prodId, saleDate) : null)
      await db
        .insert(saleLine)
        .values(lines.map((line) => ({ ...line, saleId, teamId, ifSo, leftOn: leaves(line.prodId) })))
      return created!
    }
    return changeStock(db, team, prodIdsOf(lines), write, saleDate)
  })
}

/**
 * Relies on the team having a customer with `ifSanke` 'Y'; without one, the last line throws.
 */
async function walkInOf(db: Database, teamId: string) {
  const isWalkIn = and(eq(customer.teamId, teamId), eq(customer.ifSanke, 'Y'))
  const [walkIn] = await db.select({ cusId: customer.cusId }).from(customer).where(isWalkIn)
  return walkIn!.cusId
}

/**
 * Customer, date and type come from the stored record, so an edit can't change them. Old and new
 * lines are matched by product, which works because computeAmounts lets each product appear only
 * once.
 */
export async function updateSale(db: Database, team: Team, record: Sale, body: Content) {
  const { saleId, teamId, ifSo, saleDate } = record
  const { head, lines } = computeAmounts(body, record)
  // Has to be read before writing: the old lines decide what is already shipped, which goods are
  // new, and which dropped goods need their stock changed.
  const before = await readSaleLines(db, eq(saleLine.saleId, saleId))
  for (const { prodId, prodName, qty, sdId } of before) {
    const kept = lines.find((line) => line.prodId === prodId)
    // compare gives 0 only for equal quantities. A shipped line of 5 may get another price or
    // remark, but 4, 6 or leaving it out is refused.
    if (sdId && (!kept || compare(kept.qty, qty))) refuse(`“${prodName}”已发货，不能删除或修改数量`)
  }
  const rows = lines.map((line) => {
    const { sdId, leftOn } = before.find(({ prodId }) => prodId === line.prodId) ?? { sdId: null, leftOn: null }
    // The upsert below overwrites `leftOn`, so an order's line must bring its old day along, or a
    // shipped line would lose it. A product new to the order gets null and waits for shipment.
    const leaves = ifSo === 'N' ? dayIfGoods(line.prodId, saleDate) : leftOn
    return { ...line, saleId, teamId, ifSo, sdId, leftOn: leaves }
  })
  const write = async () => {
    // Checks only what this edit adds: if the sale had A and B and the form sends B and C, only C
    // is checked. Sales with goods disabled since then stay editable.
    const added = prodIdsOf(lines).filter((prodId) => !prodIdsOf(before).includes(prodId))
    if (record.bizType === 'amt') await refuseDisabled(db, added)
    // Drizzle leaves out undefined values, so recipient fields that the form didn't send keep what
    // is stored. For a 'times' sale, `head` has only the texts.
    await db.update(sale).set(head).where(eq(sale.saleId, saleId))
    await db.delete(saleLine).where(and(eq(saleLine.saleId, saleId), notInArray(saleLine.prodId, prodIdsOf(lines))))
    // Deleting all lines first would value the stock of all days since the sale anew, even if no quantity has changed.
    const { position, qty, stdPrice, disRate, price, amt, saleAmt, remark, leftOn } = saleLine
    // Updates the row of a product already in the sale and inserts the others. PostgreSQL refuses
    // to update one row twice in such a statement, so `rows` must not repeat a product. `sdId` is
    // not in the set list: existing rows keep theirs.
    await db
      .insert(saleLine)
      .values(rows)
      .onConflictDoUpdate({
        target: [saleLine.saleId, saleLine.prodId],
        set: asInserted(position, qty, stdPrice, disRate, price, amt, saleAmt, remark, leftOn),
      })
  }
  // Covers dropped goods too: with A and B before and B and C now, the stock of A, B and C is
  // affected.
  const prodIds = prodIdsOf([...before, ...lines])
  await changeBalances(db, team, record.cusId, () => changeStock(db, team, prodIds, write, saleDate))
}

export async function removeSale(db: Database, team: Team, { saleId, cusId }: Sale) {
  const lines = await readSaleLines(db, eq(saleLine.saleId, saleId))
  // A single shipped line is enough to block deletion, just as updateSale refuses to drop such a
  // line.
  if (lines.some(({ sdId }) => sdId)) refuse('该销售单已有发货单，请先删除发货单')
  await changeBalances(db, team, cusId, () =>
    changeStock(db, team, prodIdsOf(lines), async () => {
      // Lines go first, so that none ever points to a sale that is gone.
      for (const table of [saleLine, sale]) await db.delete(table).where(eq(table.saleId, saleId))
    }),
  )
}

/** The day on which goods leave the stock, or null for services, which have no stock. */
export const dayIfGoods = (prodId: string | PgColumn, day: string) =>
  sql`(select ${day}::date from goods where goods.prod_id = ${prodId} and goods.if_goods = 'Y')`

/**
 * Computes all amounts of a sale from those that were typed. Refuses impossible ones, such as a discount above the
 * total.
 */
function computeAmounts(body: Content, { bizType, wxPayAmt }: Pick<Sale, 'bizType' | 'wxPayAmt'>) {
  const { itemList, freightAmt, disAmt, lessChargeAmt, recAmt, ...about } = body
  const { remark, recManName, recMobile, recAddress } = about
  // Picked by name because, for a new sale, `about` also holds `cusId`, `bizType` and the other
  // fixed fields at run time, which don't belong in `head`.
  const texts = { remark, recManName, recMobile, recAddress }
  for (const [index, { prodId, qty, disRate }] of itemList.entries()) {
    const line = `第${index + 1}行商品`
    if (!qty || compare(qty, '0') <= 0) refuse(`${line}的数量必须大于0`)
    // A rate of exactly 1 passes. An empty rate counts as 0 here and is also stored as '0' below.
    if (compare(disRate || '0', '1') > 0) refuse('折扣率不能大于1')
    // findIndex returns the first line with this product. For A, B, A the third line finds index
    // 0, which is below 2, and is refused.
    if (itemList.findIndex((other) => other.prodId === prodId) < index) refuse(`${line}重复，请合并成一行`)
  }
  // Prepaid services have no prices: this returns before any amount is computed, and amounts that
  // the form sent are dropped.
  if (bizType === 'times') {
    requireWholeTimes(itemList)
    const lines = itemList.map(({ prodId, qty, remark }, position) => ({ prodId, qty, remark, position }))
    return { head: texts, lines }
  }

  const priced = itemList.map(({ stdPrice, disRate, ...line }, position) => {
    // The schema can't require a price, since 'times' sales go without one. Only a missing price
    // is refused; an empty one becomes '0'.
    if (stdPrice === undefined) refuse(`请输入第${position + 1}行商品的标价`)
    const prices = { stdPrice: stdPrice || '0', disRate: disRate || '0' }
    return { ...line, ...prices, ...priceLine({ ...prices, qty: line.qty }), position }
  })
  const paid = { freightAmt, disAmt, wxPayAmt, lessChargeAmt, recAmt }
  const lineAmounts = priced.map(({ amt }) => amt)
  // `saleAmt` serves the checks and the split among the lines; `head` gets only `totalAmt` and the
  // amounts in `paid`.
  const { totalAmt, saleAmt } = addUpSale(lineAmounts, paid)
  refuseHuge(totalAmt, freightAmt, disAmt, recAmt)
  if (compare(saleAmt, '0') < 0) refuse('折扣金额不能大于销售金额', 'disAmt')
  // The card may pay exactly this limit: if it is 80, then 80 passes and 80.01 is refused.
  const toPay = maxCardPayment(saleAmt, wxPayAmt)
  if (compare(lessChargeAmt, toPay) > 0) refuse(`储值卡最多扣${formatMoney(toPay)}元`, 'lessChargeAmt')
  // Gives each line its share of the sale's amount. Shares are matched by position, so `priced`
  // and `lineAmounts` must keep the same order.
  const parts = allocate(saleAmt, lineAmounts)
  return {
    head: { ...texts, ...paid, totalAmt },
    lines: priced.map((line, position) => ({ ...line, saleAmt: parts[position]! })),
  }
}

/** Condition for queries of sales: some of the goods still have to be shipped. */
export const isToShip = sql`exists (select from sale_line line where line.sale_id = ${sale.saleId} and line.if_so = 'Y' and line.sd_id is null)`

/**
 * Tells withLines where the lines are, which key links them to their sale, and how to read them.
 */
const saleLines = { table: saleLine, id: 'saleId' as const, read: readSaleLines }

/** Sales with their lines, or with the first `lines` of each; newest first. Without `rows`, only the latest 20. */
export async function readSales(
  db: Database,
  matches: SQL | undefined,
  { page = 1, rows = 20, lines }: Partial<DocumentPaging> = {},
) {
  // Nothing here limits the sales to one team, so `matches` must. `ifSd` is also 'Y' for plain
  // sales, which have no line to ship. Sorting by `saleId` after the date keeps pages stable among
  // sales of one day; page 3 of 20 rows skips 40.
  const sales = await db
    .select({
      saleId: sale.saleId,
      teamId: sale.teamId,
      saleNo: sale.saleNo,
      saleGuid: sale.saleGuid,
      bizType: sale.bizType,
      ifSo: sale.ifSo,
      ifSd: sql<'Y' | 'N'>`case when ${isToShip} then 'N' else 'Y' end`,
      ifRec: sql<'Y' | 'N'>`case when ${sale.arAmt} > 0 then 'N' else 'Y' end`,
      cusId: sale.cusId,
      cusName: customer.cusName,
      levelId: orEmpty(customer.levelId),
      salesId: orEmpty(sale.salesId),
      salesName: orEmpty(teamMember.userName),
      saleDate: sale.saleDate,
      remark: sale.remark,
      cusRemark: sale.cusRemark,
      recManName: sale.recManName,
      recMobile: sale.recMobile,
      recAddress: sale.recAddress,
      totalAmt: sale.totalAmt,
      freightAmt: sale.freightAmt,
      disAmt: sale.disAmt,
      saleAmt: sale.saleAmt,
      wxPayAmt: sale.wxPayAmt,
      lessChargeAmt: sale.lessChargeAmt,
      recAmt: sale.recAmt,
      arAmt: sale.arAmt,
    })
    .from(sale)
    .innerJoin(customer, eq(customer.cusId, sale.cusId))
    .leftJoin(teamMember, isSalespersonOf(sale))
    .where(matches)
    .orderBy(desc(sale.saleDate), desc(sale.saleId))
    .limit(rows)
    .offset((page - 1) * rows)
  const whole = await withLines(db, sales, saleLines, lines)
  return whole.map((each) => ({
    ...each,
    itemList: each.itemList.map((line) => ({
      ...line,
      // Goods have a price field for each customer level, such as "100123_price". In a sale's lines, the field for the
      // customer's level has the price from the sale.
      ...toLevelPriceFields(each.levelId ? [[each.levelId, line.stdPrice]] : []),
    })),
  }))
}
type SaleRecord = Awaited<ReturnType<typeof readSales>>[number]

/**
 * Lines come in the order of the form, whose index computeAmounts stored as `position`. Besides
 * serving lists, this gives updateSale and removeSale the `sdId` by which they recognize shipped
 * lines.
 */
export async function readSaleLines(db: Database, matches: SQL) {
  const lines = await db
    .select({
      saleId: saleLine.saleId,
      ...goodsColumns,
      qty: plainNumber(saleLine.qty),
      sdId: saleLine.sdId,
      leftOn: saleLine.leftOn,
      stdPrice: plainNumber(saleLine.stdPrice),
      disRate: plainNumber(saleLine.disRate),
      price: saleLine.price,
      amt: saleLine.amt,
      remark: saleLine.remark,
    })
    .from(saleLine)
    .innerJoin(goods, eq(goods.prodId, saleLine.prodId))
    .where(matches)
    .orderBy(asc(saleLine.saleId), asc(saleLine.position))
  // Shipped quantity: a line is always shipped as a whole, or not at all.
  return lines.map((line) => ({ ...withPicture(line), sdQty: line.sdId ? line.qty : (0 as const) }))
}

/**
 * Finds a single sale, and refuses the call if there is none. If it was paid with prepaid services, the `noUseTimes` of
 * each line tells how many of that service the customer has left.
 */
export async function readSale(db: Database, matches: SQL | undefined) {
  // If several sales match, the newest is taken, so `matches` should identify one.
  const [found] = await readSales(db, matches)
  if (!found) refuseGone()
  // For sales for money, the list stays empty and each line's `noUseTimes` is undefined.
  const left = found.bizType === 'times' ? await servicesLeft(db, found.cusId, sql`true`) : []
  const itemList = found.itemList.map((line) => ({
    ...line,
    noUseTimes: left.find(({ prodId }) => prodId === line.prodId)?.noUseTimes,
  }))
  return { ...found, itemList }
}

/**
 * The type is tested first, so a 'times' sale has the same title whatever its `ifSo`.
 */
const nameOf = ({ bizType, ifSo }: Pick<SaleRecord, 'bizType' | 'ifSo'>) =>
  bizType === 'times' ? '计次卡消费单' : ifSo === 'Y' ? '销售订单' : '销售单'

export function saleToPrintedNote({ teamName }: Team, sale: SaleRecord): PrintedNote {
  const isForMoney = sale.bizType === 'amt'
  // Zero prints as nothing, so unused kinds of payment stay blank. The total doesn't use this and
  // shows even when it is zero.
  const money = (amount: string) => (compare(amount, '0') ? `￥${formatMoney(amount)}` : '')
  return {
    teamName,
    title: nameOf(sale),
    head: {
      编号: sale.saleNo,
      日期: sale.saleDate,
      会员: sale.cusName,
      业务员: sale.salesName,
      收件人: [sale.recManName, sale.recMobile, sale.recAddress].filter(Boolean).join(' '),
    },
    lines: sale.itemList.map(({ prodName, prodSpec, remark, qty, unit, price, amt }) => ({
      商品: [prodName, prodSpec, remark].filter(Boolean).join('\n'),
      数量: qty + unit,
      ...(isForMoney && { 单价: price, 金额: formatMoney(amt) }),
    })),
    numbers: ['数量', '单价', '金额'],
    foot: {
      合计: isForMoney ? `￥${formatMoney(sale.totalAmt)}` : '',
      运费: money(sale.freightAmt),
      折扣: money(sale.disAmt),
      储值卡: money(sale.lessChargeAmt),
      微信支付: money(sale.wxPayAmt),
      现金支付: money(sale.recAmt),
      欠款: money(sale.arAmt),
      备注: sale.remark,
    },
  }
}
