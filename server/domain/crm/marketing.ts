import { isSupervisor, narrowed, recordGuard, type Membership } from '../../calls/guards'
import { crmMarketAct } from '../../tables/crmDeals'

/** What members wrote is changed by them and by those who lead the team. */
export const mayChange = (membership: Membership, { editorId }: { editorId: string }) =>
  isSupervisor(membership) || editorId === membership.member.userId

export const activityEditor = narrowed(
  recordGuard(crmMarketAct, 'actId'),
  'writer of the activity',
  ({ record, ...membership }) => mayChange(membership, record),
)
