import { and, asc, eq } from 'drizzle-orm'
import * as v from 'valibot'
import { isProduct, products } from '../../../products'
import { examLevel } from '../../../rules/scores'
import { exams } from '../../content'
import { overwrite, query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, signedIn } from '../../calls/guards'
import { isInTeam } from '../../domain/members'
import { examScore } from '../../tables/portal'
import { teamMember } from '../../tables/teams'

const project = fields.productId

/** Questions with their right answers: the device marks the exam itself, so that this works offline. */
export const getQuestionList = query(signedIn, { project }, async (_, { project }) => exams[project] ?? [])

/** Saves the score that the device reports. Colleagues see it, but no right depends on it. */
export const update = overwrite(
  signedIn,
  { project, score: v.pipe(v.number('分数不正确'), v.minValue(0, '分数不正确'), v.maxValue(100, '分数不正确')) },
  async ({ db, userId }, { project, score }) => {
    await db
      .insert(examScore)
      .values({ userId, projectId: project, score })
      .onConflictDoUpdate({ target: [examScore.userId, examScore.projectId], set: { score } })
    return { level: examLevel(score) }
  },
)

/** The caller's score in the exam of a product; null if they haven't taken it. */
export const getUserProjectScore = query(signedIn, { project }, async ({ db, userId }, { project }) => {
  const [taken] = await db
    .select({ score: examScore.score })
    .from(examScore)
    .where(and(eq(examScore.userId, userId), eq(examScore.projectId, project)))
  return taken ? { ...taken, level: examLevel(taken.score) } : null
})

export const getUserScore = query(signedIn, {}, async ({ db, userId }) => {
  const taken = await db
    .select({ projectId: examScore.projectId, score: examScore.score })
    .from(examScore)
    .where(eq(examScore.userId, userId))
    .orderBy(examScore.projectId)
  return taken
    .filter(({ projectId }) => isProduct(projectId))
    .map((each) => ({ ...each, projectName: products[each.projectId]!.title, level: examLevel(each.score) }))
})

/** All members of the team, with their scores in the exam of the team's product. */
export const getTeamProjectScore = query(anyMember, {}, async ({ db, team }) => {
  const members = await db
    .select({ userId: teamMember.userId, userName: teamMember.userName, score: examScore.score })
    .from(teamMember)
    .leftJoin(examScore, and(eq(examScore.userId, teamMember.userId), eq(examScore.projectId, team.projectId)))
    .where(isInTeam(team.teamId))
    .orderBy(asc(teamMember.yjm), asc(teamMember.userId))
  return members.map((member) => ({ ...member, level: member.score === null ? '' : examLevel(member.score) }))
})
