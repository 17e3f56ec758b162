import { addSampleReports } from '../demo/workReports'
import { countReports, mayRead } from '../subjects/workReports'
import { workReport } from '../tables/workReports'
import { documentKind, type ProductWork } from './types'

export default {
  addSampleRecords: addSampleReports,

  async dailyReport(db, teamId, day) {
    const { writtenQty, missingQty } = await countReports(db, teamId, day)
    if (writtenQty) return `今日提交工作报告${writtenQty}份，还有${missingQty}人没有写今天的日报`
  },

  documents: {
    rept: documentKind(workReport, 'recId', {
      maySee: mayRead,
      page: ({ recId, teamId }) => `/workrept/rept/info?recId=${recId}&teamId=${teamId}`,
    }),
  },
} satisfies ProductWork
