import * as v from 'valibot'
import { command } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyone, findMembership } from '../../calls/guards'
import { accessLog } from '../../tables/traces'

/** Whatever the body holds in place of an id means none. */
const idOrNone = v.fallback(fields.optionalId, undefined)

/** Notes which page a member has opened. Everybody gets the same answer: a log is no reason to disturb anyone. */
export const create = command(
  anyone,
  { teamId: idOrNone, recId: idOrNone, page: fields.text('页面') },
  async ({ db, userId }, { teamId, recId, page }) => {
    if (!userId || !teamId) return
    const found = await findMembership(db, teamId, userId)
    if (found?.mayReach && found.member?.ifValue === 'Y')
      await db.insert(accessLog).values({ teamId, userId, recId, page })
  },
)
