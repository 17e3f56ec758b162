import { addSampleReports } from '../demo/workReports'
import { mayRead } from '../subjects/workReports'
import { workReport } from '../tables/workReports'
import { documentKind, type ProductWork } from './types'

export default {
  addSampleRecords: addSampleReports,

  documents: {
    rept: documentKind(workReport, 'recId', {
      maySee: mayRead,
      page: ({ recId, teamId }) => `/workrept/rept/info?recId=${recId}&teamId=${teamId}`,
    }),
  },
} satisfies ProductWork
