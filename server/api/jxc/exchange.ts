import { and, eq, inArray } from 'drizzle-orm'
import * as v from 'valibot'
import { allPermitsOf, products } from '../../../products'
import { command, deleted, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { inventoryProgram } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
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
const numbers = v.optional(listOf('单号', fields.requiredText('单号', 50)), [])

async function peopleNamed(db: Database, userIds: readonly string[]) {
  const isNamed = inArray(account.userId, [...userIds])
  const found = await db.select().from(account).where(isNamed).orderBy(account.userId).for('update')
  const people = new Map(found.map((person) => [person.userId, person]))
  return [...new Set(userIds)].map((userId) => people.get(userId) ?? refuse(`没有用户ID为${userId}的用户`))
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
  async ({ db }, { teamName, adminId, coName, memberList, ...switches }) => {
    const [administrator, ...people] = await peopleNamed(db, [adminId, ...memberList.map(({ userId }) => userId)])
    const company = (await companiesOf(db, adminId)).find((company) => company.coName === coName)
    if (coName && !company) refuse(`管理员不在公司“${coName}”`)
    const isIt = and(eq(teams.projectId, 'jxc'), eq(teams.teamName, teamName), eq(teams.adminId, adminId))
    const [known] = await db
      .select()
      .from(teams)
      .where(and(isIt, eq(teams.ifValue, 'Y')))
    const team =
      known ??
      (await startTeam(db, { projectId: 'jxc', teamName, coId: company?.coId, adminId }, administrator!.userName))
    await changeSettings(db, team, switches as Record<string, string>)
    await saveTeamMembers(db, team, people, memberList)
    return saved({ teamId: team.teamId })
  },
)

export const saveLevels = command(
  inventoryProgram,
  { ...ofTeam, levelNames: listOf('会员等级', fields.requiredText('会员等级', 50)) },
  async ({ db }, { teamId, levelNames }) => {
    await lockInventory(db, teamId)
    await replaceCustomerLevels(db, teamId, levelNames)
    return saved()
  },
)

export const saveQuotationList = command(
  inventoryProgram,
  { ...ofTeam, list: listOf('报价单', importedQuotation) },
  async ({ db }, { teamId, list }) => {
    await lockInventory(db, teamId)
    await saveQuotations(db, teamId, list)
    return saved()
  },
)

const salesOf = (kind: 'so' | 'sd', label: string) =>
  command(inventoryProgram, { ...ofTeam, list: listOf(label, importedSale) }, async ({ db }, { teamId, list }) => {
    await lockInventory(db, teamId)
    await saveSales(db, teamId, kind, list)
    return saved()
  })
export const saveOrderList = salesOf('so', '销售订单')
export const saveDeliveryList = salesOf('sd', '销售出库单')

/** Deletes documents by their numbers, after the inventory program has deleted them. */
const remove = command(
  inventoryProgram,
  { ...ofTeam, quotations: numbers, orders: numbers, deliveries: numbers },
  async ({ db }, { teamId, quotations, orders, deliveries }) => {
    await lockInventory(db, teamId)
    const isOver = and(eq(quotation.teamId, teamId), inArray(quotation.quoNo, quotations))
    const over = await db.select({ quoId: quotation.quoId }).from(quotation).where(isOver)
    await removeQuotations(
      db,
      teamId,
      over.map(({ quoId }) => quoId),
    )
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
  async ({ db }, { teamId, ...asked }) => {
    await requireInventoryTeam(db, teamId)
    return { list: await pageOfInventoryCustomers(db, teamId, { keyword: '', ...asked }) }
  },
)
