import { and, asc, desc, eq, inArray, sql, type SQL } from 'drizzle-orm'
import * as v from 'valibot'
import { today } from '../../../rules/dates'
import { compare } from '../../../rules/decimals'
import { sumMoney, type Money } from '../../../rules/money'
import { lineAmount } from '../../../rules/stock'
import { command, deleted, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { ownerOf, permit, type Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { groupBy } from '../../groupBy'
import { changeCards } from '../../subjects/cards'
import { withPicture } from '../../subjects/goods'
import { nextNumber } from '../../subjects/numbering'
import { lockGoods, moneyText, plainNumber } from '../../subjects/stock'
import { documentFilters, documentsMatching, goodsOfLine, isSalesOf, orEmpty } from '../../subjects/storeDocuments'
import { goods } from '../../tables/goods'
import { charge, chargeLine, customer, customerLevel } from '../../tables/store'
import { teamMember } from '../../tables/teams'

const reader = permit('charge_read')
const editor = permit('charge_edit')

/** Charges with their lines, newest first, by two queries however many there are. */
async function readCharges(db: Database, matches: SQL | undefined, { page = 1, rows = 20 } = {}) {
  const charges = await db
    .select({
      chargeId: charge.chargeId,
      teamId: charge.teamId,
      chargeNo: charge.chargeNo,
      chargeType: charge.chargeType,
      chargeDate: charge.chargeDate,
      chargeAmt: charge.chargeAmt,
      recAmt: charge.recAmt,
      remark: charge.remark,
      cusId: charge.cusId,
      cusName: customer.cusName,
      cusNo: customer.cusNo,
      levelName: orEmpty(customerLevel.levelName),
      salesId: orEmpty(charge.salesId),
      salesName: orEmpty(teamMember.userName),
    })
    .from(charge)
    .innerJoin(customer, eq(customer.cusId, charge.cusId))
    .leftJoin(customerLevel, eq(customerLevel.levelId, customer.levelId))
    .leftJoin(teamMember, isSalesOf(charge))
    .where(matches)
    .orderBy(desc(charge.chargeDate), desc(charge.chargeId))
    .limit(rows)
    .offset((page - 1) * rows)
  const chargeIds = charges.map(({ chargeId }) => chargeId)
  const lines = chargeIds.length ? await readLines(db, chargeIds) : []
  const linesOf = groupBy(lines, 'chargeId')
  return charges.map((each) => ({ ...each, itemList: linesOf(each.chargeId) }))
}

async function readLines(db: Database, chargeIds: readonly string[]) {
  const lines = await db
    .select({
      chargeId: chargeLine.chargeId,
      ...goodsOfLine,
      stdPrice: plainNumber(goods.stdPrice),
      qty: plainNumber(chargeLine.qty),
      price: plainNumber(chargeLine.price),
      amt: moneyText(sql`${chargeLine.qty} * ${chargeLine.price}`),
      remark: chargeLine.remark,
    })
    .from(chargeLine)
    .innerJoin(goods, eq(goods.prodId, chargeLine.prodId))
    .where(inArray(chargeLine.chargeId, [...chargeIds]))
    .orderBy(asc(chargeLine.chargeId), asc(chargeLine.position))
  return lines.map(withPicture)
}

/** One page of the charges that match, with what all of them come to. */
export const getListWithItem = query(reader, { ...documentFilters, ...fields.paging }, async ({ db, team }, asked) => {
  const hasGoods = sql`exists (select from charge_line line where line.charge_id = ${charge.chargeId} and line.prod_id = ${asked.prodId})`
  const matches = and(documentsMatching(charge, charge.chargeDate, team, asked), asked.prodId ? hasGoods : undefined)
  const list = await readCharges(db, matches, asked)
  const [totals] = await db
    .select({ chargeAmt: sql<Money>`coalesce(sum(${charge.chargeAmt}), 0.00)::text` })
    .from(charge)
    .where(matches)
  return { list, ...totals! }
})

export const getInfo = query(
  ownerOf(charge, 'chargeId', reader),
  {},
  async ({ db, record }) => (await readCharges(db, eq(charge.chargeId, record.chargeId)))[0]!,
)

const content = {
  chargeAmt: fields.amountOrNone('充值金额'),
  recAmt: fields.amountOrNone('实收金额'),
  remark: fields.text('备注', 2000),
  /** The services that a card for uses is charged with. */
  itemList: v.optional(
    v.pipe(
      v.array(
        v.object({
          prodId: fields.id,
          qty: fields.decimal('数量'),
          price: v.optional(fields.positiveDecimal('单价'), ''),
          remark: fields.text('备注', 500),
        }),
        '请选择服务',
      ),
      v.maxLength(1000, '一次最多充值1000种服务'),
    ),
    [],
  ),
}
type Content = v.InferOutput<v.ObjectSchema<typeof content, undefined>>
type Kind = (typeof charge.$inferSelect)['chargeType']

/** What the form says of money, as it counts: the lines of a card for uses decide what it costs. */
function moneyOf(chargeType: Kind, { chargeAmt, recAmt, itemList }: Content) {
  if (chargeType === 'amt') {
    if (compare(chargeAmt, '0') <= 0) refuse('请输入大于0的充值金额', 'chargeAmt')
    return { chargeAmt, recAmt }
  }
  if (!itemList.length) refuse('请选择服务')
  const place = itemList.findIndex(({ qty }) => !qty || compare(qty, '0') <= 0)
  if (place >= 0) refuse(`第${place + 1}行服务的数量必须大于0`)
  const total = sumMoney(itemList.map(({ price, qty }) => lineAmount(price || '0', qty)))
  return { chargeAmt: total, recAmt: total }
}

async function writeLines(db: Database, team: Team, record: typeof charge.$inferSelect, { itemList }: Content) {
  if (record.chargeType === 'amt') return
  await lockGoods(
    db,
    team,
    itemList.map(({ prodId }) => prodId),
  )
  const { chargeId, teamId } = record
  const lines = itemList.map((line, position) => ({ ...line, price: line.price || '0', chargeId, teamId, position }))
  await db.insert(chargeLine).values(lines)
}

export const create = command(
  editor,
  {
    ...content,
    chargeType: v.picklist(['amt', 'times'], '请选择储值卡或计次卡'),
    cusId: fields.optionalId,
  },
  async ({ db, team, member }, { chargeType, cusId, ...body }) => {
    const { teamId } = team
    if (!cusId) refuse('请选择会员', 'cusId')
    const money = moneyOf(chargeType, body)
    return changeCards(db, team, cusId, async ({ salesId }) => {
      const [created] = await db
        .insert(charge)
        .values({
          ...money,
          teamId,
          chargeType,
          cusId,
          salesId,
          chargeNo: await nextNumber(db, teamId, 'CZ', charge.chargeNo),
          chargeDate: today(),
          remark: body.remark,
          creatorId: member.userId,
        })
        .returning()
      await writeLines(db, team, created!, body)
      return saved({ chargeId: created!.chargeId }, '充值成功')
    })
  },
)

const owned = ownerOf(charge, 'chargeId', editor)

/** Whose card it is, of which kind and when never changes. */
export const update = command(owned, content, async ({ db, team, record }, body) => {
  const money = moneyOf(record.chargeType, body)
  await changeCards(db, team, record.cusId, async () => {
    await db
      .update(charge)
      .set({ ...money, remark: body.remark })
      .where(eq(charge.chargeId, record.chargeId))
    await db.delete(chargeLine).where(eq(chargeLine.chargeId, record.chargeId))
    await writeLines(db, team, record, body)
  })
  return saved(null, '充值成功')
})

const remove = command(owned, {}, async ({ db, team, record }) => {
  await changeCards(db, team, record.cusId, async () => {
    await db.delete(chargeLine).where(eq(chargeLine.chargeId, record.chargeId))
    await db.delete(charge).where(eq(charge.chargeId, record.chargeId))
  })
  return deleted()
})
export { remove as delete }
