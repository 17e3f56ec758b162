import { and, eq, inArray, ne, not, or, sql } from 'drizzle-orm'
import { alias, type PgColumn, type PgUpdateSetSource } from 'drizzle-orm/pg-core'
import { isAssignableRole, newMemberPermits, ordinaryRole, products } from '../../products'
import { formatDate } from '../../rules/dates'
import type { Database } from '../database'
import type { Membership, Team } from '../calls/guards'
import { asInserted, orEmpty } from '../database/sqlText'
import { withdrawNotices } from '../external/notices'
import { initialsOf } from './people'
import { refuse } from '../calls/refusal'
import { isWithinDemoLimits } from '../calls/samplePeople'
import { localTimeOf } from './teamRecord'
import { account } from '../tables/people'
import { team as teams, teamApply, teamMember } from '../tables/teams'

const supervisor = alias(teamMember, 'supervisor')

/** The last four digits of the phone number, which tell people with the same name apart. */
export const phoneEnd = sql<string>`right(${account.mobile}, 4)`

/**
 * Selects members with the columns that member lists and pickers show. Callers add a `where` and an order. `mobile` is
 * only the end of the phone number, unless the list shows whole numbers.
 */
export const selectMembers = (db: Database, { showsNumbers = false } = {}) =>
  db
    .select({
      userId: teamMember.userId,
      userName: teamMember.userName,
      yjm: teamMember.yjm,
      role: sql<string>`case when ${teams.adminId} = ${teamMember.userId} then '管理员' else ${teamMember.role} end`,
      groupName: teamMember.groupName,
      ifValue: teamMember.ifValue,
      outBy: teamMember.outBy,
      mobile: showsNumbers ? sql<string>`${account.mobile}` : phoneEnd,
      avatarUrl: account.avatarUrl,
      smallAvatarUrl: account.smallAvatarUrl,
      supervisorUserId: orEmpty(supervisor.userId),
      supervisorUserName: orEmpty(supervisor.userName),
    })
    .from(teamMember)
    .innerJoin(teams, eq(teams.teamId, teamMember.teamId))
    .innerJoin(account, eq(account.userId, teamMember.userId))
    .leftJoin(
      supervisor,
      and(
        eq(supervisor.teamId, teamMember.teamId),
        eq(supervisor.userId, teamMember.supervisorUserId),
        eq(supervisor.ifValue, 'Y'),
      ),
    )

/** Current members of a team, with the fields that every member may see. */
export const selectCurrentMembers = (db: Database, teamId: string, userIds?: readonly string[]) =>
  db
    .select({
      userId: teamMember.userId,
      userName: teamMember.userName,
      yjm: teamMember.yjm,
      avatarUrl: account.avatarUrl,
      smallAvatarUrl: account.smallAvatarUrl,
    })
    .from(teamMember)
    .innerJoin(account, eq(account.userId, teamMember.userId))
    .where(and(isInTeam(teamId), userIds && inArray(teamMember.userId, [...userIds])))

/** Returns the current members among these people, in the given order. */
export async function currentMembersAmong(db: Database, teamId: string, userIds: readonly string[]) {
  if (!userIds.length) return []
  const found = await selectCurrentMembers(db, teamId, userIds)
  return userIds.flatMap((userId) => found.find((one) => one.userId === userId) ?? [])
}

/** Ids of the current members among these people, without the caller: nobody is notified of their own action. */
export async function otherMemberIdsAmong(db: Database, { team, member }: Membership, userIds: readonly string[]) {
  const people = await currentMembersAmong(db, team.teamId, userIds)
  return people.map(({ userId }) => userId).filter((userId) => userId !== member.userId)
}

/** Condition for the administrator and the supervisors. */
export const isSupervisorIn = ({ adminId }: Team) => or(eq(teamMember.userId, adminId), eq(teamMember.role, '主管'))

/** Ids of the administrator and the supervisors, without the caller. */
export async function otherSupervisorIds(db: Database, { team, member }: Membership) {
  const found = await db
    .select({ userId: teamMember.userId })
    .from(teamMember)
    .where(and(isInTeam(team.teamId), ne(teamMember.userId, member.userId), isSupervisorIn(team)))
  return found.map(({ userId }) => userId)
}

/** Returns a function that finds the name of a current or former member by id. */
export async function memberNameFinder(db: Database, teamId: string, userIds: readonly string[]) {
  const found = await db
    .select({ userId: teamMember.userId, userName: teamMember.userName })
    .from(teamMember)
    .where(and(eq(teamMember.teamId, teamId), inArray(teamMember.userId, [...userIds])))
  return (userId: string) => found.find((one) => one.userId === userId)?.userName ?? ''
}

/** Condition for current members. Former members keep their rows, so that old records have their names. */
export const isInTeam = (teamId: string | PgColumn) => and(eq(teamMember.teamId, teamId), eq(teamMember.ifValue, 'Y'))

/** Condition for this person's row in the team, even if they have left it. */
export const isThisMember = (teamId: string, userId: string) =>
  and(eq(teamMember.teamId, teamId), eq(teamMember.userId, userId))

/** Changes the row of an active member. Refuses the call if this person isn't one. */
export async function updateMember(
  db: Database,
  team: Team,
  userId: string,
  values: PgUpdateSetSource<typeof teamMember>,
) {
  const changed = await db
    .update(teamMember)
    .set(values)
    .where(and(isInTeam(team.teamId), eq(teamMember.userId, userId)))
    .returning({ userId: teamMember.userId })
  if (!changed.length) refuse('该用户已不是团队成员')
}

/** Refuses the call unless this is an active member. Locks the row, so that nobody removes the member meanwhile. */
export async function requireMember(db: Database, team: Team, userId: string) {
  const [member] = await db
    .select({ userId: teamMember.userId })
    .from(teamMember)
    .where(and(isInTeam(team.teamId), eq(teamMember.userId, userId)))
    .for('update')
  if (!member) refuse('该用户已不是团队成员')
}

/** Refuses to add people of the sample company to a team of real people. */
export async function refuseSamplePeople(db: Database, team: Team, userIds: readonly string[]) {
  const isRefused = not(isWithinDemoLimits(account.userId, sql`${team.adminId}`))
  if (await db.$count(account, and(inArray(account.userId, [...userIds]), isRefused))) {
    refuse('演示帐号只能用于示例公司，不能加入这个团队')
  }
}

/** Column values for a member's name: the name itself, and the initials by which lists are sorted. */
export const withInitials = (userName: string) => ({ userName, yjm: initialsOf(userName) })

/** Adds today, in the team's time zone, to the days on which the member left or came back. */
const leftAndBackToday = (team: Team) =>
  sql<string[]>`${teamMember.leftAndBack} || to_jsonb(${formatDate(localTimeOf(team))}::text)`

/** Column values that make a former member active again, and change nothing for an active one. */
export const readmissionValues = (team: Team) =>
  ({
    ifValue: 'Y',
    outBy: null,
    leftAndBack: sql`case ${teamMember.ifValue}
      when 'N' then ${leftAndBackToday(team)} else ${teamMember.leftAndBack} end`,
  }) as const

interface NewMember {
  userId: string
  userName: string
  /** By default, the product's ordinary role. */
  role?: string
  groupName?: string
}

/**
 * Adds a member. A former member gets the rights of a new one, not the earlier ones. Active members stay as they are.
 */
export const addMember = (db: Database, team: Team, one: NewMember) => addMembers(db, team, [one])

export async function addMembers(db: Database, team: Team, people: readonly NewMember[]) {
  if (!people.length) return
  const userIds = people.map(({ userId }) => userId)
  await refuseSamplePeople(db, team, userIds)
  const product = products[team.projectId]!
  const rows = people.map(({ userId, userName, role, groupName = '' }) => {
    const given = role || ordinaryRole(product)
    if (!isAssignableRole(product, given)) refuse('请选择角色')
    return {
      teamId: team.teamId,
      userId,
      ...withInitials(userName),
      role: given,
      groupName,
      permitActs: [...newMemberPermits(product, given)],
      permitUserIds: [],
      ifHidden: 'N' as const,
    }
  })
  const { userName, yjm, role, groupName, permitActs, permitUserIds, ifHidden } = teamMember
  await db
    .insert(teamMember)
    .values(rows)
    .onConflictDoUpdate({
      target: [teamMember.teamId, teamMember.userId],
      set: {
        ...asInserted(userName, yjm, role, groupName, permitActs, permitUserIds, ifHidden),
        ...readmissionValues(team),
      },
      setWhere: eq(teamMember.ifValue, 'N'),
    })
  await approveApplicationsToJoin(db, team.teamId, userIds)
}

/**
 * Marks these people's applications to join the team as approved, even rejected ones: they have become members in
 * another way.
 */
export const approveApplicationsToJoin = (db: Database, teamId: string, userIds: string[]) =>
  db
    .update(teamApply)
    .set({ status: 'approved', decidedAt: sql`localtimestamp` })
    .where(and(eq(teamApply.teamId, teamId), inArray(teamApply.userId, userIds), ne(teamApply.status, 'approved')))

/** Ends a membership. The row stays, so that records keep the name of who wrote them. */
export async function endMembership(db: Database, team: Team, userId: string, outBy: 'self' | 'administrator') {
  await updateMember(db, team, userId, { ifValue: 'N', outBy, leftAndBack: leftAndBackToday(team) })
  // Reads the administrator only after the update: this member may have become the administrator while the update
  // waited for a lock.
  const [current] = await db.select({ adminId: teams.adminId }).from(teams).where(eq(teams.teamId, team.teamId))
  if (current!.adminId === userId) refuse('管理员不能退出团队，请先转让管理员或解散团队')
  await withdrawNotices(db, team.teamId, userId)
}
