/*
 * Lets an administrator set whose customers a member sees, and lets members switch their own daily
 * report on or off. The handlers save their choice through `updateMember`. Both subscription
 * endpoints end in `subscribe`, which stores the choice on the member first and then hands it to
 * `switchDailyReports`.
 */
import { eq } from 'drizzle-orm'
import { overwrite, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator, anyMember, type Team } from '../../calls/guards'
import type { Database } from '../../database'
import type { YesNo } from '../../database/columns'
import { requireNotices } from '../../external/notices'
import { switchDailyReports } from '../../domain/dailyReports'
import { updateMember } from '../../domain/members'
import { teamMember } from '../../tables/teams'

/** Chooses whose customers an ordinary member sees beside their own; `permitUserIds` is joined by commas. */
export const updatePermitUserIds = overwrite(
  administrator,
  { userId: fields.id, permitUserIds: fields.text('可看用户', 200_000) },
  async ({ db, team }, { userId, permitUserIds }) => {
    // Ids are kept only if they belong to a member of this team, and repeats fall away: with
    // members a, b and c, the text `c,x,c` is stored as just c.
    const sent = new Set(permitUserIds.split(','))
    const members = await db
      .select({ userId: teamMember.userId })
      .from(teamMember)
      .where(eq(teamMember.teamId, team.teamId))
    const chosen = members.map((member) => member.userId).filter((id) => sent.has(id))
    await updateMember(db, team, userId, { permitUserIds: chosen })
    return saved()
  },
)

/** Subscribes the caller to the daily report. */
export const setSubscribe = overwrite(anyMember, {}, ({ db, team, member }) => {
  // Checked for subscribing only, so members can unsubscribe whatever the outcome here.
  requireNotices()
  return subscribe(db, team, member.userId, 'Y')
})
export const setUnSubscribe = overwrite(anyMember, {}, ({ db, team, member }) =>
  subscribe(db, team, member.userId, 'N'),
)

async function subscribe(db: Database, team: Team, userId: string, ifSubscribeReport: YesNo) {
  await updateMember(db, team, userId, { ifSubscribeReport })
  await switchDailyReports(db, team.teamId, userId, ifSubscribeReport)
}
