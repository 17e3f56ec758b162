import { and, countDistinct, eq, isNull } from 'drizzle-orm'
import type { Team } from '../../calls/guards'
import type { Database } from '../../database'
import { notify } from '../../external/notices'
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
