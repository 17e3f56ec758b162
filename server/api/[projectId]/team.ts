/*
 * Creates teams and manages what belongs to the team itself: name, printers, roles, administrator
 * and its end. Guards decide who may call: signed-in people create teams, those with the link see
 * a preview, members handle printers, and the administrator does the rest. Handing over or
 * dissolving a team first passes keepDemoTeam. Changes to members go through updateMember, while
 * the team's own row is updated here.
 */
import { and, desc, eq, ne, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { maxPrinters, printerIdsOf } from '../../../rules/printers'
import { creationRefusal, newMemberPermits, ordinaryRole, products } from '../../../products'
import { companiesOf } from '../../domain/companies'
import type { Database } from '../../database'
import { isVisitor } from '../../calls/allowance'
import type { Call } from '../../calls/call'
import { command, deleted, outsideTransaction, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import {
  administrator,
  anyMember,
  findTeamAndMember,
  anyoneWithTeamLink,
  signedIn,
  type Team,
} from '../../calls/guards'
import { isInTeam, refuseSamplePeople, requireMember, updateMember } from '../../domain/members'
import { notifyOfKeptForms } from '../../domain/flow/leaving'
import { startTeam } from '../../domain/newTeam'
import { bindPrinter } from '../../external/printers'
import { canSendTextMessages } from '../../external/textMessages'
import { refuse, refuseAccess } from '../../calls/refusal'
import { account } from '../../tables/people'
import { team as teams, teamApply, teamMember } from '../../tables/teams'
import { readTeam } from '../../domain/teamRecord'

const teamName = fields.requiredText('团队名称', 50)

/**
 * Asks only for a signed-in caller, not for a member; readTeam gets the call along with the id.
 */
export const getInfo = query(signedIn, { teamId: fields.id }, ({ db, call }, { teamId }) => readTeam(db, call, teamId))

/** Creates a team with the caller as administrator, who must have a phone number if this server can verify it. */
export const create = command(
  signedIn,
  { teamName, coId: fields.optionalId },
  async ({ db, userId, call }, { teamName, coId }) => {
    // Yields a message if teams of this product can't be created this way, otherwise nothing.
    const refusal = creationRefusal(call.projectId!)
    if (refusal) refuse(refusal)
    const [person] = await db.select().from(account).where(eq(account.userId, userId))
    if (!person!.mobile && canSendTextMessages(call.isLocal)) refuse('请绑定手机号', 'mobile')
    // The company is optional, but a given one must be among the caller's own, or a team could be
    // attached to any company by its id.
    if (coId && !(await companiesOf(db, userId)).some((company) => company.coId === coId)) refuse('请选择您所在的公司')
    const values = { projectId: call.projectId!, teamName, coId, adminId: userId }
    const { teamId } = await startTeam(db, values, person!.userName)
    return { teamId }
  },
)

export const updateTeamName = overwrite(administrator, { teamName }, async ({ db, team }, { teamName }) => {
  await db.update(teams).set({ teamName }).where(eq(teams.teamId, team.teamId))
  return saved()
})

/**
 * Refuses the call if a visitor of a public demo would take the team away from others. Former members count, too:
 * otherwise, a visitor could first remove everybody.
 */
async function keepDemoTeam(db: Database, call: Call, { teamId }: Team) {
  if (!isVisitor(call)) return
  const others = and(eq(teamMember.teamId, teamId), ne(teamMember.userId, call.userId!))
  if (await db.$count(teamMember, others)) refuse('演示团队供大家试用，不能解散或转让')
}

/** Dissolves the team. Its records are kept, but nobody can open them any more. */
export const setUnValue = overwrite(administrator, {}, async ({ db, call, team }) => {
  // Has to come before the update, as it ends the call with a refusal.
  await keepDemoTeam(db, call, team)
  await db.update(teams).set({ ifValue: 'N' }).where(eq(teams.teamId, team.teamId))
})

/** Binds a printer to the team, by its number and key from the nameplate. */
export const addYmPrinter = outsideTransaction(
  anyMember,
  {
    ymPrinterId: v.pipe(fields.requiredText('制造编号', 50), v.regex(/^[^,]*$/, '制造编号不正确')),
    ymPrinterKey: fields.requiredText('校验码', 50),
  },
  async ({ inDatabase, call, team: { teamId } }, { ymPrinterId, ymPrinterKey }) => {
    // The printer service comes first and outside the transaction: if it refuses the number or
    // key, the team stays unchanged, and no row is locked while waiting for it.
    await bindPrinter(ymPrinterId, ymPrinterKey, call.isLocal)
    await inDatabase(async (db) => {
      // Reads the team again under a lock. Otherwise, two bindings at once could start from the
      // same list, and the later one would overwrite the other's printer.
      const [team] = await db.select().from(teams).where(eq(teams.teamId, teamId)).for('update')
      const printers = printerIdsOf(team!)
      if (printers.includes(ymPrinterId)) refuse('这台打印机已经绑定')
      if (printers.length >= maxPrinters) refuse(`最多绑定${maxPrinters}台打印机`)
      // All numbers share one column, separated by commas, which is why the form refuses a comma
      // within a number. With 'A,B' stored, binding C writes 'A,B,C'.
      await db
        .update(teams)
        .set({ ymPrinterId: [...printers, ymPrinterId].join(',') })
        .where(eq(teams.teamId, teamId))
    })
    return saved(null, '绑定成功')
  },
)

export const deleteYmPrinter = command(
  anyMember,
  { ymPrinterId: fields.requiredText('制造编号', 50) },
  async ({ db, team }, { ymPrinterId }) => {
    // The database computes the new list within the update itself, so no earlier read can be out
    // of date. Removing 2 from '1,2,3' leaves '1,3'; a number that isn't in the list changes
    // nothing.
    const others = sql`array_to_string(array_remove(string_to_array(${teams.ymPrinterId}, ','), ${ymPrinterId}), ',')`
    await db.update(teams).set({ ymPrinterId: others }).where(eq(teams.teamId, team.teamId))
    return deleted()
  },
)

/** The team as shown to people who have its link, before they join. */
export const getInfoForApply = query(anyoneWithTeamLink, {}, async ({ db, userId, team, member }, { teamId }) => {
  const { teamName, imgUrl, adminId, settings } = team
  // The team only has the administrator's id; the name to show is in their member row.
  const administrator = await findTeamAndMember(db, teamId, adminId)
  // People can apply more than once, so the highest id picks the latest application. Without any,
  // this is undefined.
  const [application] = await db
    .select({ status: teamApply.status, userName: teamApply.userName, remark: teamApply.remark })
    .from(teamApply)
    .where(and(eq(teamApply.teamId, teamId), eq(teamApply.userId, userId)))
    .orderBy(desc(teamApply.applyId))
    .limit(1)
  // Applying counts as enabled unless the settings say otherwise. A caller without a member row is
  // reported as 'N'.
  return {
    team: {
      teamName,
      imgUrl,
      adminName: administrator!.member!.userName,
      ifEnableApply: settings.ifEnableApply ?? 'Y',
    },
    teamUser: { ifValue: member?.ifValue ?? 'N' },
    /** The caller's latest application, unless it was approved. */
    application: application?.status === 'approved' ? undefined : application,
  }
})

export const getGroupList = query(anyMember, {}, async ({ db }, { teamId }) => {
  // Groups exist only as names in the member rows, so the list is made of the distinct ones. An
  // empty name means no group.
  const groups = await db
    .selectDistinct({ groupName: teamMember.groupName })
    .from(teamMember)
    .where(and(isInTeam(teamId), ne(teamMember.groupName, '')))
    .orderBy(teamMember.groupName)
  return groups.map(({ groupName }) => groupName)
})

/** Gives a member the product's higher role, such as supervisor. */
export const changeCharge = command(
  administrator,
  { chargeId: fields.optionalId, userId: fields.optionalId },
  ({ db, team }, { chargeId, userId }) =>
    updateMember(db, team, chargeId ?? userId ?? refuse('请选择成员'), { role: products[team.projectId]!.roles[0] }),
)

/**
 * Counterpart of changeCharge: puts the member back to the product's ordinary role.
 */
export const changeNormal = command(administrator, { userId: fields.id }, ({ db, team }, { userId }) =>
  updateMember(db, team, userId, { role: ordinaryRole(products[team.projectId]!) }),
)

/** Makes another member the administrator. The former administrator gets the higher role, such as supervisor. */
export const changeAdmin = command(
  administrator,
  { adminId: fields.id },
  async ({ db, call, team, member }, { teamId, adminId }) => {
    if (adminId === member.userId) refuse('您已经是管理员了')
    await keepDemoTeam(db, call, team)
    // The new administrator has to be a member of this team, and not one of its sample people,
    // before anything is written.
    await requireMember(db, team, adminId)
    await refuseSamplePeople(db, team, [adminId])
    // The condition on the present administrator guards against two transfers at once: the second
    // finds that the caller no longer holds the post, changes no row and is refused below.
    const handedOver = await db
      .update(teams)
      .set({ adminId })
      .where(and(eq(teams.teamId, teamId), eq(teams.adminId, member.userId)))
      .returning({ teamId: teams.teamId })
    if (!handedOver.length) refuseAccess()
    const product = products[team.projectId]!
    const role = product.roles[0]
    // The former administrator continues as a member with the first role of the product, and their
    // permits are replaced by those that a new member in this role gets.
    await updateMember(db, team, member.userId, { role, permitActs: [...newMemberPermits(product, role)] })
    // The text that comes back from the notification becomes the message of the answer.
    return saved(null, await notifyOfKeptForms(db, team, member, adminId))
  },
)
