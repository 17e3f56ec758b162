import { isSupervisor, stricterGuard, recordGuard, type Membership } from '../../calls/guards'
import { crmMarketAct } from '../../tables/crmDeals'

/** Members may change follow-ups and marketing activities that they wrote themselves, supervisors all of them. */
export const isWriterOrSupervisor = (membership: Membership, { editorId }: { editorId: string }) =>
  isSupervisor(membership) || editorId === membership.member.userId

export const activityEditor = stricterGuard(
  recordGuard(crmMarketAct, 'actId'),
  'writer of the activity',
  ({ record, ...membership }) => isWriterOrSupervisor(membership, record),
)
