import type { LendStatus } from '../../rules/lend'
import type { Database } from '../database'
import { nextNumber } from '../subjects/numbering'
import { lend, lendLine } from '../tables/lend'
import { dateAgo } from './goods'
import type { SamplePeople, SamplePerson } from './people'

export interface SampleRequest {
  who: SamplePerson
  daysAgo: number
  status: LendStatus
  /** How many days ago the goods were due; left out for what is taken for good. */
  dueDaysAgo?: number
  remark?: string
  approveRemark?: string
  /** Which of the goods, and how many. */
  lines: [place: number, qty: string][]
}

/** Requests as they stand after the steps that led to their status, each taken on the day of the request. */
export async function addSampleRequests(
  db: Database,
  teamId: string,
  people: SamplePeople,
  prodIds: readonly string[],
  requests: readonly SampleRequest[],
) {
  for (const { who, daysAgo, status, dueDaysAgo, lines, ...remarks } of requests) {
    const day = dateAgo(daysAgo)
    const isLoan = dueDaysAgo !== undefined
    const isOut = ['待归还', '已归还', '已出库'].includes(status)
    const isBack = status === '已归还'
    const [created] = await db
      .insert(lend)
      .values({
        ...remarks,
        teamId,
        lendNo: await nextNumber(db, teamId, isLoan ? 'JY' : 'LY', lend.lendNo, day),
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
    await db.insert(lendLine).values(
      lines.map(([place, lendQty], position) => ({
        ...{ ...created!, teamId, position, prodId: prodIds[place]!, lendQty },
        returnQty: isBack ? lendQty : '0',
      })),
    )
  }
}
