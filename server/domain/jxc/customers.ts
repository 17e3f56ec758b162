import { and, asc, desc, eq, notInArray, sql } from 'drizzle-orm'
import type { Membership, Team } from '../../calls/guards'
import { refuse, refuseAccess } from '../../calls/refusal'
import { isWithinDemoLimits } from '../../calls/samplePeople'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import { crmRecord } from '../../tables/crm'
import { inventoryCustomer, inventoryLevel, inventorySale } from '../../tables/jxc'
import { team as teams, teamMember } from '../../tables/teams'
import { visibleTo } from '../crm/records'
import { isInTeam } from '../members'
import { contains, orEmpty } from '../../database/sqlText'

/**
 * The inventory team to which a CRM team is bound, or undefined. A CRM team of the sample company can't read the
 * inventory of real companies.
 */
export async function boundInventoryTeamId(db: Database, { adminId, settings }: Team) {
  const jxcTeamId = String(settings.jxcTeamId ?? '')
  if (!jxcTeamId) return undefined
  const [inventory] = await db
    .select({ teamId: teams.teamId })
    .from(teams)
    .where(and(eq(teams.teamId, jxcTeamId), eq(teams.ifValue, 'Y'), isWithinDemoLimits(sql`${adminId}`, teams.adminId)))
  return inventory?.teamId
}

export const requireBoundInventoryTeamId = async (db: Database, team: Team) =>
  (await boundInventoryTeamId(db, team)) ?? refuse('请先绑定进销存团队')

export function pageOfInventoryCustomers(
  db: Database,
  teamId: string,
  { keyword, page, rows }: Paging & { keyword: string },
) {
  const { cusId, cusNo, cusName, mobile, tel } = inventoryCustomer
  return db
    .select({
      cusId,
      cusNo,
      cusName,
      mobile,
      tel,
      levelName: orEmpty(inventoryLevel.levelName),
      salesId: orEmpty(inventoryCustomer.salesId),
      salesName: orEmpty(teamMember.userName),
    })
    .from(inventoryCustomer)
    .leftJoin(inventoryLevel, eq(inventoryLevel.levelId, inventoryCustomer.levelId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, teamId), eq(teamMember.userId, inventoryCustomer.salesId)))
    .where(and(eq(inventoryCustomer.teamId, teamId), contains(keyword, cusNo, cusName, mobile, tel)))
    .orderBy(asc(cusNo), asc(cusId))
    .limit(rows)
    .offset((page - 1) * rows)
}

export const inventoryCustomerLevels = (db: Database, teamId: string) =>
  db
    .select({ levelId: inventoryLevel.levelId, levelName: inventoryLevel.levelName })
    .from(inventoryLevel)
    .where(eq(inventoryLevel.teamId, teamId))
    .orderBy(asc(inventoryLevel.sort), asc(inventoryLevel.levelId))

/** Unlinks CRM customers from the customers of inventory teams to which their team was bound earlier. */
export const unlinkOtherInventories = (db: Database, { teamId }: Team, inventoryTeamId: string) =>
  db
    .update(crmRecord)
    .set({ jxcCusId: null })
    .where(
      and(
        eq(crmRecord.teamId, teamId),
        notInArray(
          crmRecord.jxcCusId,
          db
            .select({ cusId: inventoryCustomer.cusId })
            .from(inventoryCustomer)
            .where(eq(inventoryCustomer.teamId, inventoryTeamId)),
        ),
      ),
    )

/**
 * Refuses the call unless the inventory team has this customer and the member may link a CRM record to it. If the
 * customer is linked already, the member must be allowed to see one of the linked records: the link shows the
 * customer's orders.
 */
export async function requireLinkableCustomer(db: Database, membership: Membership, cusId: string) {
  const { team } = membership
  const isThere = and(
    eq(inventoryCustomer.cusId, cusId),
    eq(inventoryCustomer.teamId, await requireBoundInventoryTeamId(db, team)),
  )
  // Locks the customer, so that of two simultaneous calls the second one sees the link that the first has made.
  const [found] = await db.select().from(inventoryCustomer).where(isThere).for('update')
  if (!found) refuse('进销存中没有这个客户')
  const isLinked = and(eq(crmRecord.teamId, team.teamId), eq(crmRecord.jxcCusId, cusId))
  if (!(await db.$count(crmRecord, isLinked))) return
  if (!(await db.$count(crmRecord, and(isLinked, visibleTo(membership)))))
    refuse('同事已关联了这个进销存客户，你无权再关联')
}

export async function addInventoryCustomer(db: Database, customer: typeof inventoryCustomer.$inferInsert) {
  const { teamId, cusNo, salesId, levelId } = customer
  // Locks the team: otherwise a simultaneous call could add a customer with the same number.
  await db.select({ teamId: teams.teamId }).from(teams).where(eq(teams.teamId, teamId)).for('update')
  const another = and(eq(inventoryCustomer.teamId, teamId), eq(inventoryCustomer.cusNo, cusNo))
  if (await db.$count(inventoryCustomer, another)) refuse(`进销存中已有编号“${cusNo}”`, 'cusNo')
  const isSales = salesId && and(isInTeam(teamId), eq(teamMember.userId, salesId))
  if (isSales && !(await db.$count(teamMember, isSales))) refuse('该业务员不在进销存团队中', 'salesId')
  const isLevel = levelId && and(eq(inventoryLevel.teamId, teamId), eq(inventoryLevel.levelId, levelId))
  if (isLevel && !(await db.$count(inventoryLevel, isLevel))) refuse('进销存中没有这个等级', 'levelId')
  const [added] = await db.insert(inventoryCustomer).values(customer).returning({ cusId: inventoryCustomer.cusId })
  return added!.cusId
}

/** Orders ("so") or deliveries ("sd") of an inventory customer, for members who see a CRM record linked to it. */
export async function pageOfInventorySales(
  db: Database,
  membership: Membership,
  kind: 'so' | 'sd',
  { cusId, page, rows }: Paging & { cusId: string },
) {
  if (!(await db.$count(crmRecord, and(eq(crmRecord.jxcCusId, cusId), visibleTo(membership))))) refuseAccess()
  const teamId = await requireBoundInventoryTeamId(db, membership.team)
  const matches = and(eq(inventorySale.cusId, cusId), eq(inventorySale.kind, kind), eq(inventorySale.teamId, teamId))
  const sales = await db
    .select()
    .from(inventorySale)
    .where(matches)
    .orderBy(desc(inventorySale.docDate), desc(inventorySale.docId))
    .limit(rows)
    .offset((page - 1) * rows)
  const [totals] = await db
    .select({ sum: sql<string>`coalesce(sum(${inventorySale.taxAmt}), 0)::text` })
    .from(inventorySale)
    .where(matches)
  return { sales, ...totals! }
}
