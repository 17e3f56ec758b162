/*
 * Offers the standard accounts whose numbers are still absent from the team's own accounts, one
 * page at a time and, if asked, of a single type.
 */
import { eq } from 'drizzle-orm'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { standardAccounts } from '../../domain/acct/chartOfAccounts'
import { acctAccount } from '../../tables/acct'
import { accountTypeFilter } from '../../domain/acct/books'

/** Standard accounts of the first level that the team hasn't added yet. */
export const getListForAdd = query(
  anyMember,
  { acType: accountTypeFilter, ...fields.paging },
  async ({ db, team }, { acType, page, rows }) => {
    const own = await db.select({ acId: acctAccount.acId }).from(acctAccount).where(eq(acctAccount.teamId, team.teamId))
    const numbers = new Set(own.map(({ acId }) => acId))
    // The number alone decides, so an account that the team has under another name is left out
    // too. An empty `acType` admits each type.
    const missing = standardAccounts.filter(({ acId, type }) => !numbers.has(acId) && (!acType || type === acType))
    return {
      list: missing.slice((page - 1) * rows, page * rows).map(({ acId, acName, type }) => ({ acId, acName, type })),
    }
  },
)
