/*
 * Adds goods that are lent or given away, one stock receipt, and requests in various states. The
 * goods come first, because the receipt and the requests refer to them by their index in the
 * returned ids. Each request becomes a head row and its lines, plus return rows if the goods came
 * back. Its status and due day decide which dates are filled in.
 */
import type { LendStatus } from '../../rules/lend'
import type { Database } from '../database'
import { nextDocumentNumber } from '../domain/numbering'
import { lend, lendLine, lendReturn } from '../tables/lend'
import { dateAgo } from './shared/dates'
import { addSampleGoods, addSampleStockNotes } from './shared/goods'
import type { SampleUserIds, SamplePersonKey } from './shared/people'

/**
 * `dueDaysAgo` makes a request a loan, and `status` decides how far it has got. A request that is
 * 已归还 must have `dueDaysAgo`, since the day of return is taken from it.
 */
interface SampleRequest {
  who: SamplePersonKey
  daysAgo: number
  status: LendStatus
  /** Number of days since the goods were due; left out if they needn't be returned. */
  dueDaysAgo?: number
  remark?: string
  approveRemark?: string
  /** Goods, by their index in the list of all goods, and quantities. */
  lines: [index: number, qty: string][]
}

/** Adds what the bakery lends and gives to its people. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  // The index counts on across the categories: 0 is 投影仪, 1 保温箱, 2 裱花袋 and 3 隔热手套. Goods added
  // anywhere but at the end shift the numbers used in the lines below.
  const prodIds = await addSampleGoods(db, teamId, people, {
    设备: [
      {
        prodName: '投影仪',
        icon: 'mdiProjector',
        remark: '含遥控器和电源线',
        unit: '台',
        prodType: 'LEND',
        initQty: '2',
      },
      { prodName: '保温箱', icon: 'mdiArchive', remark: '用完请洗净晾干', unit: '个', prodType: 'LEND', initQty: '3' },
    ],
    耗材: [
      { prodName: '裱花袋', icon: 'mdiCupcake', remark: '一次性，中号', unit: '个', prodType: 'DRAW', initQty: '200' },
      { prodName: '隔热手套', icon: 'mdiBoxingGlove', unit: '双', initQty: '40' },
    ],
  })
  await addSampleStockNotes(db, teamId, people, prodIds, [
    {
      daysAgo: 5,
      direction: 'in',
      lines: [
        [2, '100'],
        [3, '20'],
      ],
    },
  ])
  // The requests fit together with the stock: there are 2 projectors and 孙芒种 still has one, so the
  // later request for 2 is refused with a remark that one is out.
  await addRequests(db, teamId, people, prodIds, [
    { who: 'zhou', daysAgo: 12, status: '已归还', dueDaysAgo: 10, lines: [[1, '2']], remark: '婚礼甜品台' },
    { who: 'sun', daysAgo: 9, status: '待归还', dueDaysAgo: 2, lines: [[0, '1']], remark: '给客户看新品' },
    { who: 'wu', daysAgo: 4, status: '已出库', lines: [[3, '2']] },
    {
      who: 'zhou',
      daysAgo: 3,
      status: '已拒绝',
      dueDaysAgo: 1,
      lines: [[0, '2']],
      approveRemark: '还有一台借出未还，请先借一台',
    },
    { who: 'lin', daysAgo: 1, status: '待归还', dueDaysAgo: 0, lines: [[1, '1']] },
    {
      who: 'zhou',
      daysAgo: 1,
      status: '待出库',
      lines: [
        [2, '20'],
        [3, '1'],
      ],
    },
    { who: 'sun', daysAgo: 0, status: '待审批', dueDaysAgo: 0, lines: [[1, '1']], remark: '今天下午送下午茶' },
  ])
}

/** Adds requests, with the times at which they were approved, handed out and returned. */
async function addRequests(
  db: Database,
  teamId: string,
  people: SampleUserIds,
  prodIds: readonly string[],
  requests: readonly SampleRequest[],
) {
  // One after another, so that each document number is asked for after the request before it is
  // stored. What remains in `remarks` goes straight into the row, so a new field of
  // `SampleRequest` must be a column or be taken out here.
  for (const { who, daysAgo, status, dueDaysAgo, lines, ...remarks } of requests) {
    const day = dateAgo(daysAgo)
    // Compared with undefined, because 0 is a loan that is due today.
    const isLoan = dueDaysAgo !== undefined
    const isOut = ['待归还', '已归还', '已出库'].includes(status)
    const isBack = status === '已归还'
    // For example, if today is 10 March, a loan with `daysAgo` 9 and `dueDaysAgo` 2 runs from 1 to
    // 8 March. As 待归还 it has been approved at 09:05 and handed out at 09:30, with no return date.
    // A refused request also gets the time of approval, as it has been decided on.
    const [created] = await db
      .insert(lend)
      .values({
        ...remarks,
        teamId,
        lendNo: await nextDocumentNumber(db, teamId, isLoan ? 'JY' : 'LY', day),
        lendUserId: people[who],
        ifNeedReturn: isLoan ? 'Y' : 'N',
        startDate: isLoan ? day : null,
        endDate: isLoan ? dateAgo(dueDaysAgo) : null,
        lendStatus: status,
        applyDate: `${day} 08:40:00`,
        approveDate: status === '待审批' ? null : `${day} 09:05:00`,
        lendDate: isOut ? `${day} 09:30:00` : null,
        returnDate: isBack ? `${dateAgo(dueDaysAgo!)} 17:20:00` : null,
      })
      .returning({ lendId: lend.lendId })
    // Goods come back completely or not at all: the returned quantity is that of the line, or 0.
    await db.insert(lendLine).values(
      lines.map(([index, lendQty], position) => ({
        ...{ ...created!, teamId, position, prodId: prodIds[index]!, lendQty },
        returnQty: isBack ? lendQty : '0',
      })),
    )
    // Returns are dated on the due day, the same day as `returnDate` in the head row.
    if (!isBack) continue
    await db.insert(lendReturn).values(
      lines.map(([index, qty]) => ({
        ...{ ...created!, teamId, prodId: prodIds[index]!, qty },
        returnDay: dateAgo(dueDaysAgo!),
      })),
    )
  }
}
