/*
 * Lets people comment on work reports, as long as `mayReadReport` grants them access to the
 * report.
 */
import { mayReadReport } from '../domain/workrept/reports'
import { workReport } from '../tables/workrept'
import { documentKind, type ProductWork } from './types'

export default {
  documents: {
    rept: documentKind(workReport, 'recId', {
      maySee: mayReadReport,
      page: ({ recId, teamId }) => `/workrept/rept/info?recId=${recId}&teamId=${teamId}`,
    }),
  },
} satisfies ProductWork
