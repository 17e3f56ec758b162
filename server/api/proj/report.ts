/*
 * Counts tasks, projects and comments for reports, letting the database do the arithmetic. `many`
 * turns a condition into one count column, so a single query yields several figures, and the
 * visibility conditions limit the rows before they are counted. The caller's own task figures form
 * one row; the other reports give a row per member and leave out members with nothing to count.
 * Task and comment reports share `readsScope`, which settles whether one project or the whole team
 * is covered.
 */
import { and, asc, between, eq, gte, inArray, or, sql, type SQL } from 'drizzle-orm'
import { period, type PeriodName } from '../../../rules/dates'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, anyoneWithTeamLink, stricterGuard } from '../../calls/guards'
import type { Database } from '../../database'
import {
  isTeamMember,
  maySeeProject,
  projectsVisibleTo,
  tasksVisibleTo,
  type Visitor,
} from '../../domain/proj/projects'
import { comment } from '../../tables/comments'
import { project, projectTask } from '../../tables/proj'
import { teamMember } from '../../tables/teams'

const isOpen = eq(projectTask.ifFinish, 'N')
/**
 * A task due today is not overdue yet. Without a due date the result is null: a `filter` skips it,
 * but negating it needs a `coalesce` first, or open tasks without a date would be counted in
 * neither column.
 */
const isOverdue = sql`${projectTask.dueDate} < current_date`
/**
 * Compares whole days: due on 10 May and finished that day at 18:00 is on time. Without a due date
 * the result is false rather than null, so such finished tasks count as on time.
 */
const isLate = sql`coalesce(${projectTask.finishedAt}::date > ${projectTask.dueDate}, false)`
const many = (isCounted?: SQL) =>
  isCounted ? sql<number>`(count(*) filter (where ${isCounted}))::int` : sql<number>`count(*)::int`

/** Numbers of the caller's own tasks: those finished today, this week and so on, and those overdue. */
export const getTaskList = query(anyMember, {}, async ({ db, ...membership }) => {
  // `between` includes both ends, and the cast to a date makes the whole last day count, not just
  // its midnight.
  const finishedIn = (name: PeriodName) => {
    const { startDate, endDate } = period(name)
    return many(
      sql`${projectTask.ifFinish} = 'Y' and ${projectTask.finishedAt}::date between ${startDate} and ${endDate}`,
    )
  }
  const [counts] = await db
    .select({
      今日完成: finishedIn('今日'),
      昨日完成: finishedIn('昨日'),
      本周完成: finishedIn('本周'),
      上周完成: finishedIn('上周'),
      本月完成: finishedIn('本月'),
      上月完成: finishedIn('上月'),
      逾期未完成: many(sql`${isOpen} and ${isOverdue}`),
    })
    .from(projectTask)
    .where(
      and(
        tasksVisibleTo(db, membership),
        eq(projectTask.ownerUserId, membership.member.userId),
        // Leaves out tasks finished before last month: none of the numbers above counts them.
        or(isOpen, gte(projectTask.finishedAt, period('上月').startDate)),
      ),
    )
  // An aggregate without `group by` returns exactly one row, with zeros if no task matches, so
  // `counts` is always there.
  return counts!
})

/** Reports include former members. */
const isOfTeam = ({ team }: Visitor) => eq(teamMember.teamId, team.teamId)

/** Numbers of finished and open projects by owner. Counts only projects that the caller may open. */
export const getProjectList = query(anyMember, {}, ({ db, ...membership }) =>
  db
    .select({
      userId: teamMember.userId,
      userName: teamMember.userName,
      已完成: many(eq(project.ifFinish, 'Y')),
      进行中: many(eq(project.ifFinish, 'N')),
      total: many(),
    })
    .from(teamMember)
    .innerJoin(project, eq(project.ownerUserId, teamMember.userId))
    .where(and(isOfTeam(membership), projectsVisibleTo(membership), eq(project.ifTemplate, 'N')))
    .groupBy(teamMember.userId, teamMember.userName, teamMember.yjm)
    .orderBy(asc(teamMember.yjm), asc(teamMember.userId)),
)

/**
 * Left out, it means a report on the whole team.
 */
const scope = { projectId: fields.optionalId }
/** People outside the team get reports on a project that they may open, but none on the whole team. */
const readsScope = stricterGuard(
  {
    ...anyoneWithTeamLink,
    fields: { ...anyoneWithTeamLink.fields, ...scope },
    // Passes `projectId` on into the context, where the check below and the handlers read it.
    // Without it they would take a request for one project as one for the whole team.
    admit: async (db, call, body: { teamId: string; projectId?: string }) => ({
      ...(await anyoneWithTeamLink.admit(db, call, body)),
      projectId: body.projectId,
    }),
  },
  'anyone with the link',
  async ({ projectId, ...visitor }, db) => (projectId ? maySeeProject(db, visitor, projectId) : isTeamMember(visitor)),
)

/** Counts tasks by member. `userIds` is the SQL list of the members for whom a task counts. */
const taskCounts = (userIds: SQL) =>
  query(readsScope, {}, ({ db, projectId, ...visitor }) =>
    db
      .select({
        userId: teamMember.userId,
        userName: teamMember.userName,
        按时完成: many(sql`not ${isOpen} and not ${isLate}`),
        延期完成: many(sql`not ${isOpen} and ${isLate}`),
        进行中: many(sql`${isOpen} and not coalesce(${isOverdue}, false)`),
        已延期: many(sql`${isOpen} and ${isOverdue}`),
        total: many(),
      })
      .from(projectTask)
      .innerJoin(sql`jsonb_array_elements_text(${userIds}) person`, sql`true`)
      .innerJoin(teamMember, sql`${teamMember.userId} = person::bigint`)
      .where(and(isOfTeam(visitor), tasksVisibleTo(db, visitor, projectId)))
      .groupBy(teamMember.teamId, teamMember.userId)
      .orderBy(asc(teamMember.yjm), asc(teamMember.userId)),
  )
/**
 * Wraps the single owner in an array so that the same expansion serves both reports: owner 7
 * becomes [7] and yields one row.
 */
export const getTaskOwnList = taskCounts(sql`jsonb_build_array(${projectTask.ownerUserId})`)
/**
 * A task with three members yields three rows and counts once for each of them, so the totals of
 * all members can add up to more than the number of tasks. A task with an empty list counts for
 * nobody.
 */
export const getTaskJoinList = taskCounts(sql`${projectTask.memberUserIds}`)

const months = Array.from({ length: 12 }, (_, index) => index + 1)
type MonthKey = `month${number}`

function commentCounts<Columns extends Record<string, SQL<number>>>(
  db: Database,
  visitor: Visitor,
  projectId: string | undefined,
  columns: Columns,
  isWanted?: SQL,
) {
  // Not awaited on purpose: `inArray` embeds it as a subquery, so the ids never travel to the
  // server and back.
  const tasks = db
    .select({ taskId: projectTask.taskId })
    .from(projectTask)
    .where(tasksVisibleTo(db, visitor, projectId))
  // Grouping by two columns while also using `userName` and `yjm` is accepted by Postgres only if
  // those two are the primary key of `teamMember`. `total` obeys `isWanted` just as `columns` do.
  return db
    .select({ userId: teamMember.userId, userName: teamMember.userName, ...columns, total: many() })
    .from(teamMember)
    .innerJoin(comment, and(eq(comment.userId, teamMember.userId), eq(comment.teamId, teamMember.teamId)))
    .where(and(isOfTeam(visitor), inArray(comment.docId, tasks), isWanted))
    .groupBy(teamMember.teamId, teamMember.userId)
    .orderBy(asc(teamMember.yjm), asc(teamMember.userId))
}

/** Numbers of comments by member and month. */
export const getReplyList = query(
  readsScope,
  { year: fields.wholeNumber('年份', 2000, 2999) },
  ({ db, projectId, ...visitor }, { year }) => {
    // Looks at the month alone. The year comes from the date range passed below; without that,
    // March of every year would land in `month3`.
    const isIn = (month: number) => many(sql`date_part('month', ${comment.replyDate}) = ${month}`)
    // `Object.fromEntries` loses the key names in its type, so the cast restores them for the
    // result rows.
    const columns = Object.fromEntries(months.map((month) => [`month${month}`, isIn(month)])) as Record<
      MonthKey,
      SQL<number>
    >
    return commentCounts(
      db,
      visitor,
      projectId,
      columns,
      between(comment.replyDate, `${year}-01-01`, `${year}-12-31 23:59:59`),
    )
  },
)

/**
 * No extra columns and no date range: each member gets just a total over all years.
 */
export const getReplyListByProject = query(readsScope, {}, ({ db, projectId, ...visitor }) =>
  commentCounts(db, visitor, projectId, {}),
)
