import { notice } from '../tables/notices'
import { readersOf } from '../subjects/noticeReaders'
import { documentKind, type ProductWork } from './types'

const detail = `<p>各位同事：</p>
<p>中秋节期间门店照常营业，排班如下，<b>请在周五前确认</b>。</p>
<table>
<tr><th>日期</th><th>早班</th><th>晚班</th></tr>
<tr><td>十五</td><td>孙芒种</td><td>周白露</td></tr>
<tr><td>十六</td><td>赵立春</td><td>孙芒种</td></tr>
</table>
<ol><li>月饼礼盒提前一天备货</li><li>打烊前核对现金</li></ol>
<p>需要换班的，请在下面留言。</p>`

export default {
  /** One notice to read, to comment on and to remind of. */
  addSampleRecords: (db, teamId, people) =>
    db.insert(notice).values({ teamId, creatorId: people.lin, subject: '中秋节排班', noticeType: '排班', detail }),

  documents: {
    notice: documentKind(notice, 'noticeId', {
      page: ({ noticeId, teamId }) => `/notice/notice/info?noticeId=${noticeId}&teamId=${teamId}`,
      groups: {
        所有未读人员: async (db, document) =>
          (await readersOf(db, document)).filter(({ readAt }) => !readAt).map(({ userId }) => userId),
      },
    }),
  },
} satisfies ProductWork
