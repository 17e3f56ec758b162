import { addSampleInventory } from '../demo/inventory'
import { quotation } from '../tables/inventory'
import { documentKind, type ProductWork } from './types'

export default {
  documents: {
    quo: documentKind(quotation, 'quoId', {
      page: ({ quoId, teamId }) => `/jxc/quo/info?quoId=${quoId}&teamId=${teamId}`,
    }),
  },
  addSampleRecords: addSampleInventory,
} satisfies ProductWork
