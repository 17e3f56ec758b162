import { eq } from 'drizzle-orm'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { attendBuka } from '../../tables/attend'
import { notifyOfFlow } from '../flow/notices'

/** Notifies people of an application, such as for leave: the next approver if there is one, else the applicant. */
export async function notifyOfAttendanceApplication(db: Database, membership: Membership, bukaId: string) {
  const [found] = await db.select().from(attendBuka).where(eq(attendBuka.bukaId, bukaId))
  const { bukaType, startDate, endDate } = found!
  return notifyOfFlow(db, membership, bukaId, {
    subject: `${bukaType} ${startDate === endDate ? startDate : `${startDate}~${endDate}`}`,
    page: `/attend/work/info?bukaId=${bukaId}&teamId=${membership.team.teamId}`,
  })
}
