import { and, countDistinct, eq, isNull, or, sql } from 'drizzle-orm'
import type { Member, Team } from '../../calls/guards'
import type { Database } from '../../database'
import { notify } from '../../external/notices'
import { apprForm } from '../../tables/appr'
import { flow, flowStep } from '../../tables/flow'
import { memberNameFinder } from '../members'

/** Tells the administrator how many applications they decide on in place of an approver who has left the team. */
export async function notifyOfFormerApprover(db: Database, team: Team, userId: string) {
  const { teamId, projectId, teamName, adminId } = team
  const [waiting] = await db
    .select({ qty: countDistinct(flow.docId) })
    .from(flowStep)
    .innerJoin(flow, and(eq(flow.docId, flowStep.docId), eq(flow.applyStatus, '审批中')))
    .where(and(eq(flowStep.teamId, teamId), eq(flowStep.approverId, userId), isNull(flowStep.actedAt)))
  const { qty } = waiting!
  const userName = (await memberNameFinder(db, teamId, [userId]))(userId)
  return notify(db, qty ? [adminId] : [], {
    text: `${userName}已离开${teamName}，还有${qty}个申请要由其审批，轮到时由您代为审批`,
    page: `/${projectId}/home/main?teamId=${teamId}`,
  })
}

/**
 * Tells the new administrator how many approval forms the former one still decides on. Returns the notice's text, or ""
 * if there are none.
 */
export async function notifyOfKeptForms(db: Database, { teamId, teamName }: Team, former: Member, adminId: string) {
  const approvers = [{ userId: former.userId }]
  const isApprover = or(
    sql`${apprForm.approvers} @> ${JSON.stringify(approvers)}::jsonb`,
    sql`${apprForm.ruleList} @> ${JSON.stringify([{ approvers }])}::jsonb`,
  )
  const qty = await db.$count(apprForm, and(eq(apprForm.teamId, teamId), eq(apprForm.ifValue, 'Y'), isApprover))
  if (!qty) return ''
  const text = `${former.userName}已转让${teamName}的管理员，但仍是${qty}个流程的审批人，可在【流程】里更换`
  await notify(db, [adminId], { text, page: `/appr/form/main_admin?teamId=${teamId}` })
  return text
}
