/**
 * Data that companies' own programs send for their inventory teams. These programs don't know this server's ids, only
 * their own numbers: if a number is sent again, its record is changed.
 */

import { and, eq, inArray, notInArray, or, sql, type SQL } from 'drizzle-orm'
import * as v from 'valibot'
import { add, divide, round, sum, type Decimal } from '../../../rules/decimals'
import { lineAmount } from '../../../rules/goods'
import * as fields from '../../calls/fields'
import type { Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { randomSecretId } from '../../randomIds'
import { asInserted, lastPerKey } from '../../database/sqlText'
import { dictionaryEntry } from '../../tables/dictionary'
import { inventoryCustomer, inventoryLevel, inventorySale, quotation, type QuotationLine } from '../../tables/jxc'
import { team as teams, teamMember } from '../../tables/teams'
import { addMembers } from '../members'
import { refuseHuge } from '../goods/stock'

const maxEntries = 1000
export const listOf = <Entry extends v.GenericSchema>(label: string, entry: Entry) =>
  v.pipe(v.array(entry, `请传入${label}`), v.maxLength(maxEntries, `一次最多传入${maxEntries}条${label}`))

const customerNamed = {
  cusNo: fields.requiredText('客户编号', 50),
  /** Required if `cusNo` is new: a customer with this name is then added. */
  cusName: fields.text('客户名称', 100),
}

/**
 * A sales order or delivery that a company's own inventory program sends: only its number, date, amount and customer.
 */
export const importedSale = v.object({
  docNo: fields.requiredText('单号', 50),
  docDate: fields.date('单据日期'),
  taxAmt: fields.amount('金额'),
  ...customerNamed,
})

const required = (label: string) => v.pipe(fields.price(label), v.nonEmpty(`请输入${label}`))

const sentQuotationLine = v.object({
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
})

/** A quotation with its lines that a company's own inventory program sends. */
export const importedQuotation = v.object({
  quoNo: fields.requiredText('报价单号', 50),
  quoDate: fields.date('报价日期'),
  ...customerNamed,
  /** By default, the customer's salesperson. */
  salesId: fields.optionalId,
  branchName: fields.text('店铺', 50),
  vatRate: v.optional(required('税率'), '0'),
  remark: fields.text('备注', 5000),
  /**
   * Whether the quotation is approved. If this is left out, a changed quotation needs approval again, and an unchanged
   * one stays as it is.
   */
  ifApprove: v.optional(fields.yesNo),
  userName: fields.text('制单人', 50),
  itemList: v.pipe(listOf('商品', sentQuotationLine), v.nonEmpty('请传入商品')),
})

/** The inventory team that a program names. `onlyAdminId` is set if its key only opens this administrator's teams. */
interface NamedTeam {
  teamId: string
  onlyAdminId: string | undefined
}

const inventoryTeam = ({ teamId, onlyAdminId }: NamedTeam) =>
  and(
    eq(teams.teamId, teamId),
    eq(teams.projectId, 'jxc'),
    eq(teams.ifValue, 'Y'),
    onlyAdminId ? eq(teams.adminId, onlyAdminId) : undefined,
  )

export async function requireInventoryTeam(db: Database, named: NamedTeam) {
  if (!(await db.$count(teams, inventoryTeam(named)))) refuse('没有这个进销存团队')
}

/** Locks the team until the transaction ends: otherwise, two simultaneous calls could add the same customer twice. */
export async function lockInventory(db: Database, named: NamedTeam) {
  await db.select({ teamId: teams.teamId }).from(teams).where(inventoryTeam(named)).for('update')
  await requireInventoryTeam(db, named)
}

/**
 * Saves the permissions that a company's own program sends for the team's members. Adds people who have never been in
 * the team, but doesn't let former members in again: only people may decide that.
 */
export async function saveTeamMembers(
  db: Database,
  team: Team,
  people: readonly { userId: string; userName: string }[],
  memberPermits: readonly { userId: string; permitActs: string[] }[],
) {
  const permitsOf = Object.fromEntries(memberPermits.map(({ userId, permitActs }) => [userId, permitActs]))
  const isNamed = and(eq(teamMember.teamId, team.teamId), inArray(teamMember.userId, Object.keys(permitsOf)))
  const known = await db.select({ userId: teamMember.userId }).from(teamMember).where(isNamed)
  const knownIds = new Set(known.map(({ userId }) => userId))
  const added = people.filter(({ userId }) => !knownIds.has(userId))
  await addMembers(db, team, added)
  await db
    .update(teamMember)
    .set({ permitActs: sql`${JSON.stringify(permitsOf)}::jsonb -> ${teamMember.userId}::text` })
    .where(isNamed)
}

/**
 * Replaces the team's list of customer levels, in this order. Customers whose level is removed are left without one.
 */
export async function replaceCustomerLevels(db: Database, teamId: string, names: readonly string[]) {
  const ofTeam = eq(inventoryLevel.teamId, teamId)
  const isOver = and(ofTeam, notInArray(inventoryLevel.levelName, [...names]))
  const over = await db.delete(inventoryLevel).where(isOver).returning({ levelId: inventoryLevel.levelId })
  const overIds = over.map(({ levelId }) => levelId)
  await db
    .update(inventoryCustomer)
    .set({ levelId: null })
    .where(and(eq(inventoryCustomer.teamId, teamId), inArray(inventoryCustomer.levelId, overIds)))
  const known = await db
    .update(inventoryLevel)
    .set({ sort: sql`array_position(${sql.param(names)}::text[], ${inventoryLevel.levelName})` })
    .where(ofTeam)
    .returning({ levelName: inventoryLevel.levelName })
  const knownNames = new Set(known.map(({ levelName }) => levelName))
  const added = [...new Set(names)].filter((levelName) => !knownNames.has(levelName))
  if (!added.length) return
  await db
    .insert(inventoryLevel)
    .values(added.map((levelName) => ({ teamId, levelName, sort: names.indexOf(levelName) + 1 })))
}

export async function saveSales(
  db: Database,
  teamId: string,
  kind: 'so' | 'sd',
  sales: readonly v.InferOutput<typeof importedSale>[],
) {
  const customerOf = await customersNamed(db, teamId, sales)
  if (!sales.length) return
  const rows = lastPerKey(sales, ({ docNo }) => docNo).map(({ docNo, docDate, taxAmt, cusNo }) => {
    return { teamId, kind, docNo, docDate, taxAmt, cusId: customerOf(cusNo).cusId }
  })
  await db
    .insert(inventorySale)
    .values(rows)
    .onConflictDoUpdate({
      target: [inventorySale.teamId, inventorySale.kind, inventorySale.docNo],
      set: asInserted(inventorySale.docDate, inventorySale.taxAmt, inventorySale.cusId),
    })
}

export const removeSales = (db: Database, teamId: string, kind: 'so' | 'sd', docNos: readonly string[]) =>
  db
    .delete(inventorySale)
    .where(
      and(eq(inventorySale.teamId, teamId), eq(inventorySale.kind, kind), inArray(inventorySale.docNo, [...docNos])),
    )

export async function saveQuotations(
  db: Database,
  teamId: string,
  quotations: readonly v.InferOutput<typeof importedQuotation>[],
) {
  const customerOf = await customersNamed(db, teamId, quotations)
  const branchIdOf = await branchesNamed(db, teamId, quotations)
  const members = await db.select({ userId: teamMember.userId }).from(teamMember).where(eq(teamMember.teamId, teamId))
  const memberIds = new Set(members.map(({ userId }) => userId))
  const rows = lastPerKey(quotations, ({ quoNo }) => quoNo).map(({ cusNo, branchName, userName, ...sent }) => {
    const { cusId, salesId } = customerOf(cusNo)
    if (sent.salesId && !memberIds.has(sent.salesId)) refuse(`报价单“${sent.quoNo}”的业务员不在团队中`)
    const itemList = sent.itemList.map((line) => priced(line, sent.vatRate))
    const taxAmt = round(sum(itemList.map(({ taxAmt }) => taxAmt)), 2)
    refuseHuge(taxAmt)
    return {
      ...sent,
      teamId,
      cusId,
      salesId: sent.salesId ?? salesId,
      branchId: branchIdOf(branchName),
      itemList,
      amt: round(sum(itemList.map(({ amt }) => amt)), 2),
      taxAmt,
      guid: randomSecretId(),
      createUserName: userName,
    }
  })
  await writeQuotations(
    db,
    rows.filter(({ ifApprove }) => ifApprove),
    sql`${quotation.ifApprove} <> excluded.if_approve`,
  )
  await writeQuotations(
    db,
    rows.filter(({ ifApprove }) => !ifApprove),
  )
}

const { quoDate, cusId, salesId, branchId, vatRate, remark, itemList, amt, taxAmt, ifApprove } = quotation
const contentColumns = [quoDate, cusId, salesId, branchId, vatRate, remark, itemList]

/** Adds quotations. Changes existing ones only if their content differs, or if `otherwiseDiffers` is true for them. */
async function writeQuotations(db: Database, rows: (typeof quotation.$inferInsert)[], otherwiseDiffers?: SQL) {
  if (!rows.length) return
  const isChanged = sql`(${sql.join(contentColumns, sql`, `)}) is distinct from
    (${sql.join(Object.values(asInserted(...contentColumns)), sql`, `)})`
  await db
    .insert(quotation)
    .values(rows)
    .onConflictDoUpdate({
      target: [quotation.teamId, quotation.quoNo],
      set: {
        ...asInserted(...contentColumns, amt, taxAmt, ifApprove),
        editUserName: sql`excluded.create_user_name`,
        editDate: sql`date_trunc('second', localtimestamp)`,
      },
      setWhere: or(isChanged, otherwiseDiffers),
    })
}

/** Computes the amounts of a line. The price with tax is given, and the one without is derived from it. */
function priced(
  { qty, taxPrice, ...line }: Omit<QuotationLine, 'price' | 'amt' | 'taxAmt'>,
  vatRate: Decimal,
): QuotationLine {
  const withTax = add('1', divide(vatRate, '100', 6))
  const taxAmt = lineAmount(taxPrice, qty)
  return {
    ...line,
    qty,
    taxPrice,
    taxAmt,
    price: divide(taxPrice, withTax, 4),
    amt: round(divide(taxAmt, withTax, 2), 2),
  }
}

async function customersNamed(db: Database, teamId: string, named: readonly { cusNo: string; cusName: string }[]) {
  const names = new Map<string, string>()
  for (const { cusNo, cusName } of named) names.set(cusNo, names.get(cusNo) || cusName)
  const known = await db
    .select()
    .from(inventoryCustomer)
    .where(and(eq(inventoryCustomer.teamId, teamId), inArray(inventoryCustomer.cusNo, [...names.keys()])))
  const knownNumbers = new Set(known.map(({ cusNo }) => cusNo))
  const added = [...names].filter(([cusNo]) => !knownNumbers.has(cusNo))
  const nameless = added.find(([, cusName]) => !cusName)
  if (nameless) refuse(`没有编号为“${nameless[0]}”的客户，请同时传入客户名称`)
  if (added.length) {
    const rows = added.map(([cusNo, cusName]) => ({ teamId, cusNo, cusName }))
    known.push(...(await db.insert(inventoryCustomer).values(rows).returning()))
  }
  const customers = new Map(known.map((customer) => [customer.cusNo, customer]))
  return (cusNo: string) => customers.get(cusNo)!
}

export const branchListName = 'jxc/branch'

async function branchesNamed(db: Database, teamId: string, named: readonly { branchName: string }[]) {
  const isBranch = and(eq(dictionaryEntry.teamId, teamId), eq(dictionaryEntry.list, branchListName))
  const known = await db.select().from(dictionaryEntry).where(isBranch)
  const knownNames = new Set(['', ...known.map(({ name }) => name)])
  const added = [...new Set(named.map(({ branchName }) => branchName))].filter((name) => !knownNames.has(name))
  if (added.length) {
    const rows = added.map((name) => ({ teamId, list: branchListName, name }))
    known.push(...(await db.insert(dictionaryEntry).values(rows).returning()))
  }
  const branches = new Map(known.map(({ name, entryId }) => [name, entryId]))
  return (name: string) => branches.get(name) ?? null
}
