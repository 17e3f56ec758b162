import { mayReadFlow } from '../subjects/flow'
import { apprApply } from '../tables/approvals'
import { documentKind, type ProductWork } from './types'

export default {
  documents: {
    apply: documentKind(apprApply, 'applyId', {
      maySee: (db, membership, { applyId }) => mayReadFlow(db, membership, applyId),
      page: ({ applyId, teamId }) => `/appr/apply/info?applyId=${applyId}&teamId=${teamId}`,
    }),
  },
} satisfies ProductWork
