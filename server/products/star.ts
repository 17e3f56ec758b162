/*
 * Lets people comment on the rows of `flower`; without `maySee`, every member of the team may see
 * them.
 */
import { flower } from '../tables/star'
import { documentKind, type ProductWork } from './types'

export default {
  documents: {
    star: documentKind(flower, 'starId', {
      page: ({ starId, teamId }) => `/star/star/info?starId=${starId}&teamId=${teamId}`,
    }),
  },
} satisfies ProductWork
