import { and, eq, exists, inArray, or, sql, type SQL } from 'drizzle-orm'
import { currentMembersAmong } from '../members'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { mayOpenProject } from '../../../rules/proj'
import { isSupervisor, anyoneWithLinkTo, stricterGuard, recordGuard, type Member, type Team } from '../../calls/guards'
import { withoutOutdatedCheck } from '../../calls/outdated'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { project, projectBill, projectDivision, projectTask } from '../../tables/proj'
import { teamMember } from '../../tables/teams'

export type Project = typeof project.$inferSelect
export type Task = typeof projectTask.$inferSelect

/** A member of the team, or somebody from outside who has opened a link. */
export interface Visitor {
  team: Team
  member: Member | null
}

/**
 * Owner of a new task for which nobody was chosen: its creator or, in a template, "0" for nobody. Whoever begins a
 * project from the template gets these tasks.
 */
export const defaultTaskOwner = ({ ifTemplate }: Project, creatorId: string) => (ifTemplate === 'Y' ? '0' : creatorId)

export const isTeamMember = ({ member }: Visitor) => member?.ifValue === 'Y'

export const includesPerson = (userIds: PgColumn, userId: string) =>
  sql`${userIds} @> ${JSON.stringify([userId])}::jsonb`

/**
 * Condition for the team's projects and templates that this person may open. Private ones are for their owner and
 * members. If the owner has left the team, supervisors may open them, too, and choose a new owner.
 */
export function projectsVisibleTo(visitor: Visitor): SQL {
  const { team, member } = visitor
  const ofTeam = eq(project.teamId, team.teamId)
  const isPublic = eq(project.ifPrivate, 'N')
  if (!member || !isTeamMember(visitor)) return and(ofTeam, isPublic, eq(project.ifTemplate, 'N'))!
  const hasOwner = sql`exists (select from ${teamMember} where ${teamMember.teamId} = ${project.teamId}
    and ${teamMember.userId} = ${project.ownerUserId} and ${teamMember.ifValue} = 'Y')`
  return and(
    ofTeam,
    or(
      isPublic,
      eq(project.ownerUserId, member.userId),
      includesPerson(project.memberUserIds, member.userId),
      isSupervisor({ team, member }) ? sql`not ${hasOwner}` : undefined,
    ),
  )!
}

export const maySeeProject = async (db: Database, visitor: Visitor, projectId: string) =>
  (await db.$count(project, and(eq(project.projectId, projectId), projectsVisibleTo(visitor)))) > 0

/** Condition for the tasks in projects that this person may open, without those in templates. */
export const tasksVisibleTo = (db: Database, visitor: Visitor, projectId?: string) =>
  and(
    eq(projectTask.teamId, visitor.team.teamId),
    projectId ? eq(projectTask.projectId, projectId) : undefined,
    exists(
      db
        .select({ one: sql`1` })
        .from(project)
        .where(
          and(eq(project.projectId, projectTask.projectId), eq(project.ifTemplate, 'N'), projectsVisibleTo(visitor)),
        ),
    ),
  )!

/** People who may open the project by its link, even from outside the team. */
export const projectVisitor = stricterGuard(
  anyoneWithLinkTo(project, 'projectId'),
  'anyone with the link',
  ({ record, ...visitor }, db) => maySeeProject(db, visitor, record.projectId),
)
export const taskVisitor = stricterGuard(
  anyoneWithLinkTo(projectTask, 'taskId'),
  'anyone with the link',
  ({ record, ...visitor }, db) => maySeeProject(db, visitor, record.projectId),
)

/** Members who may open the project, and may therefore add tasks to it. */
export const projectReaderInTeam = stricterGuard(
  recordGuard(project, 'projectId'),
  'member who may open the project',
  ({ record, ...membership }, db) => maySeeProject(db, membership, record.projectId),
)

/**
 * True for the project's owner and for supervisors, even if they may not open the project: check `maySeeProject`, too.
 */
export const managesProject = (record: Project, { team, member }: Visitor) =>
  !!member && isTeamMember({ team, member }) && (record.ownerUserId === member.userId || isSupervisor({ team, member }))

export const projectManager = stricterGuard(
  projectReaderInTeam,
  'manager of the project',
  ({ record, ...membership }) => managesProject(record, membership),
)

/** The project's managers or, for a template, every member. */
export const projectEditor = stricterGuard(
  projectReaderInTeam,
  'manager of the project, or member for a template',
  ({ record, ...membership }) => record.ifTemplate === 'Y' || managesProject(record, membership),
)

export const divisionManager = stricterGuard(
  recordGuard(projectDivision, 'divisionId'),
  'manager of the project',
  async ({ record, ...membership }, db) => {
    const found = await findProject(db, record.projectId)
    return !!found && managesProject(found, membership) && (await maySeeProject(db, membership, record.projectId))
  },
)

/** The project with this id, or undefined if there is none. */
export const findProject = async (db: Database, projectId: string) =>
  (await db.select().from(project).where(eq(project.projectId, projectId)))[0]

/**
 * True for the task's owner and creator and for the project's members and managers, if they may open the project. Being
 * a member of the task alone isn't enough.
 */
export async function mayEditTask(db: Database, visitor: Visitor, task: Task) {
  const { member } = visitor
  if (!member || !isTeamMember(visitor) || !(await maySeeProject(db, visitor, task.projectId))) return false
  const found = (await findProject(db, task.projectId))!
  return (
    managesProject(found, visitor) || [...found.memberUserIds, task.ownerUserId, task.creatorId].includes(member.userId)
  )
}

export const taskEditor = stricterGuard(
  recordGuard(projectTask, 'taskId'),
  'editor of the task',
  ({ record, ...membership }, db) => mayEditTask(db, membership, record),
)

export const checklistEditor = stricterGuard(
  recordGuard(projectBill, 'billId'),
  'editor of the task',
  async ({ record, ...membership }, db) => {
    const [task] = await db.select().from(projectTask).where(eq(projectTask.taskId, record.taskId))
    return !!task && mayEditTask(db, membership, task)
  },
)

/** Refuses the call unless all these people are members of the team. */
export async function requireMembers(db: Database, teamId: string, userIds: readonly string[]) {
  if ((await currentMembersAmong(db, teamId, userIds)).length < userIds.length) refuse('有人已不是团队成员，请重新选择')
}

/** Refuses the call unless all these people are in the team and may open the project. */
export async function requireProjectAccess(
  db: Database,
  { projectId, teamId }: Task | Project,
  userIds: readonly string[],
) {
  await requireMembers(db, teamId, userIds)
  const found = (await findProject(db, projectId))!
  if (!userIds.every((userId) => mayOpenProject(found, userId))) refuse('这是私有项目，请先将该成员加入项目')
}

/** Returns the ids of those people who are in the team and may open the project. */
export async function userIdsWithAccessAmong(
  db: Database,
  { projectId, teamId }: Task | Project,
  userIds: readonly string[],
) {
  const found = (await findProject(db, projectId))!
  const people = await currentMembersAmong(db, teamId, userIds)
  return people.map(({ userId }) => userId).filter((userId) => mayOpenProject(found, userId))
}

/** Members whom the task's page offers to people outside the team: those responsible for it, and the project's. */
export async function mentionableFromOutside(db: Database, task: Task) {
  const { memberUserIds } = (await findProject(db, task.projectId))!
  const userIds = new Set([task.ownerUserId, ...task.memberUserIds, ...memberUserIds])
  return currentMembersAmong(db, task.teamId, [...userIds])
}

/**
 * Records the latest change in a project. Skips this if another call has locked the project: waiting could end in a
 * deadlock, and that call records a newer change anyway.
 */
export const setLastEdit = (db: Database, projectId: string, { userName }: Member, what: string) =>
  withoutOutdatedCheck(db, () =>
    db
      .update(project)
      .set({ lastEditDetail: `${userName}${what}`.slice(0, 200), lastEditDate: sql`localtimestamp` })
      .where(
        inArray(
          project.projectId,
          db
            .select({ projectId: project.projectId })
            .from(project)
            .where(eq(project.projectId, projectId))
            .for('update', { skipLocked: true }),
        ),
      ),
  )
