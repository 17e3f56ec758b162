import { addSampleFlowers } from '../demo/star'
import { flower } from '../tables/star'
import { documentKind, type ProductWork } from './types'

export default {
  addSampleRecords: addSampleFlowers,

  documents: {
    star: documentKind(flower, 'starId', {
      page: ({ starId, teamId }) => `/star/star/info?starId=${starId}&teamId=${teamId}`,
    }),
  },
} satisfies ProductWork
