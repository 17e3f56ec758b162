/*
 * Serves the membership of a team, from listing people and deciding on applications to leaving,
 * readmission, permits and import from another team. Each endpoint combines a guard, its fields
 * and a handler, and the guard supplies the team and member that the handler relies on. People
 * enter through addMember, whether they join at once, are approved or are imported; setValue
 * instead revives an existing row. They leave through endMembership, and who ended it later
 * decides whether apply lets them back without approval. An application is decided only while it
 * is pending, which decide enforces for approve and reject.
 */
import { and, asc, eq, ne, sql } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import { allPermitsOf, permitCatalogue, products } from '../../../products'
import type { YesNo } from '../../database/columns'
import type { Database } from '../../database'
import { Answer, command, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import {
  administrator,
  anyMember,
  findTeamAndMember,
  findTeamAndCaller,
  anyoneWithTeamLink,
  hasAllPermits,
  isAdministrator,
  isSupervisor,
  permitsOf,
  recordGuard,
  type Team,
} from '../../calls/guards'
import { notifyOfFormerApprover } from '../../domain/flow/leaving'
import {
  addMember,
  readmissionValues,
  endMembership,
  isInTeam,
  isThisMember,
  phoneEnd,
  withInitials,
  refuseSamplePeople,
  selectMembers,
  approveApplicationsToJoin,
  updateMember,
} from '../../domain/members'
import { notify } from '../../external/notices'
import { canSendTextMessages } from '../../external/textMessages'
import { refuse, refuseAccess } from '../../calls/refusal'
import { isWithinDemoLimits } from '../../calls/samplePeople'
import { settings } from '../../settings'
import { account } from '../../tables/people'
import { team as teams, teamApply, teamMember } from '../../tables/teams'
import { settingsOf } from '../../domain/teamRecord'

const name = fields.requiredText('名称', 50)
const groupName = fields.text('分组', 50)

/**
 * Current members or, with `ifValue: 'N'`, former ones. The administrator comes first, then supervisors, then the others
 * by their initials.
 */
export const getList = query(
  anyMember,
  { ifValue: v.optional(fields.yesNo, 'Y') },
  async ({ db, ...membership }, { teamId, ifValue }) => {
    // Any member may list the current members, but former ones only a caller who passes
    // isSupervisor.
    if (ifValue === 'N' && !isSupervisor(membership)) refuseAccess()
    // A product without a members entry gives undefined here, so numbers stay hidden.
    const showsNumbers = ifValue === 'Y' && products[membership.team.projectId]!.members?.showsSupervisor
    // True sorts after false in PostgreSQL, so `desc` puts rows that meet a comparison first. The
    // user ID comes last to give people with equal initials a fixed order. Sorting by
    // teams.adminId requires that selectMembers joins that table.
    return selectMembers(db, { showsNumbers })
      .where(and(eq(teamMember.teamId, teamId), eq(teamMember.ifValue, ifValue)))
      .orderBy(
        sql`${teams.adminId} = ${teamMember.userId} desc, ${teamMember.role} = '主管' desc`,
        asc(teamMember.yjm),
        asc(teamMember.userId),
      )
  },
)

/**
 * Builds the answer from two lookups: selectMembers gives the columns to show, findTeamAndMember
 * the stored row from which the permits are worked out. If either finds nothing, the request is
 * refused.
 */
export const getInfo = query(anyMember, { userId: fields.id }, async ({ db, team }, { teamId, userId }) => {
  const [shown] = await selectMembers(db).where(isThisMember(teamId, userId))
  const found = await findTeamAndMember(db, teamId, userId)
  if (!shown || !found?.member) refuse('该用户不是团队成员')
  // Pairs the team with the row of the person shown, not the caller's, because permitsOf and
  // hasAllPermits judge whoever is in the membership.
  const membership = { team, member: found.member }
  // Without an argument, join puts commas between the permits, which is the form that grant splits
  // again.
  const permitAct = permitsOf(membership).join()
  const member = {
    ...shown,
    permitUserIds: found.member.permitUserIds.join(),
    permitAct,
    permitActIdList: hasAllPermits(membership) ? 'all' : permitAct,
  }
  return new Answer(member, '', products[team.projectId]!.members?.flatReply ? member : {})
})

/** Pending applications for membership. Only the administrator gets any. */
export const getApplyList = query(anyMember, {}, async ({ db, ...membership }, { teamId }) => {
  // Other members get an empty list, not a refusal.
  if (!isAdministrator(membership)) return []
  return db
    .select({
      applyId: teamApply.applyId,
      userName: teamApply.userName,
      mobile: teamApply.mobile,
      remark: teamApply.remark,
    })
    .from(teamApply)
    .where(and(eq(teamApply.teamId, teamId), eq(teamApply.status, 'pending')))
    .orderBy(asc(teamApply.applyId))
})

/**
 * Applies for membership, or joins at once if the team allows that. Members whom the administrator has disabled must
 * always apply.
 */
export const apply = command(
  anyoneWithTeamLink,
  { userName: fields.requiredText('姓名', 50), remark: fields.text('备注', 200) },
  async ({ db, userId, team, member, call }, { teamId, userName, remark }) => {
    // A former member also has a row here, so its mere presence must not stop the application.
    if (member?.ifValue === 'Y') refuse('你已经是该团队的成员')
    const [person] = await db.select({ mobile: account.mobile }).from(account).where(eq(account.userId, userId))
    // A phone number is demanded only where the server can send text messages. Elsewhere the
    // application goes on without one.
    if (!person!.mobile && canSendTextMessages(call.isLocal)) refuse('请输入姓名和手机号')

    // Somebody who was never in the team has no outBy, so the comparison holds and joining at once
    // is possible.
    if (settingsOf(team).ifEnableApply === 'N' && member?.outBy !== 'administrator') {
      await addMember(db, team, { userId, userName })
      return { ifJoined: 'Y', ifNoticed: 'N' } as Outcome
    }
    const application = { userName, remark, mobile: person!.mobile }
    // The upsert is aimed at pending applications: sending again before a decision overwrites
    // name, remark and number in the same row. PostgreSQL accepts it only if a unique index fits
    // the pair of team and person under that condition.
    const [saved] = await db
      .insert(teamApply)
      .values({ teamId, userId, ...application })
      .onConflictDoUpdate({
        target: [teamApply.teamId, teamApply.userId],
        targetWhere: eq(teamApply.status, 'pending'),
        set: application,
      })
      // PostgreSQL sets `xmax` when a row is updated.
      .returning({ isNew: sql<boolean>`xmax = 0` })
    const page = `/${team.projectId}/user/approve?teamId=${teamId}`
    const notice = { text: `${userName}申请加入${team.teamName}`, page }
    // Somebody who sends an application again and again must not flood the administrator with notices.
    if (saved!.isNew) await notify(db, [team.adminId], notice)
    // Tells whether notices are set up, not whether one was sent just now: a repeated application
    // gets the same answer.
    return { ifJoined: 'N', ifNoticed: settings.notices.address ? 'Y' : 'N' } as Outcome
  },
)

/**
 * Both branches of apply answer in this shape, so ifJoined alone tells joining from applying.
 */
interface Outcome {
  ifJoined: YesNo
  /**
   * Whether notices are set up on this server. If so, the administrator is notified of the application, and later the
   * applicant of the decision.
   */
  ifNoticed: YesNo
}

/**
 * Takes an applyId, demands the administrator and hands the matching application to approve and
 * reject as record.
 */
const applicationToDecide = recordGuard(teamApply, 'applyId', administrator)

/**
 * Accepts an application. The status changes first, so that a second decision stops in decide
 * before anybody is added or notified.
 */
export const approve = command(
  applicationToDecide,
  { userName: fields.text('名称', 50), role: fields.text('角色', 20), groupName },
  async ({ db, team, member, record }, { userName, role, groupName }) => {
    await decide(db, record, 'approved', member.userId)
    // A name left empty falls back to the one in the application.
    await addMember(db, team, { userId: record.userId, userName: userName || record.userName, role, groupName })
    const page = `/${team.projectId}/home/main?teamId=${team.teamId}`
    await notify(db, [record.userId], { text: `您已加入${team.teamName}`, page })
  },
)

/**
 * Turns an application down. The notice links to the page for applying, not to the team's home
 * page as after an approval.
 */
export const reject = command(applicationToDecide, {}, async ({ db, team, member, record }) => {
  await decide(db, record, 'rejected', member.userId)
  const page = `/${team.projectId}/user/apply?teamId=${team.teamId}`
  await notify(db, [record.userId], { text: `您加入${team.teamName}的申请未通过`, page })
})

/**
 * Records the decision, who made it and when. The test for pending is part of the update itself,
 * so if two requests arrive together, only one finds a row to change and the other is refused.
 */
async function decide(
  db: Database,
  { applyId }: { applyId: string },
  status: 'approved' | 'rejected',
  decidedBy: string,
) {
  const decided = await db
    .update(teamApply)
    .set({ status, decidedBy, decidedAt: sql`localtimestamp` })
    .where(and(eq(teamApply.applyId, applyId), eq(teamApply.status, 'pending')))
    .returning({ applyId: teamApply.applyId })
  if (!decided.length) refuse('该申请已处理')
}

/**
 * Ends the caller's own membership. Passing 'self' keeps the way back open: apply insists on an
 * application only after a removal by the administrator or if the team demands one from everybody.
 */
export const exit = command(anyMember, {}, async ({ db, team, member }) => {
  await endMembership(db, team, member.userId, 'self')
  await notifyOfFormerApprover(db, team, member.userId)
})

/** Disables a member. Only the administrator can let that person into the team again. */
export const setUnValue = overwrite(administrator, { userId: fields.id }, async ({ db, team }, { userId }) => {
  // This is the value that apply looks for in outBy.
  await endMembership(db, team, userId, 'administrator')
  await notifyOfFormerApprover(db, team, userId)
})

/** Enables a former member again, with their former role and rights. */
export const setValue = overwrite(administrator, { userId: fields.id }, async ({ db, team }, { teamId, userId }) => {
  // Must come before the update, so that a refusal leaves the membership as it was.
  await refuseSamplePeople(db, team, [userId])
  const enabled = await db
    .update(teamMember)
    .set(readmissionValues(team))
    .where(isThisMember(teamId, userId))
    .returning({ userId: teamMember.userId })
  // No row matches if the person has never belonged to the team; this call doesn't create
  // memberships.
  if (!enabled.length) refuse('该用户不是团队成员')
  // Settles an application that the person may have sent in the meantime, which would otherwise
  // stay in the administrator's list.
  await approveApplicationsToJoin(db, teamId, [userId])
})

/**
 * The initials are stored along with the name. Since getList sorts by them, a name changed alone
 * would keep its old place.
 */
export const updateUserName = overwrite(
  administrator,
  { userId: fields.id, userName: name },
  ({ db, team }, { userId, userName }) => updateMember(db, team, userId, withInitials(userName)),
)

export const updateGroupName = overwrite(
  administrator,
  { userId: fields.id, groupName },
  ({ db, team }, { userId, groupName }) => updateMember(db, team, userId, { groupName }),
)

/** The rights that can be granted in the team's product. */
export const getSysPermitActList = query(anyMember, {}, async ({ team }) => permitCatalogue(products[team.projectId]!))

/**
 * Permits separated by commas. The two endpoints below differ only in the name under which they
 * take this text.
 */
const permits = fields.text('权限', 5000)

export const updatePermitActIdList = overwrite(
  administrator,
  { userId: fields.id, permitActIdList: permits },
  ({ db, team }, { userId, permitActIdList }) => grant(db, team, userId, permitActIdList),
)

export const updatePermitAct = overwrite(
  administrator,
  { userId: fields.id, permitAct: permits },
  ({ db, team }, { userId, permitAct }) => grant(db, team, userId, permitAct),
)

/**
 * Replaces the member's permits with the requested ones. Nothing is merged: a permit missing from
 * the text is withdrawn.
 */
async function grant(db: Database, team: Team, userId: string, permits: string) {
  const { member } = (await findTeamAndMember(db, team.teamId, userId))!
  // A permit is known if the product offers it or the member already holds it, so one that has
  // left the catalogue survives saving but can't be newly granted. If the product offers a and b
  // and the member holds x, then "a,x,y,a" becomes a and x.
  const known = new Set([...allPermitsOf(products[team.projectId]!), ...(member?.permitActs ?? [])])
  const permitActs = [...new Set(permits.split(','))].filter((permit) => known.has(permit))
  await updateMember(db, team, userId, { permitActs })
  return saved()
}

/**
 * Members of another team to which the caller belongs. `ifJoin` tells whether they are in this team, too; those who
 * aren't come first.
 */
export const getUserList = query(
  administrator,
  { fromTeamId: fields.id },
  async ({ db, member }, { teamId, fromTeamId }) => {
    // The guard covers only teamId, so the caller's place in the other team is checked here. Both
    // that team and the membership must be active.
    const from = await findTeamAndCaller(db, fromTeamId, member.userId)
    if (from?.team.ifValue !== 'Y' || from.member?.ifValue !== 'Y') refuse('你不是该团队的成员')
    // The table appears twice: for people of the other team, and as joined for their rows in this
    // one. The left join keeps those who have no such row.
    const joined = alias(teamMember, 'joined')
    // No row gives null, which becomes 'N'; a former member's row holds 'N' already. As 'N' sorts
    // before 'Y', ascending order puts the people to import first.
    const ifJoin = sql<YesNo>`coalesce(${joined.ifValue}, 'N')`
    return db
      .select({
        userId: teamMember.userId,
        userName: teamMember.userName,
        groupName: teamMember.groupName,
        mobile: phoneEnd,
        ifJoin,
      })
      .from(teamMember)
      .innerJoin(account, eq(account.userId, teamMember.userId))
      .leftJoin(joined, and(eq(joined.teamId, teamId), eq(joined.userId, teamMember.userId)))
      .where(isInTeam(fromTeamId))
      .orderBy(asc(ifJoin), asc(teamMember.yjm), asc(teamMember.userId))
  },
)

/** Adds somebody who is in another team with the caller, without asking that person. */
export const importFromOtherTeam = command(
  administrator,
  { userId: fields.id, userName: name },
  async ({ db, team, member }, { userId, userName }) => {
    const caller = alias(teamMember, 'caller')
    // Looks for an active team, other than this one, in which both the caller and the person are
    // current members. The user ID comes from the request, so this is what ties the person to the
    // caller. One such team is enough.
    const [shared] = await db
      .select({ teamId: teams.teamId })
      .from(teamMember)
      .innerJoin(caller, and(eq(caller.teamId, teamMember.teamId), eq(caller.userId, member.userId)))
      .innerJoin(teams, eq(teams.teamId, teamMember.teamId))
      .where(
        and(
          eq(teamMember.userId, userId),
          ne(teamMember.teamId, team.teamId),
          eq(teamMember.ifValue, 'Y'),
          eq(caller.ifValue, 'Y'),
          eq(teams.ifValue, 'Y'),
          isWithinDemoLimits(caller.userId, teams.adminId),
        ),
      )
      .limit(1)
    if (!shared) refuse('只能导入你其他团队的成员')
    await addMember(db, team, { userId, userName })
    return saved(null, '导入成功')
  },
)
