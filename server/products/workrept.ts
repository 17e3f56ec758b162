import { and, eq, sql } from 'drizzle-orm'
import { reportPeriod } from '../../rules/workReports'
import { addSampleReports } from '../demo/workReports'
import { mayRead } from '../subjects/workReports'
import { teamMember } from '../tables/teams'
import { workReport } from '../tables/workReports'
import { documentKind, type ProductWork } from './types'

export default {
  addSampleRecords: addSampleReports,

  async dailyReport(db, teamId, day) {
    const ofTeam = eq(workReport.teamId, teamId)
    const written = await db.$count(workReport, and(ofTeam, sql`${workReport.createDate}::date = ${day}`))
    if (!written) return
    const { reptDate } = reportPeriod('日报', day)
    const isOfDay = and(ofTeam, eq(workReport.reptType, '日报'), eq(workReport.reptDate, reptDate))
    const hasReported = sql`exists (select from ${workReport} where ${isOfDay} and ${workReport.creatorId} = ${teamMember.userId})`
    const missing = and(eq(teamMember.teamId, teamId), eq(teamMember.ifValue, 'Y'), sql`not ${hasReported}`)
    return `今日提交工作报告${written}份，还有${await db.$count(teamMember, missing)}人没有写今天的日报`
  },

  documents: {
    rept: documentKind(workReport, 'recId', {
      maySee: mayRead,
      page: ({ recId, teamId }) => `/workrept/rept/info?recId=${recId}&teamId=${teamId}`,
    }),
  },
} satisfies ProductWork
