/*
 * Reports how many applications members handed in, how many decisions approvers made and how long
 * these took. Each endpoint picks a table, the column with the person, a figure and a condition,
 * and `figures` turns them into one grouped query. The role of the caller decides whether the rows
 * are split by form.
 */
import { and, asc, desc, eq, ne, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, isSupervisor, type Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { isDecision } from '../../domain/flow/reading'
import { apprApply, apprForm } from '../../tables/appr'
import { flow, flowStep } from '../../tables/flow'
import { teamMember } from '../../tables/teams'

const period = { startDate: fields.optionalDate('开始日期'), endDate: fields.optionalDate('结束日期') }
/**
 * The end date is included: with 2025-03-31, everything before 2025-04-01 00:00 matches. An empty
 * date gives undefined, which `and` drops, leaving that side open.
 */
const within = (time: PgColumn, { startDate, endDate }: { startDate: string; endDate: string }) =>
  and(
    startDate ? sql`${time} >= ${startDate}::date` : undefined,
    endDate ? sql`${time} < ${endDate}::date + 1` : undefined,
  )

/**
 * Computes a figure, such as the number of applications, by form and member. Ordinary members learn only each member's
 * total.
 */
function figures(
  db: Database,
  membership: Membership,
  counted: typeof flow | typeof flowStep,
  whose: PgColumn,
  qty: SQL<number>,
  matches: SQL | undefined,
) {
  // Selection, grouping and order must all follow this flag. Without the form id in the grouping,
  // a member's forms merge into one row with an empty form name. Grouping by ids keeps people or
  // forms of the same name apart.
  const byForm = isSupervisor(membership)
  return db
    .select({ formName: byForm ? apprForm.formName : sql<string>`''`, userName: teamMember.userName, qty })
    .from(counted)
    .innerJoin(apprApply, eq(apprApply.applyId, counted.docId))
    .innerJoin(apprForm, eq(apprForm.formId, apprApply.formId))
    .innerJoin(teamMember, and(eq(teamMember.teamId, counted.teamId), eq(teamMember.userId, whose)))
    .where(and(eq(counted.teamId, membership.team.teamId), matches))
    .groupBy(teamMember.teamId, teamMember.userId, ...(byForm ? [apprForm.formId] : []))
    .orderBy(...(byForm ? [asc(apprForm.formId)] : []), desc(qty), asc(teamMember.userId))
}

/**
 * Postgres counts in bigint, which drivers hand over as a string; the cast makes it a number.
 */
const count = sql<number>`count(*)::int`

export const getApplyQtyList = query(anyMember, period, ({ db, ...membership }, asked) => {
  // Drafts are left out, and the period applies to the time of application.
  const isHandedIn = and(ne(flow.applyStatus, '草稿'), within(flow.appliedAt, asked))
  return figures(db, membership, flow, flow.applicantId, count, isHandedIn)
})

/**
 * Both decision reports share this condition and differ only in the figure. The period applies to
 * when the step was decided, not to when it was opened.
 */
const reportOnDecisions = (qty: SQL<number>) =>
  query(anyMember, period, ({ db, ...membership }, asked) => {
    const isDecided = and(isDecision, within(flowStep.actedAt, asked))
    return figures(db, membership, flowStep, flowStep.approverId, qty, isDecided)
  })
export const getApproveQtyList = reportOnDecisions(count)
/** Average time that each approver took to decide, in days. It is rounded to 0.01, about a quarter of an hour. */
export const getApproveDurationList = reportOnDecisions(
  sql<number>`round(avg(extract(epoch from ${flowStep.actedAt} - ${flowStep.openedAt})) / 86400, 2)::float`,
)
