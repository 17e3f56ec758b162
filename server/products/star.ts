import { addSampleFlowers } from '../demo/flowers'
import { flower } from '../tables/flowers'
import { documentKind, type ProductWork } from './types'

export default {
  addSampleRecords: addSampleFlowers,

  documents: {
    star: documentKind(flower, 'starId', {
      page: ({ starId, teamId }) => `/star/star/info?starId=${starId}&teamId=${teamId}`,
    }),
  },
} satisfies ProductWork
