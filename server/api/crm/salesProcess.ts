import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { countAlerts, pageOfAlerts, type AlertKind } from '../../domain/crm/alerts'

/** Counts only the caller's own records, because a tap on the number opens the list of these. */
const getQty = (kind: AlertKind) =>
  query(anyMember, {}, ({ db, ...membership }) => countAlerts(db, membership, kind, membership.member.userId))
const getList = (kind: AlertKind) =>
  query(anyMember, { salesId: fields.optionalId, ...fields.paging }, ({ db, ...membership }, asked) =>
    pageOfAlerts(db, membership, kind, asked),
  )

/** Number of customers and leads that have been in one status for too long. */
export const getAlertQty = getQty('process')
export const getAlertList = getList('process')

/** Number of customers and leads that should go back into the public pool, from which members can claim them. */
export const getSetPublicQty = getQty('pool')
export const getSetPublicList = getList('pool')
