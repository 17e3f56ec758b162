/*
 * Connects approvals to the work shared by all products: first forms for new teams, a daily report
 * built from three counts, and applications that people can comment on.
 */
import { and, eq, ne } from 'drizzle-orm'
import { isBetween } from '../database/sqlText'
import { addFirstForms } from '../domain/appr/firstForms'
import { isDecision, mayReadFlow } from '../domain/flow/reading'
import { apprApply } from '../tables/appr'
import { flow, flowStep } from '../tables/flow'
import { documentKind, type ProductWork } from './types'

export default {
  addFirstRecords: addFirstForms,

  async dailyReport(db, { teamId }, entered) {
    const ofTeam = (table: typeof flow | typeof flowStep) => eq(table.teamId, teamId)
    // Drafts ('草稿') have not been handed in, so they don't count.
    const applied = await db.$count(
      flow,
      and(ofTeam(flow), ne(flow.applyStatus, '草稿'), isBetween(flow.appliedAt, entered)),
    )
    const decided = await db.$count(flowStep, and(ofTeam(flowStep), isDecision, isBetween(flowStep.actedAt, entered)))
    // Applications that are merely still open don't cause a report; the third count runs only if
    // something happened in the period.
    if (!applied && !decided) return
    // Not limited to the period: an application from last month that is still '审批中' counts too.
    const open = await db.$count(flow, and(ofTeam(flow), eq(flow.applyStatus, '审批中')))
    return `提交申请${applied}个，审批${decided}次，还有${open}个申请待审批`
  },

  documents: {
    apply: documentKind(apprApply, 'applyId', {
      maySee: (db, membership, { applyId }) => mayReadFlow(db, membership, applyId),
      page: ({ applyId, teamId }) => `/appr/apply/info?applyId=${applyId}&teamId=${teamId}`,
    }),
  },
} satisfies ProductWork
