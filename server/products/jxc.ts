import { addSampleInventory } from '../demo/jxc'
import { quotation } from '../tables/jxc'
import { documentKind, type ProductWork } from './types'

export default {
  documents: {
    quo: documentKind(quotation, 'quoId', {
      page: ({ quoId, teamId }) => `/jxc/quo/info?quoId=${quoId}&teamId=${teamId}`,
    }),
  },
  addSampleRecords: addSampleInventory,
} satisfies ProductWork
