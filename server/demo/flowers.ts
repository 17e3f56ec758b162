/*
 * Gives a team sample thank-you flowers, with likes and comments on some of them. The flowers are
 * inserted in one statement, and the returned ids are matched to the sample list by position, so
 * that likes and comments can refer to them. Times are worked out by the database from its own
 * clock, which puts reactions after the flower they belong to.
 */
import { sql } from 'drizzle-orm'
import type { Database } from '../database'
import { changeSettings } from '../subjects/teamRecord'
import { comment, like } from '../tables/comments'
import { flower } from '../tables/flowers'
import type { SamplePeople, SamplePerson } from './people'

interface SampleFlower {
  daysAgo: number
  from: SamplePerson
  to: SamplePerson
  reason: string
  /**
   * Left out, it means that the flower is sent under the real name.
   */
  isAnonymous?: boolean
  likedBy?: SamplePerson[]
  comments?: [SamplePerson, string][]
}

/** Half a year of thanks in the workshop. */
const flowers: SampleFlower[] = [
  { daysAgo: 171, from: 'lin', to: 'zhao', reason: '商场的展柜提前两天装好，客户当场加了订单。' },
  { daysAgo: 158, from: 'sun', to: 'zhou', reason: '帮我把一车板材卸完，腰都直不起来了还笑着。' },
  { daysAgo: 140, from: 'zhao', to: 'sun', reason: '抽屉滑轨全部重新调过，推起来没有一点声音。' },
  { daysAgo: 126, from: 'zhou', to: 'wu', reason: '报销单当天就处理好，出差不用再垫钱。' },
  { daysAgo: 109, from: 'wu', to: 'zhou', reason: '发票按日期贴得整整齐齐。' },
  { daysAgo: 96, from: 'lin', to: 'sun', reason: '发现图纸上的尺寸错误，省下一整张胡桃木。' },
  { daysAgo: 82, from: 'sun', to: 'zhao', reason: '教我用榫卯治具，讲了三遍也不急。', isAnonymous: true },
  { daysAgo: 67, from: 'zhao', to: 'zhou', reason: '雨天送货，家具一点没湿。' },
  { daysAgo: 51, from: 'zhou', to: 'sun', reason: '下班后留下来帮我修好了电刨。' },
  { daysAgo: 38, from: 'lin', to: 'wu', reason: '年中盘点的账一分不差。' },
  { daysAgo: 27, from: 'wu', to: 'sun', reason: '把财务室摇晃的桌子修好了，谢谢！', likedBy: ['zhou'] },
  { daysAgo: 23, from: 'zhao', to: 'sun', reason: '新来的学徒都说你教得最清楚。', likedBy: ['lin', 'wu'] },
  { daysAgo: 19, from: 'sun', to: 'zhou', reason: '客户临时改地址，你一个电话就协调好了。' },
  { daysAgo: 15, from: 'zhou', to: 'zhao', reason: '每周排班都照顾到大家的家里事。', isAnonymous: true },
  {
    daysAgo: 11,
    from: 'lin',
    to: 'zhou',
    reason: '连续三个月送货零投诉。',
    likedBy: ['zhao', 'sun', 'wu'],
    comments: [
      ['sun', '实至名归！'],
      ['zhou', '谢谢大家，是车间包装得好。'],
    ],
  },
  { daysAgo: 8, from: 'zhou', to: 'sun', reason: '样品柜的倒角磨得真漂亮，客户摸了半天。' },
  { daysAgo: 5, from: 'wu', to: 'zhao', reason: '材料单写得清楚，对账快了一半。', likedBy: ['lin'] },
  {
    daysAgo: 3,
    from: 'zhao',
    to: 'sun',
    reason: '加班把断掉的椅腿换好，没耽误交货。',
    comments: [['lin', '辛苦了！']],
  },
  {
    daysAgo: 1,
    from: 'sun',
    to: 'wu',
    reason: '悄悄给车间添了热水壶，冬天有热茶喝。',
    isAnonymous: true,
    likedBy: ['zhao', 'zhou'],
    comments: [['wu', '是谁呀？谢谢你！']],
  },
  { daysAgo: 0, from: 'lin', to: 'sun', reason: '今天的老客户点名要你做第二张书桌。', likedBy: ['zhao'] },
]

/**
 * Step 0 is 68 minutes before the present time of day, and each further step is 17 minutes later:
 * 51, 34, then 17 minutes before. Step 4 is the present moment, so for a flower of today more than
 * four likes or comments would lie in the future.
 */
const momentsAfter = (daysAgo: number, steps: number) =>
  sql`date_trunc('second', localtimestamp) - ${daysAgo} * interval '1 day' - ${4 - steps} * interval '17 minutes'`

export async function addSampleFlowers(db: Database, teamId: string, people: SamplePeople) {
  await changeSettings(db, { teamId }, { monthStarQty: 10 })
  // The sender's id is saved for anonymous flowers too; only ifRealName sets them apart.
  const given = await db
    .insert(flower)
    .values(
      flowers.map(({ daysAgo, from, to, reason, isAnonymous }) => ({
        ...{ teamId, senderId: people[from], receiverId: people[to], reason },
        ifRealName: isAnonymous ? ('N' as const) : ('Y' as const),
        sendDate: momentsAfter(daysAgo, 0),
      })),
    )
    .returning()
  // Relies on the rows coming back in the order they were inserted; otherwise reactions would land
  // on the wrong flowers.
  const withId = flowers.map((each, place) => ({ ...each, docId: given[place]!.starId }))
  // One row for each person who liked a flower, and none where `likedBy` is missing. The flower of
  // 11 days ago gets zhao, sun and wu at steps 1, 2 and 3. At least one flower must keep a like,
  // as drizzle refuses an insert without rows.
  await db.insert(like).values(
    withId.flatMap(({ docId, daysAgo, likedBy = [] }) =>
      likedBy.map((who, place) => ({
        teamId,
        docId,
        userId: people[who],
        likedAt: momentsAfter(daysAgo, place + 1),
      })),
    ),
  )
  // Steps start at 1 here as well, so a flower's first comment has the same time as its first
  // like.
  await db.insert(comment).values(
    withId.flatMap(({ docId, daysAgo, comments = [] }) =>
      comments.map(([who, detail], place) => ({
        ...{ teamId, docType: 'star', docId, userId: people[who], detail },
        replyDate: momentsAfter(daysAgo, place + 1),
      })),
    ),
  )
}
