/*
 * Both queries count a team's flowers by member and month for the requested year through one
 * shared function; only the column that names the member, sender or receiver, differs.
 */
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { countByMemberAndMonth } from '../../domain/star/flowers'

const ofYear = { year: fields.wholeNumber('年份', 1900, 2200) }

export const getSendQtyListByYear = query(anyMember, ofYear, ({ db, ...membership }, { year }) =>
  countByMemberAndMonth(db, membership, year, 'senderId'),
)

export const getReceiveQtyListByYear = query(anyMember, ofYear, ({ db, ...membership }, { year }) =>
  countByMemberAndMonth(db, membership, year, 'receiverId'),
)
