/*
 * Adds the types of notices, then the notices with who read them and what was commented.
 * Everything about a notice is timed from its publication, in steps of 23 minutes, so that reading
 * and comments follow in a believable order. The id of the stored notice ties the readings and
 * comments to it.
 */
import { sql } from 'drizzle-orm'
import type { Database } from '../database'
import { comment } from '../tables/comments'
import { dictionaryEntry } from '../tables/dictionary'
import { notice, noticeReading } from '../tables/notice'
import { dateAgo, workingTime } from './shared/dates'
import type { SampleUserIds, SamplePersonKey } from './shared/people'

interface SampleNotice {
  subject: string
  noticeType: string
  daysAgo: number
  time: string
  detail: string
  /**
   * In the order of reading. The author, lin, is put in front when the records are written, so she
   * isn't listed here.
   */
  readBy: SamplePersonKey[]
  /** Recipients; everybody if left out. */
  readers?: SamplePersonKey[]
  ifTop?: 'Y'
  comments?: [SamplePersonKey, string][]
}

const notices: SampleNotice[] = [
  {
    subject: '食品安全：原料开封后怎样保存',
    noticeType: '制度',
    daysAgo: 21,
    time: '08:20',
    ifTop: 'Y',
    readBy: ['zhao', 'sun', 'zhou'],
    detail: `<p>请<strong>每天打烊前</strong>对照检查：</p>
<ul data-type="taskList"><li data-type="taskItem" data-checked="false">奶油、牛奶盖好，放回冷藏柜</li>
<li data-type="taskItem" data-checked="false">开封的原料写上日期</li>
<li data-type="taskItem" data-checked="false">冷藏柜温度在0到4度之间</li></ul>
<p>超过三天的鲜奶油一律不再使用。</p>`,
  },
  {
    subject: '工资周五发放',
    noticeType: '人事',
    daysAgo: 12,
    time: '15:35',
    readBy: ['zhao', 'sun', 'zhou', 'wu'],
    detail: '<p>上个月的工资<b>周五</b>到账，请在工资条里核对；有疑问的，周三前找吴霜降。</p>',
  },
  {
    subject: '新烤箱使用培训',
    noticeType: '培训',
    daysAgo: 4,
    time: '10:05',
    readers: ['sun', 'zhou'],
    readBy: ['sun'],
    detail: `<h2>周四下午三点，河坊街店后厨</h2>
<ol><li>预热和分层温度</li><li>清洗蒸汽管</li><li>报警以后怎么办</li></ol><p>请带上笔和本子。</p>`,
  },
  {
    subject: '周末排班',
    noticeType: '排班',
    daysAgo: 1,
    time: '11:40',
    readBy: ['zhao', 'sun'],
    comments: [
      ['sun', '我周日想换成早班，可以吗？'],
      ['zhao', ' @孙芒种 可以，我和你换'],
    ],
    detail: `<p>各位同事：</p>
<p>这个周末的排班如下，<b>请在周五前确认</b>。</p>
<table>
<tr><th>日期</th><th>早班</th><th>晚班</th></tr>
<tr><td>周六</td><td>孙芒种</td><td>周白露</td></tr>
<tr><td>周日</td><td>赵立春</td><td>孙芒种</td></tr>
</table>
<ol><li>生日蛋糕提前一天备货</li><li>打烊前核对现金</li></ol>
<p>需要换班的，请在下面留言。</p>`,
  },
]

/** Adds notices of a few weeks. Some people haven't read the latest ones yet. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  // Every `noticeType` used in `notices` should be in this list.
  const names = ['制度', '排班', '人事', '培训']
  await db.insert(dictionaryEntry).values(names.map((name) => ({ teamId, list: 'notice/noticetype', name })))
  for (const { daysAgo, time, readBy, readers = [], comments = [], ...written } of notices) {
    const published = workingTime(dateAgo(daysAgo), time)
    // The text is cast to a timestamp so that the database can add the minutes. For 周末排班,
    // published at 11:40, step 1 is 12:03 and step 3 is 12:49.
    const after = (steps: number) => sql`${published}::timestamp + ${steps * 23} * interval '1 minute'`
    const readerIds = readers.map((who) => people[who])
    // One row is inserted, so one comes back; the default is there for the type checker. `written`
    // holds the remaining fields, which must all be columns of the table.
    const [{ noticeId } = { noticeId: '' }] = await db
      .insert(notice)
      .values({ teamId, creatorId: people.lin, readerIds, createDate: after(0), ...written })
      .returning()
    // The author comes first and gets step 0: she has read the notice at the moment it is
    // published.
    const reading = (['lin', ...readBy] as const).map((who, index) => ({ userId: people[who], readAt: after(index) }))
    await db.insert(noticeReading).values(reading.map((read) => ({ teamId, noticeId, ...read })))
    // Steps 0 to 2 are taken by the author and two readers, so comments start at 3. A commented
    // notice with more readers would need a later start, or a comment would share its time with a
    // reading.
    for (const [index, [who, detail]] of comments.entries()) {
      const document = { teamId, docType: 'notice', docId: noticeId }
      await db.insert(comment).values({ ...document, userId: people[who], detail, replyDate: after(index + 3) })
    }
  }
}
