import { eq } from 'drizzle-orm'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { attendBuka } from '../../tables/attend'
import { noticeOfFlow } from '../flow/notices'

/**
 * Prepares a notice about an application, such as for leave: to the next approver if there is one, else to the
 * applicant.
 */
export async function noticeOfAttendanceApplication(db: Database, membership: Membership, bukaId: string) {
  const [found] = await db.select().from(attendBuka).where(eq(attendBuka.bukaId, bukaId))
  const { bukaType, startDate, endDate } = found!
  return noticeOfFlow(db, membership, bukaId, {
    subject: `${bukaType} ${startDate === endDate ? startDate : `${startDate}~${endDate}`}`,
    page: `/attend/work/info?bukaId=${bukaId}&teamId=${membership.team.teamId}`,
  })
}
