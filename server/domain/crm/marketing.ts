import { isSupervisor, narrowed, recordGuard, type Membership } from '../../calls/guards'
import { crmMarketAct } from '../../tables/crmDeals'

/** Members may change follow-ups and marketing activities that they wrote themselves, supervisors all of them. */
export const mayChange = (membership: Membership, { editorId }: { editorId: string }) =>
  isSupervisor(membership) || editorId === membership.member.userId

export const activityEditor = narrowed(
  recordGuard(crmMarketAct, 'actId'),
  'writer of the activity',
  ({ record, ...membership }) => mayChange(membership, record),
)
