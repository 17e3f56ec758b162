import * as v from 'valibot'
import { command } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyone, findTeamAndMember } from '../../calls/guards'
import { accessLog } from '../../tables/traces'

/** Treats an invalid id as missing instead of refusing the call. */
const idOrNone = v.fallback(fields.optionalId, undefined)

/** Logs which page a member has opened. Never refuses: a missing entry is no reason to disturb anybody. */
export const create = command(
  anyone,
  { teamId: idOrNone, recId: idOrNone, page: fields.text('页面') },
  async ({ db, userId }, { teamId, recId, page }) => {
    if (!userId || !teamId) return
    const found = await findTeamAndMember(db, teamId, userId)
    if (found?.mayReach && found.member?.ifValue === 'Y')
      await db.insert(accessLog).values({ teamId, userId, recId, page })
  },
)
