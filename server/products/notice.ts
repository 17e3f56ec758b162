/*
 * Lets people comment on notices, which appear under their subject, and mention everybody who has
 * not read one yet.
 */
import { notice } from '../tables/notice'
import { noticeRecipients } from '../domain/notice/readers'
import { documentKind, type ProductWork } from './types'

export default {
  documents: {
    notice: documentKind(notice, 'noticeId', {
      title: ({ subject }) => subject,
      page: ({ noticeId, teamId }) => `/notice/notice/info?noticeId=${noticeId}&teamId=${teamId}`,
      groups: {
        // Looked up anew at each call, so whoever has a `readAt` by then is left out.
        所有未读人员: async (db, document) =>
          (await noticeRecipients(db, document)).filter(({ readAt }) => !readAt).map(({ userId }) => userId),
      },
    }),
  },
} satisfies ProductWork
