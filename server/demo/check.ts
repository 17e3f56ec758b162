/*
 * Creates inspection points with their checklists, groups them, and writes a record for each point
 * in each round of the last two weeks. The points returned by the insert feed both the groups and
 * the records, so they have to be created first.
 */
import type { Database } from '../database'
import { changeSettings } from '../domain/teamRecord'
import { checkGroup, checkPoint, checkRecord } from '../tables/check'
import { variedTime } from './shared/dates'
import type { SampleUserIds } from './shared/people'

/**
 * `idsOf` refers to these places by position, so inserting or moving one changes the groups. A
 * place may have no checklist; its records then have an empty list of results.
 */
const places = [
  { pointNo: 'XJ-001', pointName: '大门', detail: '每天开门和关门时各看一次', items: ['门锁完好', '门口没有杂物'] },
  { pointNo: 'XJ-002', pointName: '配电箱', detail: '手要干燥，不要打开内盖', items: ['箱门关好', '没有异味和发热'] },
  {
    pointNo: 'XJ-003',
    pointName: '灭火器',
    detail: '指针应在绿色区域',
    items: ['压力正常', '铅封完好', '前方没有遮挡'],
  },
  { pointNo: 'XJ-004', pointName: '仓库', detail: '', items: ['地面干燥', '货物码放整齐'] },
  { pointNo: 'XJ-005', pointName: '后院', detail: '雨后留意排水口', items: [] },
]

/** Adds two weeks of inspections, in which a leak was found twice. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  await changeSettings(db, { teamId }, { ifEnableManual: 'Y' })
  const points = await db
    .insert(checkPoint)
    .values(
      places.map(({ items, ...place }) => ({
        ...{ teamId, creatorId: people.lin, remarkFlag: 1 as const, imgFlag: 1 as const, videoFlag: 0 as const },
        ...place,
        billList: items.map((name) => ({ name })),
      })),
    )
    .returning()
  const idsOf = (...numbers: number[]) => numbers.map((number) => points[number]!.pointId)
  await db.insert(checkGroup).values([
    { teamId, groupName: '安全巡检', pointIds: idsOf(0, 1, 2), userIds: [people.lin, people.sun, people.zhou] },
    { teamId, groupName: '仓库巡检', pointIds: idsOf(3, 4), userIds: [people.lin, people.sun, people.zhou] },
  ])

  // Counts from 13 days ago to today and skips 10 and 4 days ago, which leaves 12 rounds, or 60
  // records for five points.
  const rounds = Array.from({ length: 14 }, (_, index) => 13 - index).filter((daysAgo) => daysAgo % 6 !== 4)
  await db.insert(checkRecord).values(
    rounds.flatMap((daysAgo) =>
      points.map(({ pointId, pointName, billList }, index) => {
        // Both days are among the rounds, and both are odd, so `zhou` reports the leak each time.
        const leaks = pointName === '仓库' && (daysAgo === 7 || daysAgo === 1)
        // In case of a leak, only the first item of the checklist fails, the dry floor. The offset
        // for the time grows from point to point: 7 days ago the factor is 4 + 7 % 3 = 5, giving
        // 0, 5, 10, 15 and 20.
        return {
          ...{ teamId, pointId, userId: daysAgo % 2 ? people.zhou : people.sun },
          checkResult: leaks ? ('N' as const) : ('Y' as const),
          remark: leaks ? '窗边地面有水，已用盆接住，需要修窗' : '',
          billResultList: billList.map(({ name }, item) => ({
            ...{ name, value: leaks && !item ? ('N' as const) : ('Y' as const), detail: '' },
          })),
          checkDate: variedTime(daysAgo, index * (4 + (daysAgo % 3))),
        }
      }),
    ),
  )
}
