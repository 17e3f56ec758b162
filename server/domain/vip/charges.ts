/*
 * Checks, saves, changes, deletes and reads the prepayments of customers. Each write runs inside
 * `changeBalances`, which locks the customer first and checks the balances once the write is done,
 * so `db` must be a transaction for the lock to last that long. Creating and updating work out the
 * amounts before they take the lock, then write the prepayment and finally its lines. Reading
 * selects a page of prepayments and leaves it to `withLines` to add their lines through
 * `readLines`.
 */
import { asc, desc, eq, sql, type SQL } from 'drizzle-orm'
import * as v from 'valibot'
import { compare } from '../../../rules/decimals'
import { sumMoney } from '../../../rules/money'
import { lineAmount } from '../../../rules/goods'
import * as fields from '../../calls/fields'
import type { Membership, Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { moneyText, orEmpty, plainNumber } from '../../database/sqlText'
import { goods } from '../../tables/goods'
import { charge, chargeLine, customer, customerLevel } from '../../tables/vip'
import { teamMember } from '../../tables/teams'
import { changeBalances, requireWholeTimes } from './cards'
import { withPicture } from '../goods/goods'
import { withLines, type DocumentPaging } from '../documentLines'
import { nextDocumentNumber } from '../numbering'
import { lockGoods, refuseDisabled, refuseHuge } from '../goods/stock'
import { goodsColumns, isSalespersonOf } from '../goods/documents'

type Charge = typeof charge.$inferSelect

/**
 * Fields of the form for a prepayment (`charge`): a customer pays money onto a card, or pays for services in advance.
 */
export const chargeContent = {
  chargeAmt: fields.amountOrZero('充值金额'),
  recAmt: fields.amountOrZero('实收金额'),
  remark: fields.text('备注', 2000),
  /** The services that are prepaid. If money is paid onto a card (type "amt"), there are none. */
  itemList: v.optional(
    v.pipe(
      v.array(
        v.object({
          prodId: fields.id,
          qty: fields.decimal('数量', 2),
          price: v.optional(fields.price('单价'), ''),
          remark: fields.text('备注', 500),
        }),
        '请选择服务',
      ),
      v.maxLength(1000, '一次最多充值1000种服务'),
    ),
    [],
  ),
}
type Content = v.InferOutput<v.ObjectSchema<typeof chargeContent, undefined>>

/** Checks and returns the amounts of a prepayment. For services, they are the sum of the lines. */
function moneyOf(chargeType: Charge['chargeType'], { chargeAmt, recAmt, itemList }: Content) {
  // Money paid onto a card keeps both amounts as entered, and they may differ: a customer can pay
  // 500 and be credited 600. Any `itemList` is ignored.
  if (chargeType === 'amt') {
    if (compare(chargeAmt, '0') <= 0) refuse('请输入大于0的充值金额', 'chargeAmt')
    return { chargeAmt, recAmt }
  }
  if (!itemList.length) refuse('请选择服务')
  // An empty quantity is caught before `compare` sees it. `requireWholeTimes` then gets only
  // positive numbers: 1.5 passes here, but is refused there because it rounds to 2.
  const index = itemList.findIndex(({ qty }) => !qty || compare(qty, '0') <= 0)
  if (index >= 0) refuse(`第${index + 1}行服务的数量必须大于0`)
  requireWholeTimes(itemList)
  // A missing price counts as 0, so a service can be given for free: 10 times at 25 and 2 without
  // a price make 250. This total replaces whatever `chargeAmt` and `recAmt` the request had.
  const total = sumMoney(itemList.map(({ price, qty }) => lineAmount(price || '0', qty)))
  refuseHuge(total)
  return { chargeAmt: total, recAmt: total }
}

/** Adds the lines of a prepayment. Disabled services are refused, except those that the prepayment `had` before. */
async function writeLines(
  db: Database,
  team: Team,
  record: Charge,
  { itemList }: Content,
  had: readonly { prodId: string }[] = [],
) {
  // `moneyOf` doesn't refuse lines sent with money for a card, so they are dropped here. For
  // services it has made sure that there is at least one line to insert.
  if (record.chargeType === 'amt') return
  const prodIds = itemList.map(({ prodId }) => prodId)
  await lockGoods(db, team, prodIds)
  // If the prepayment had services A and B and now has A and C, only C is checked. For a new
  // prepayment `had` is empty, so all are.
  await refuseDisabled(
    db,
    prodIds.filter((prodId) => !had.some((line) => line.prodId === prodId)),
  )
  const { chargeId, teamId } = record
  // `position` keeps the order of the request, by which `readLines` sorts. An empty price is
  // stored as 0, as `moneyOf` counted it, so the lines add up to the saved total.
  const lines = itemList.map((line, position) => ({ ...line, price: line.price || '0', chargeId, teamId, position }))
  await db.insert(chargeLine).values(lines)
}

/** Fields that never change once a prepayment is saved. */
type FixedFields = Pick<Charge, 'chargeType' | 'cusId' | 'chargeDate'>

/**
 * Saves a new prepayment. Its salesperson is copied from the locked customer, not taken from the
 * request, and reports group by this copy.
 */
export function createCharge(db: Database, { team, member }: Membership, body: Content & FixedFields) {
  const { teamId } = team
  const { chargeType, cusId, chargeDate, remark } = body
  const money = moneyOf(chargeType, body)
  return changeBalances(db, team, cusId, async ({ salesId, ifSanke, cusName }) => {
    // A balance on this record would belong to nobody in particular.
    if (ifSanke === 'Y') refuse(`“${cusName}”代表所有非会员，不能充值`, 'cusId')
    const chargeNo = await nextDocumentNumber(db, teamId, 'CZ', chargeDate)
    const head = { teamId, chargeNo, chargeType, cusId, salesId, chargeDate, remark, creatorId: member.userId }
    const [created] = await db
      .insert(charge)
      .values({ ...head, ...money })
      .returning()
    await writeLines(db, team, created!, body)
    return created!
  })
}

/**
 * Replaces the amounts, remark and lines of a prepayment. Type and customer come from the saved
 * `record`. If 450 of a credited 500 are spent and the amount is lowered to 400, `changeBalances`
 * refuses because 50 are missing.
 */
export function updateCharge(db: Database, team: Team, record: Charge, body: Content) {
  const money = moneyOf(record.chargeType, body)
  return changeBalances(db, team, record.cusId, async () => {
    await db
      .update(charge)
      .set({ ...money, remark: body.remark })
      .where(eq(charge.chargeId, record.chargeId))
    const isOfCharge = eq(chargeLine.chargeId, record.chargeId)
    // The old lines must go before the new ones are written: otherwise, this would delete both,
    // and disabled services just added would pass as ones it `had`.
    const had = await db.delete(chargeLine).where(isOfCharge).returning({ prodId: chargeLine.prodId })
    await writeLines(db, team, record, body, had)
  })
}

/**
 * Deletes the lines before the prepayment that they refer to. `changeBalances` refuses if the
 * customer has already used what it gave them.
 */
export const removeCharge = (db: Database, team: Team, { chargeId, cusId }: Charge) =>
  changeBalances(db, team, cusId, async () => {
    await db.delete(chargeLine).where(eq(chargeLine.chargeId, chargeId))
    await db.delete(charge).where(eq(charge.chargeId, chargeId))
  })

/**
 * Tells `withLines` how to find the lines. `chargeId` is a field both of the prepayments and of
 * the rows from `readLines`, so they can be matched by it.
 */
const chargeLines = { table: chargeLine, id: 'chargeId' as const, read: readLines }

/**
 * Prepayments with their lines, newest first. `rows` limits the prepayments (20 by default), `lines` the lines of each.
 */
export async function readCharges(
  db: Database,
  matches: SQL | undefined,
  { page = 1, rows = 20, lines }: Partial<DocumentPaging> = {},
) {
  // The left joins keep prepayments whose customer has no level or which have no salesperson.
  // `chargeId` settles the order within a day, so that pages neither overlap nor skip any.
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
    .leftJoin(teamMember, isSalespersonOf(charge))
    .where(matches)
    .orderBy(desc(charge.chargeDate), desc(charge.chargeId))
    .limit(rows)
    .offset((page - 1) * rows)
  return withLines(db, charges, chargeLines, lines)
}

/**
 * Reads the lines of the matching prepayments, in their saved order within each. `amt` isn't
 * stored, but worked out from quantity and price.
 */
async function readLines(db: Database, matches: SQL) {
  const lines = await db
    .select({
      chargeId: chargeLine.chargeId,
      ...goodsColumns,
      stdPrice: plainNumber(goods.stdPrice),
      qty: plainNumber(chargeLine.qty),
      price: plainNumber(chargeLine.price),
      amt: moneyText(sql`${chargeLine.qty} * ${chargeLine.price}`),
      remark: chargeLine.remark,
    })
    .from(chargeLine)
    .innerJoin(goods, eq(goods.prodId, chargeLine.prodId))
    .where(matches)
    .orderBy(asc(chargeLine.chargeId), asc(chargeLine.position))
  return lines.map(withPicture)
}
