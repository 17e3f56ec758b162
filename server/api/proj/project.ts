/*
 * Reads and writes projects and templates, which share one table and differ by `ifTemplate`. A
 * guard first decides whether the caller may proceed and hands the handler the `record`, and
 * usually the team and member; the handlers then trust that context and query by `projectId`.
 * Templates that come with the system are looked up by id through `findBuiltInTemplate`, so both
 * reading and copying test for them before asking the ordinary project guard. Single-project edits
 * run through `update`, mostly followed by `setLastEdit`, which records what was done.
 */
import { and, asc, desc, eq, sql, type SQL } from 'drizzle-orm'
import * as v from 'valibot'
import { command, deleted, type Guard, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import type { Database } from '../../database'
import { createGroupFinder } from '../../createGroupFinder'
import { contains } from '../../database/sqlText'
import { copyBoard, deleteTasks } from '../../domain/proj/boards'
import {
  isTeamMember,
  managesProject,
  setLastEdit,
  projectEditor,
  projectManager,
  projectVisitor,
  projectsVisibleTo,
  requireMembers,
  type Project,
} from '../../domain/proj/projects'
import { memberNameFinder, currentMembersAmong } from '../../domain/members'
import { findBuiltInTemplate, applyTemplate } from '../../domain/proj/templates'
import { project, projectBill, projectDivision, projectTask } from '../../tables/proj'

/**
 * A correlated subquery: it refers to the `project` row of the outer query, so it works only in a
 * select from `project`. Without `isWanted`, `and` drops the undefined part and all tasks of the
 * project are counted.
 */
const tasksOf = (isWanted?: SQL) =>
  sql<number>`(select count(*)::int from ${projectTask} where ${and(eq(projectTask.projectId, project.projectId), isWanted)})`

/** Projects or templates visible to the caller: pinned ones first, then the latest edited. */
export const getList = query(
  anyMember,
  {
    ifTemplate: v.optional(fields.yesNo, 'N'),
    ifFinish: fields.yesNoOrBoth,
    keyword: fields.text('搜索内容'),
    ...fields.paging,
  },
  async ({ db, ...membership }, { ifTemplate, ifFinish, keyword, page, rows }) => {
    const { projectId, projectName, createDate, lastEditDetail, lastEditDate } = project
    // An empty `ifFinish` drops that condition, so finished and open projects both come back.
    // `projectId` as the last sort key settles ties between equal edit dates; without it a project
    // could show up on two pages or on none. Page 3 with 20 rows skips (3 - 1) * 20 = 40.
    const list = await db
      .select({
        projectId,
        projectName,
        createDate,
        lastEditDetail,
        lastEditDate,
        ifFinish: project.ifFinish,
        ifSetTop: project.ifSetTop,
        ifPrivate: project.ifPrivate,
        taskQty: tasksOf(),
        taskFinishQty: tasksOf(eq(projectTask.ifFinish, 'Y')),
      })
      .from(project)
      .where(
        and(
          projectsVisibleTo(membership),
          eq(project.ifTemplate, ifTemplate),
          ifFinish ? eq(project.ifFinish, ifFinish) : undefined,
          contains(keyword, projectName),
        ),
      )
      .orderBy(desc(project.ifSetTop), desc(lastEditDate), desc(projectId))
      .limit(rows)
      .offset((page - 1) * rows)
    return { list }
  },
)

/**
 * The keys after `...record` must stay after it: `memberUserIds` replaces the stored value with
 * the ids of current members only. Members 3 and 7 give "3,7", and nobody gives an empty string.
 */
async function described(db: Database, record: Project) {
  const memberList = await currentMembersAmong(db, record.teamId, record.memberUserIds)
  const nameOf = await memberNameFinder(db, record.teamId, [record.ownerUserId])
  return {
    ...record,
    memberList,
    memberUserIds: memberList.map(({ userId }) => userId).join(),
    ownerUserName: nameOf(record.ownerUserId),
  }
}

/** Admits everybody who may see the project. Templates that come with the system are open to all. */
const projectOrTemplate: Guard<typeof projectVisitor.fields, { record: Project }> = {
  ...projectVisitor,
  // For a built-in template the context holds only `record`, with no team or member, because
  // `projectVisitor` is never asked. A handler behind this guard can therefore rely on `record`
  // alone.
  async admit(db, call, body) {
    const template = findBuiltInTemplate(body.projectId)
    return template ? { record: template } : projectVisitor.admit(db, call, body)
  },
}

export const getInfo = query(projectOrTemplate, {}, ({ db, record }) => described(db, record))

/** The project with its divisions and tasks. */
export const getFullInfo = query(projectVisitor, {}, async ({ db, record, ...visitor }) => {
  const { projectId } = record
  const bills = (isWanted?: SQL) =>
    sql<number>`(select count(*)::int from ${projectBill} where ${and(eq(projectBill.taskId, projectTask.taskId), isWanted)})`
  // `string_agg` over an empty member array yields null, so `coalesce` turns it into an empty
  // string. The checklist counts are subqueries rather than joins, which would repeat a task for
  // each of its `projectBill` rows.
  const tasks = await db
    .select({
      taskId: projectTask.taskId,
      divisionId: projectTask.divisionId,
      taskName: projectTask.taskName,
      ifFinish: projectTask.ifFinish,
      priority: projectTask.priority,
      dueDate: projectTask.dueDate,
      memberUserIds: sql<string>`coalesce((select string_agg(userid, ',') from jsonb_array_elements_text(${projectTask.memberUserIds}) userid), '')`,
      checkQty: bills(),
      finishCheckQty: bills(eq(projectBill.ifFinish, 'Y')),
    })
    .from(projectTask)
    .where(eq(projectTask.projectId, projectId))
    .orderBy(asc(projectTask.position))
  const divisions = await db
    .select({ divisionId: projectDivision.divisionId, divisionName: projectDivision.divisionName })
    .from(projectDivision)
    .where(eq(projectDivision.projectId, projectId))
    .orderBy(asc(projectDivision.divisionId))
  // Tasks are fetched once and grouped here, which avoids a query per division. A task whose
  // `divisionId` matches none of the divisions does not appear in the answer.
  const tasksIn = createGroupFinder(tasks, 'divisionId')
  const yesNo = (is: boolean) => (is ? 'Y' : 'N')
  // `permit` depends on the caller, except `ifOwnerLeft`: it looks for the owner among current
  // members, and an empty result means 'Y'.
  return {
    ...(await described(db, record)),
    divisionList: divisions.map((division) => ({ ...division, taskList: tasksIn(division.divisionId) })),
    permit: {
      ifMember: yesNo(isTeamMember(visitor)),
      ifCanManage: yesNo(managesProject(record, visitor)),
      /** If the owner has left the team, supervisors may open a private project. */
      ifOwnerLeft: yesNo(!(await currentMembersAmong(db, record.teamId, [record.ownerUserId])).length),
    },
  }
})

/**
 * Creating, copying and renaming share this rule, so a name that one of them accepts fits the
 * others too.
 */
const projectName = fields.requiredText('名称', 100)
const detail = fields.text('说明', 5000)

export const create = command(
  anyMember,
  { projectName, detail, memberUserIds: v.optional(fields.ids, ''), ifTemplate: v.optional(fields.yesNo, 'N') },
  async ({ db, team: { teamId }, member }, { projectName, detail, memberUserIds, ifTemplate }) => {
    // Runs before the insert, so that a rejected member list leaves no project behind.
    await requireMembers(db, teamId, memberUserIds)
    const [made] = await db
      .insert(project)
      .values({ teamId, projectName, detail, memberUserIds, ifTemplate, ownerUserId: member.userId })
      .returning()
    return saved({ projectId: made!.projectId })
  },
)

/**
 * The project or template to copy, sent as `projectId` or `templateId`. A template that comes with the system belongs
 * to no team, so the request must name the new project's `teamId`.
 */
const copied: Guard<
  Record<'projectId' | 'templateId' | 'teamId', typeof fields.optionalId>,
  Awaited<ReturnType<typeof projectEditor.admit>>
> = {
  ...projectEditor,
  fields: { projectId: fields.optionalId, templateId: fields.optionalId, teamId: fields.optionalId },
  // `projectId` wins if both ids are sent. For a stored project the sent `teamId` is ignored and
  // `projectEditor` supplies the context. For a built-in template `anyMember` checks the caller
  // against the named team and supplies the team and member that `copy` needs.
  async admit(db, call, { projectId, templateId, teamId = '0' }) {
    const sourceId = projectId ?? templateId ?? '0'
    const template = findBuiltInTemplate(sourceId)
    if (!template) return projectEditor.admit(db, call, { projectId: sourceId })
    return { record: template, ...(await anyMember.admit(db, call, { teamId })) }
  },
}

/** Copies a project or template. Fields that the request leaves out are taken from the original. */
export const copy = command(
  copied,
  {
    projectName,
    detail: v.optional(detail),
    memberUserIds: v.optional(fields.ids),
    ifTemplate: v.optional(fields.yesNo, 'N'),
    ifCopyTask: v.optional(fields.yesNo, 'N'),
    ifCopyTaskAndMember: v.optional(fields.yesNo, 'N'),
  },
  async ({ db, team: { teamId }, record: from, member }, { ifCopyTask, ifCopyTaskAndMember, ...given }) => {
    if (given.memberUserIds) await requireMembers(db, teamId, given.memberUserIds)
    // The caller owns the copy, whoever owned the original. `??` falls back only when a field is
    // missing, so an empty description that was sent stays empty.
    const [to] = await db
      .insert(project)
      .values({
        teamId,
        ownerUserId: member.userId,
        projectName: given.projectName,
        detail: given.detail ?? from.detail,
        memberUserIds: given.memberUserIds ?? from.memberUserIds,
        ifTemplate: given.ifTemplate,
        // Templates are never private: every member may start from them.
        ifPrivate: given.ifTemplate === 'Y' ? 'N' : from.ifPrivate,
      })
      .returning()
    // A built-in template always brings its content, whatever the two copy flags say, since its
    // board is not read from the tables by `copyBoard`.
    const template = findBuiltInTemplate(from.projectId)
    if (template) await applyTemplate(db, to!, template)
    else if (ifCopyTask === 'Y' || ifCopyTaskAndMember === 'Y') {
      // `ifCopyTaskAndMember` is enough by itself to copy the tasks. If only `ifCopyTask` is 'Y',
      // `withPeople` is false.
      await copyBoard(db, { from, to: to!, copierId: member.userId, withPeople: ifCopyTaskAndMember === 'Y' })
    }
    return saved({ projectId: to!.projectId })
  },
)

/**
 * Checks no rights: the guard of the calling endpoint must already have admitted the caller to
 * this project.
 */
const update = (db: Database, { projectId }: Project, values: Partial<Project>) =>
  db.update(project).set(values).where(eq(project.projectId, projectId))

/** An endpoint that sets these values. `what` describes the edit in lists of projects. */
const turn = (values: Partial<Project>, what?: string) =>
  command(projectManager, {}, async ({ db, record, member }) => {
    await update(db, record, values)
    // Pinning and privacy pass no `what`, so they leave the last edit alone and a pinned project
    // isn't presented as freshly edited.
    if (what) await setLastEdit(db, record.projectId, member, what)
    return saved(null, '设置成功')
  })
export const setFinish = turn({ ifFinish: 'Y' }, '完成了项目')
export const setUnFinish = turn({ ifFinish: 'N' }, '重新打开了项目')
export const setTop = turn({ ifSetTop: 'Y' })
export const setUnTop = turn({ ifSetTop: 'N' })
export const setPrivate = turn({ ifPrivate: 'Y' })
export const setUnPrivate = turn({ ifPrivate: 'N' })

export const updateName = overwrite(projectEditor, { projectName }, async ({ db, record, member }, { projectName }) => {
  await update(db, record, { projectName })
  await setLastEdit(db, record.projectId, member, '修改了名称')
  return saved()
})

export const updateDetail = overwrite(projectEditor, { detail }, async ({ db, record, member }, { detail }) => {
  await update(db, record, { detail })
  await setLastEdit(db, record.projectId, member, '修改了说明')
  return saved()
})

export const updateOwner = overwrite(
  projectManager,
  { ownerUserId: fields.chosenId('请选择负责人') },
  async ({ db, record, member }, { ownerUserId }) => {
    // The new owner is checked against the project's own team before anything is written.
    await requireMembers(db, record.teamId, [ownerUserId])
    await update(db, record, { ownerUserId })
    await setLastEdit(db, record.projectId, member, '更换了负责人')
    return saved()
  },
)

export const updateMember = overwrite(
  projectEditor,
  { memberUserIds: fields.ids },
  async ({ db, record, member }, { memberUserIds }) => {
    // The list sent replaces the stored one as a whole, so whoever is missing from it is no longer
    // a member.
    await requireMembers(db, record.teamId, memberUserIds)
    await update(db, record, { memberUserIds })
    await setLastEdit(db, record.projectId, member, '调整了成员')
    return saved()
  },
)

const remove = command(projectEditor, {}, async ({ db, record: { projectId } }) => {
  // Tasks and divisions go before the project row, because they are found by its id and would
  // otherwise point at a project that is gone.
  await deleteTasks(db, eq(projectTask.projectId, projectId))
  await db.delete(projectDivision).where(eq(projectDivision.projectId, projectId))
  await db.delete(project).where(eq(project.projectId, projectId))
  return deleted()
})
/**
 * `delete` is a reserved word and can't name a constant, hence the renamed export.
 */
export { remove as delete }
