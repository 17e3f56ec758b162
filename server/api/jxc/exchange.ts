/*
 * Takes over teams, customer levels, quotations and sales from another program and gives it the
 * customers in return. A new team starts with `saveTeam`, whose reply holds the `teamId` that the
 * other calls must send. Those calls pass it, with the guard's `onlyAdminId`, to `lockInventory`
 * or, where nothing is changed, to `requireInventoryTeam` before they touch the team's data. If
 * `onlyAdminId` is set, the key belongs to one administrator and `saveTeam` accepts no other.
 */
import { and, eq, inArray, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { allPermitsOf, products } from '../../../products'
import { command, deleted, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { inventoryProgram } from '../../calls/guards'
import { refuse, refuseAccess } from '../../calls/refusal'
import type { Database } from '../../database'
import { companiesOf } from '../../domain/companies'
import { pageOfInventoryCustomers } from '../../domain/jxc/customers'
import {
  listOf,
  lockInventory,
  removeSales,
  replaceCustomerLevels,
  requireInventoryTeam,
  saveTeamMembers,
  saveQuotations,
  saveSales,
  importedQuotation,
  importedSale,
} from '../../domain/jxc/exchange'
import { removeQuotations } from '../../domain/jxc/quotations'
import { startTeam } from '../../domain/newTeam'
import { changeSettings } from '../../domain/teamRecord'
import { quotation } from '../../tables/jxc'
import { account } from '../../tables/people'
import { team as teams } from '../../tables/teams'

/** Endpoints for companies' own inventory programs. exchange.md describes them for the developers of such programs. */

const ofTeam = { teamId: fields.id }
/**
 * The empty default lets a program send only the kinds of numbers it has deleted.
 */
const numbers = v.optional(listOf('单号', fields.requiredText('单号', 50)), [])

/**
 * Finds people by their ids. With `onlyAdminId`, strangers to this administrator count as missing: a company's program
 * could otherwise read everybody's name by adding one id after the other to its team.
 */
async function peopleNamed(db: Database, userIds: readonly string[], onlyAdminId?: string) {
  // `own` is the administrator's membership and must be current, but `theirs` has no such
  // condition, so former members of these teams count as known, too. The `union all` adds the
  // administrator, who may not be in a team yet.
  const isKnown = sql`${account.userId} in (
    select theirs.user_id from team_member own join team_member theirs using (team_id)
    where own.user_id = ${onlyAdminId} and own.if_value = 'Y' union all select ${onlyAdminId}::bigint)`
  // `and` skips an undefined condition, so without `onlyAdminId` the ids are looked up among all
  // accounts.
  const isNamed = and(inArray(account.userId, [...userIds]), onlyAdminId ? isKnown : undefined)
  // Locks the accounts for the rest of the transaction. Sorting gives calls with overlapping
  // people the same locking order, so that they wait for each other instead of ending in a
  // deadlock.
  const found = await db.select().from(account).where(isNamed).orderBy(account.userId).for('update')
  const people = new Map(found.map((person) => [person.userId, person]))
  const missing = (userId: string) =>
    onlyAdminId ? `管理员的团队中没有用户ID为${userId}的成员，请先在App中邀请` : `没有用户ID为${userId}的用户`
  // Keeps the order of `userIds`, not that of the query, and drops repeats: 5, 3, 5 gives persons
  // 5 and 3. The first id that isn't found ends the call.
  return [...new Set(userIds)].map((userId) => people.get(userId) ?? refuse(missing(userId)))
}

/** Creates the team, or finds the one with this name and administrator, and saves the settings that were sent. */
export const saveTeam = command(
  inventoryProgram,
  {
    teamName: fields.requiredText('团队名称', 50),
    adminId: fields.id,
    coName: fields.text('公司名称'),
    ifEnableApproveDoc: v.optional(fields.yesNo),
    ifEnableBranch: v.optional(fields.yesNo),
    ifEnableVat: v.optional(fields.yesNo),
    memberList: v.optional(
      listOf(
        '成员',
        v.object({
          userId: fields.id,
          permitActs: v.array(v.picklist(allPermitsOf(products.jxc!), '没有这项权限'), '请传入权限'),
        }),
      ),
      [],
    ),
  },
  async ({ db, onlyAdminId }, { teamName, adminId, coName, memberList, ...sent }) => {
    if (onlyAdminId && adminId !== onlyAdminId) refuseAccess()
    // The administrator must come first, because the next line takes the first person as the
    // administrator. If `memberList` names the administrator again, the repeat is dropped from
    // `people` but stays in `memberList`.
    const userIds = [adminId, ...memberList.map(({ userId }) => userId)]
    const [administrator, ...people] = await peopleNamed(db, userIds, onlyAdminId)
    // The company only matters when a team is created. A known team keeps its own, though a wrong
    // name is refused for it as well.
    const company = (await companiesOf(db, adminId)).find((company) => company.coName === coName)
    if (coName && !company) refuse(`管理员不在公司“${coName}”`)
    // Product, name and administrator identify the team. A repeated call therefore returns the
    // same `teamId`, while a changed name starts another team. The administrator's account is
    // locked by now, so two calls at once can't both miss the team and create it twice.
    const isIt = and(eq(teams.projectId, 'jxc'), eq(teams.teamName, teamName), eq(teams.adminId, adminId))
    const [known] = await db
      .select()
      .from(teams)
      .where(and(isIt, eq(teams.ifValue, 'Y')))
    const team =
      known ??
      (await startTeam(db, { projectId: 'jxc', teamName, coId: company?.coId, adminId }, administrator!.userName))
    // Names each setting, because `sent` also has the program's key, and every member can read the settings.
    const { ifEnableApproveDoc, ifEnableBranch, ifEnableVat } = sent
    // The cast hides that a setting is `undefined` here if it wasn't sent.
    await changeSettings(db, team, { ifEnableApproveDoc, ifEnableBranch, ifEnableVat } as Record<string, string>)
    await saveTeamMembers(db, team, people, memberList)
    return saved({ teamId: team.teamId })
  },
)

export const saveLevels = command(
  inventoryProgram,
  { ...ofTeam, levelNames: listOf('会员等级', fields.requiredText('会员等级', 50)) },
  async ({ db, onlyAdminId }, { teamId, levelNames }) => {
    // The guard only knows the key, while `teamId` is the program's own claim, so the two have to
    // be matched before anything is written.
    await lockInventory(db, { teamId, onlyAdminId })
    await replaceCustomerLevels(db, teamId, levelNames)
    return saved()
  },
)

export const saveQuotationList = command(
  inventoryProgram,
  { ...ofTeam, list: listOf('报价单', importedQuotation) },
  async ({ db, onlyAdminId }, { teamId, list }) => {
    await lockInventory(db, { teamId, onlyAdminId })
    await saveQuotations(db, teamId, list)
    return saved()
  },
)

/**
 * Makes the endpoints for both kinds of sales, which differ in the stored `kind` and in the label
 * of their list. `remove` passes the same two kinds, so they have to stay in step.
 */
const salesOf = (kind: 'so' | 'sd', label: string) =>
  command(
    inventoryProgram,
    { ...ofTeam, list: listOf(label, importedSale) },
    async ({ db, onlyAdminId }, { teamId, list }) => {
      await lockInventory(db, { teamId, onlyAdminId })
      await saveSales(db, teamId, kind, list)
      return saved()
    },
  )
export const saveOrderList = salesOf('so', '销售订单')
export const saveDeliveryList = salesOf('sd', '销售出库单')

/** Deletes documents by their numbers, after the inventory program has deleted them. */
const remove = command(
  inventoryProgram,
  { ...ofTeam, quotations: numbers, orders: numbers, deliveries: numbers },
  async ({ db, onlyAdminId }, { teamId, quotations, orders, deliveries }) => {
    await lockInventory(db, { teamId, onlyAdminId })
    // Two teams may use the same quotation number, so the team belongs in the condition. Numbers
    // without a quotation find nothing and aren't refused.
    const isOver = and(eq(quotation.teamId, teamId), inArray(quotation.quoNo, quotations))
    const over = await db.select({ quoId: quotation.quoId }).from(quotation).where(isOver)
    await removeQuotations(
      db,
      teamId,
      over.map(({ quoId }) => quoId),
    )
    // Sales are removed by their numbers directly; only quotations need the lookup of ids above.
    await removeSales(db, teamId, 'so', orders)
    await removeSales(db, teamId, 'sd', deliveries)
    return deleted()
  },
)
export { remove as delete }

/**
 * All customers of an inventory team. From this list, the inventory program learns of customers that were copied from
 * the CRM.
 */
export const getCustomerList = query(
  inventoryProgram,
  { ...ofTeam, ...fields.paging },
  async ({ db, onlyAdminId }, { teamId, ...asked }) => {
    await requireInventoryTeam(db, { teamId, onlyAdminId })
    // The empty keyword leaves the list unfiltered, but it still comes page by page.
    return { list: await pageOfInventoryCustomers(db, teamId, { keyword: '', ...asked }) }
  },
)
