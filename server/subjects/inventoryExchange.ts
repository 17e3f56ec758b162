/*
 * Checks what other programs send and writes it to an inventory team's levels, sales and
 * quotations. The schemas give the shape of each entry, and the save functions take their output.
 * Before they write documents, they turn customer numbers and branch names into ids through
 * customersNamed and branchesNamed, which add what isn't there yet. Those two read first and
 * insert afterwards, so lockInventory has to come earlier in the same transaction.
 */
import { and, eq, inArray, ne, notInArray, or, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { add, divide, round, sum, type Decimal } from '../../rules/decimals'
import { lineAmount } from '../../rules/stock'
import * as fields from '../calls/fields'
import { refuse } from '../calls/refusal'
import type { Database } from '../database'
import { randomSecretId } from '../randomIds'
import { dictionaryEntry } from '../tables/dictionary'
import { inventoryCustomer, inventoryLevel, inventorySale, quotation, type QuotationLine } from '../tables/inventory'
import { team as teams, teamMember } from '../tables/teams'
import { removeReactions } from './comments'
import { refuseHuge } from './stock'

/**
 * What companies' own programs say of their inventory teams. They know nothing of the ids here but have numbers of
 * their own, so whatever comes a second time changes what is there.
 */

const most = 1000
/**
 * An empty list passes; one with 1001 entries is refused as a whole.
 */
export const listOf = <Entry extends v.GenericSchema>(label: string, entry: Entry) =>
  v.pipe(v.array(entry, `请传入${label}`), v.maxLength(most, `一次最多传入${most}条${label}`))

const customerNamed = {
  cusNo: fields.requiredText('客户编号', 50),
  /** Needed for a customer who isn't there yet. */
  cusName: fields.text('客户名称', 100),
}

export const sentSale = v.object({
  docNo: fields.requiredText('单号', 50),
  docDate: fields.date('单据日期'),
  taxAmt: fields.amount('金额'),
  ...customerNamed,
})

const required = (label: string) => v.pipe(fields.positiveDecimal(label), v.nonEmpty(`请输入${label}`))

export const sentQuotation = v.object({
  quoNo: fields.requiredText('报价单号', 50),
  quoDate: fields.date('报价日期'),
  ...customerNamed,
  /** The customer's own salesperson when left out. */
  salesId: fields.optionalId,
  branchName: fields.text('店铺', 50),
  vatRate: v.optional(required('税率'), '0'),
  remark: fields.text('备注', 5000),
  /** When left out, a changed quotation needs approval again, and another stays as it is. */
  ifApprove: v.optional(fields.yesNo),
  userName: fields.text('制单人', 50),
  itemList: listOf(
    '商品',
    v.object({
      prodName: fields.requiredText('商品名称'),
      prodSpec: fields.text('规格'),
      unit: fields.text('单位', 20),
      qty: required('数量'),
      taxPrice: required('含税单价'),
      imgUrl: v.optional(
        v.union([v.literal(''), v.pipe(v.string(), v.url(), v.startsWith('https://'))], '图片地址不正确'),
        '',
      ),
      remark: fields.text('备注', 500),
    }),
  ),
})

/** Holds the team until the call has ended: two calls at once would both add the customer that they name. */
export async function lockInventory(db: Database, teamId: string) {
  const isThere = and(eq(teams.teamId, teamId), eq(teams.projectId, 'jxc'), eq(teams.ifValue, 'Y'))
  // The row lock lasts as long as the transaction around it. Outside of one it would be gone as
  // soon as this statement ends.
  const [team] = await db.select().from(teams).where(isThere).for('update')
  return team ?? refuse('没有这个进销存团队')
}

/** The levels of customers, in this order; whoever had one that is left out has none. */
export async function replaceLevels(db: Database, teamId: string, names: readonly string[]) {
  const ofTeam = eq(inventoryLevel.teamId, teamId)
  const isOver = and(ofTeam, notInArray(inventoryLevel.levelName, [...names]))
  const over = await db.delete(inventoryLevel).where(isOver).returning({ levelId: inventoryLevel.levelId })
  const overIds = over.map(({ levelId }) => levelId)
  // Customers of a deleted level would otherwise keep an id that no level has.
  await db
    .update(inventoryCustomer)
    .set({ levelId: null })
    .where(and(eq(inventoryCustomer.teamId, teamId), inArray(inventoryCustomer.levelId, overIds)))
  for (const [sort, levelName] of names.entries()) {
    const isNamed = and(ofTeam, eq(inventoryLevel.levelName, levelName))
    // Updating by name first lets a level keep its levelId, and so its customers, when only its
    // place changes. The place is the index: "A", "B" become 0 and 1. For a name given twice the
    // later index stands.
    const known = await db.update(inventoryLevel).set({ sort }).where(isNamed).returning()
    if (!known.length) await db.insert(inventoryLevel).values({ teamId, levelName, sort })
  }
}

/**
 * A document is known by team, kind and docNo together, so an "so" and an "sd" may share a number.
 * When one list holds a number twice, the later entry overwrites the earlier.
 */
export async function saveSales(
  db: Database,
  teamId: string,
  kind: 'so' | 'sd',
  sales: readonly v.InferOutput<typeof sentSale>[],
) {
  // Comes before the loop, so a customer who can't be found or added ends the call before any sale
  // is written.
  const customerOf = await customersNamed(db, teamId, sales)
  for (const { docNo, docDate, taxAmt, cusNo } of sales) {
    const values = { docDate, taxAmt, cusId: customerOf(cusNo).cusId }
    await db
      .insert(inventorySale)
      .values({ teamId, kind, docNo, ...values })
      .onConflictDoUpdate({ target: [inventorySale.teamId, inventorySale.kind, inventorySale.docNo], set: values })
  }
}

/**
 * Numbers that match nothing are passed over without an error.
 */
export const removeSales = (db: Database, teamId: string, kind: 'so' | 'sd', numbers: readonly string[]) =>
  db
    .delete(inventorySale)
    .where(
      and(eq(inventorySale.teamId, teamId), eq(inventorySale.kind, kind), inArray(inventorySale.docNo, [...numbers])),
    )

export async function saveQuotations(
  db: Database,
  teamId: string,
  quotations: readonly v.InferOutput<typeof sentQuotation>[],
) {
  const customerOf = await customersNamed(db, teamId, quotations)
  const branchIdOf = await branchesNamed(db, teamId, quotations)
  const members = await db.select({ userId: teamMember.userId }).from(teamMember).where(eq(teamMember.teamId, teamId))
  const memberIds = new Set(members.map(({ userId }) => userId))
  for (const { quoNo, quoDate, cusNo, branchName, vatRate, remark, ifApprove, userName, ...sent } of quotations) {
    const { cusId, salesId } = customerOf(cusNo)
    if (sent.salesId && !memberIds.has(sent.salesId)) refuse(`报价单“${quoNo}”的业务员不在团队中`)
    const itemList = sent.itemList.map((line) => priced(line, vatRate))
    // Adds up the line amounts as they were already rounded, so that the totals agree with the
    // lines people see.
    const amounts = {
      amt: round(sum(itemList.map(({ amt }) => amt)), 2),
      taxAmt: round(sum(itemList.map(({ taxAmt }) => taxAmt)), 2),
    }
    refuseHuge(amounts.taxAmt)
    const content = {
      ...{ quoDate, cusId, salesId: sent.salesId ?? salesId, branchId: branchIdOf(branchName) },
      ...{ vatRate, remark, itemList, ...amounts },
    }
    // `excluded` is the row that the insert proposed. `is distinct from` counts two nulls as
    // equal, where `<>` would give null for a missing salesperson or branch. The totals aren't
    // compared, since they follow from the lines and the rate. A further column in `content`
    // belongs in both lists unless it is derived too, or a change to it alone would go unnoticed.
    const isChanged = sql`(${quotation.quoDate}, ${quotation.cusId}, ${quotation.salesId}, ${quotation.branchId},
        ${quotation.vatRate}, ${quotation.remark}, ${quotation.itemList}) is distinct from
      (excluded.quo_date, excluded.cus_id, excluded.sales_id, excluded.branch_id,
        excluded.vat_rate, excluded.remark, excluded.item_list)`
    // Sending the same content again without ifApprove writes nothing, so an approved quotation
    // stays approved and its edit date stands. Changed content without ifApprove sets "N". The
    // same content with a different ifApprove is written as well. guid and createUserName are
    // missing from `set`, so they remain as first inserted.
    await db
      .insert(quotation)
      .values({ teamId, quoNo, ...content, ifApprove, guid: randomSecretId(), createUserName: userName })
      .onConflictDoUpdate({
        target: [quotation.teamId, quotation.quoNo],
        set: {
          ...content,
          ifApprove: ifApprove ?? 'N',
          editUserName: userName,
          editDate: sql`date_trunc('second', localtimestamp)`,
        },
        setWhere: or(isChanged, ifApprove && ne(quotation.ifApprove, ifApprove)),
      })
  }
}

/**
 * Takes quoIds, not the senders' quoNos. Reactions go first, one quotation after the other, and
 * then all the rows at once.
 */
export async function removeQuotations(db: Database, teamId: string, quoIds: readonly string[]) {
  for (const quoId of quoIds) await removeReactions(db, teamId, quoId)
  await db.delete(quotation).where(inArray(quotation.quoId, [...quoIds]))
}

/** People read prices with tax; without it they are what remains. */
function priced(
  { qty, taxPrice, ...line }: Omit<QuotationLine, 'price' | 'amt' | 'taxAmt'>,
  vatRate: Decimal,
): QuotationLine {
  // The rate is a percentage: 13 gives 1.13, so a taxPrice of 113 becomes a price of 100. The amt
  // comes from taxAmt and not from price times qty, which would multiply the rounding of the
  // price.
  const withTax = add('1', divide(vatRate, '100', 6))
  const taxAmt = lineAmount(taxPrice, qty)
  return {
    ...{ ...line, qty, taxPrice, taxAmt },
    price: divide(taxPrice, withTax, 4),
    amt: round(divide(taxAmt, withTax, 2), 2),
  }
}

/**
 * Returns a lookup from cusNo to the customer's row. Customers already there keep their stored
 * name, even when another one is sent.
 */
async function customersNamed(db: Database, teamId: string, named: readonly { cusNo: string; cusName: string }[]) {
  const names = new Map<string, string>()
  // The first name that isn't empty wins for each number, so it is enough when one of several
  // documents brings it.
  for (const { cusNo, cusName } of named) names.set(cusNo, names.get(cusNo) || cusName)
  const known = await db
    .select()
    .from(inventoryCustomer)
    .where(and(eq(inventoryCustomer.teamId, teamId), inArray(inventoryCustomer.cusNo, [...names.keys()])))
  const customers = new Map(known.map((customer) => [customer.cusNo, customer]))
  for (const [cusNo, cusName] of names) {
    if (customers.has(cusNo)) continue
    if (!cusName) refuse(`没有编号为“${cusNo}”的客户，请同时传入客户名称`)
    const [added] = await db.insert(inventoryCustomer).values({ teamId, cusNo, cusName }).returning()
    customers.set(cusNo, added!)
  }
  // Holds only for numbers that were in `named`; for others the result would be undefined despite
  // its type.
  return (cusNo: string) => customers.get(cusNo)!
}

export const branchList = 'jxc/branch'

/**
 * Returns a lookup from name to entryId, with null for an empty name. Each added branch goes into
 * the map at once, so a name that occurs in several quotations is inserted once.
 */
async function branchesNamed(db: Database, teamId: string, named: readonly { branchName: string }[]) {
  const isBranch = and(eq(dictionaryEntry.teamId, teamId), eq(dictionaryEntry.list, branchList))
  const known = await db.select().from(dictionaryEntry).where(isBranch)
  const branches = new Map(known.map(({ name, entryId }) => [name, entryId]))
  for (const { branchName: name } of named) {
    if (!name || branches.has(name)) continue
    const [added] = await db.insert(dictionaryEntry).values({ teamId, list: branchList, name }).returning()
    branches.set(name, added!.entryId)
  }
  return (name: string) => branches.get(name) ?? null
}
