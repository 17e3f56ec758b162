/*
 * Fills a team with thank-you flowers and the likes and comments on them. The list names people by
 * key and times by days before the run, and `addSampleRecords` turns both into column values.
 * Flowers are inserted first, because likes and comments refer to the `starId` that the database
 * gives each flower.
 */
import type { Database } from '../database'
import { changeSettings } from '../domain/teamRecord'
import { comment, like } from '../tables/comments'
import { flower } from '../tables/star'
import { variedTime } from './shared/dates'
import type { SampleUserIds, SamplePersonKey } from './shared/people'

interface SampleFlower {
  daysAgo: number
  from: SamplePersonKey
  to: SamplePersonKey
  reason: string
  /**
   * Becomes `ifRealName` 'N'. The row still holds the sender's id, so hiding the name is left to
   * whatever shows the flower.
   */
  isAnonymous?: boolean
  likedBy?: SamplePersonKey[]
  /**
   * Pairs of author and text. Their order in the list also sets their times.
   */
  comments?: [SamplePersonKey, string][]
}

/** Flowers with which members have thanked each other in the last half year. */
const flowers: SampleFlower[] = [
  { daysAgo: 171, from: 'lin', to: 'zhao', reason: '商场的甜品柜提前两天开张，第一天就卖空了。' },
  { daysAgo: 158, from: 'zhou', to: 'sun', reason: '帮我把二十袋面粉搬进库房，还一直笑着。' },
  { daysAgo: 140, from: 'zhao', to: 'zhou', reason: '可颂的层次越来越漂亮，老顾客都问换了师傅没有。' },
  { daysAgo: 126, from: 'sun', to: 'wu', reason: '报销单当天就处理好，送货垫的油钱马上就到了。' },
  { daysAgo: 109, from: 'wu', to: 'sun', reason: '小票按日期贴得整整齐齐。' },
  { daysAgo: 96, from: 'lin', to: 'zhou', reason: '发现配方里的盐多写了一个零，救回一整炉面包。' },
  { daysAgo: 82, from: 'zhou', to: 'zhao', reason: '教我排班，讲了三遍也不急。', isAnonymous: true },
  { daysAgo: 67, from: 'zhao', to: 'sun', reason: '下着大雨送蛋糕，奶油花一朵没歪。' },
  { daysAgo: 51, from: 'sun', to: 'zhou', reason: '下班后留下来，帮我补做了送错的那一单。' },
  { daysAgo: 38, from: 'lin', to: 'wu', reason: '盘点的账一分不差。' },
  { daysAgo: 27, from: 'wu', to: 'zhou', reason: '生日那天收到你烤的小蛋糕，谢谢！', likedBy: ['sun'] },
  { daysAgo: 23, from: 'zhao', to: 'zhou', reason: '新来的学徒都说你教得最清楚。', likedBy: ['lin', 'wu'] },
  { daysAgo: 19, from: 'zhou', to: 'sun', reason: '客户临时改地址，你一个电话就协调好了。' },
  { daysAgo: 15, from: 'sun', to: 'zhao', reason: '每周排班都照顾到大家的家里事。', isAnonymous: true },
  {
    daysAgo: 11,
    from: 'lin',
    to: 'sun',
    reason: '连续三个月送货零投诉。',
    likedBy: ['zhao', 'zhou', 'wu'],
    comments: [
      ['zhou', '实至名归！'],
      ['sun', '谢谢大家，是盒子包得好。'],
    ],
  },
  { daysAgo: 8, from: 'sun', to: 'zhou', reason: '栗子蛋糕的裱花太好看了，顾客拍了半天照。' },
  { daysAgo: 5, from: 'wu', to: 'zhao', reason: '进货单写得清楚，对账快了一半。', likedBy: ['lin'] },
  {
    daysAgo: 3,
    from: 'zhao',
    to: 'zhou',
    reason: '加班赶出六个节日礼盒，没耽误取货。',
    comments: [['lin', '辛苦了！']],
  },
  {
    daysAgo: 1,
    from: 'zhou',
    to: 'wu',
    reason: '悄悄给休息间添了热水壶，冬天有热茶喝。',
    isAnonymous: true,
    likedBy: ['zhao', 'sun'],
    comments: [['wu', '是谁呀？谢谢你！']],
  },
  { daysAgo: 0, from: 'lin', to: 'zhou', reason: '老客户点名要你做下周的婚礼蛋糕。', likedBy: ['zhao'] },
]

export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  await changeSettings(db, { teamId }, { monthStarQty: 10 })
  const given = await db
    .insert(flower)
    .values(
      flowers.map(({ daysAgo, from, to, reason, isAnonymous }) => ({
        ...{ teamId, senderId: people[from], receiverId: people[to], reason },
        ifRealName: isAnonymous ? ('N' as const) : ('Y' as const),
        sendDate: variedTime(daysAgo),
      })),
    )
    .returning()
  // Joins each flower to its new id by position, so the returned rows must be in the order of
  // `flowers`. Sorting or filtering either list in between would attach likes and comments to the
  // wrong flower.
  const withId = flowers.map((each, index) => ({ ...each, docId: given[index]!.starId }))
  // The second argument of `variedTime` grows with the position in `likedBy`: 17, 34 and 51 for
  // three likes, so they don't share one value. A flower without likes adds no rows, but the whole
  // list must not end up empty, since Drizzle throws when `values` gets an empty array.
  await db.insert(like).values(
    withId.flatMap(({ docId, daysAgo, likedBy = [] }) =>
      likedBy.map((who, index) => ({
        teamId,
        docId,
        userId: people[who],
        likedAt: variedTime(daysAgo, (index + 1) * 17),
      })),
    ),
  )
  // Comments work like the likes, in steps of 23. They also need `docType`, which tells comments
  // on flowers from those on other documents in the same table.
  await db.insert(comment).values(
    withId.flatMap(({ docId, daysAgo, comments = [] }) =>
      comments.map(([who, detail], index) => ({
        ...{ teamId, docType: 'star', docId, userId: people[who], detail },
        replyDate: variedTime(daysAgo, (index + 1) * 23),
      })),
    ),
  )
}
