/*
 * Lets people comment on quotations; without `maySee`, every member of the team may see them.
 */
import { quotation } from '../tables/jxc'
import { documentKind, type ProductWork } from './types'

export default {
  documents: {
    quo: documentKind(quotation, 'quoId', {
      page: ({ quoId, teamId }) => `/jxc/quo/info?quoId=${quoId}&teamId=${teamId}`,
    }),
  },
} satisfies ProductWork
