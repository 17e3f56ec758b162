import dayjs from 'dayjs'
import { and, eq, sql } from 'drizzle-orm'
import { newTeamSettings, products } from '../../products'
import { now } from '../../rules/dates'
import type { Database } from '../database'
import type { Call } from '../calls/call'
import { findTeamAndCaller, permitsOf, type Membership, type Team } from '../calls/guards'
import { canNotify } from '../external/notices'
import { fileAddress } from '../external/storage'
import { settings } from '../settings'
import { account } from '../tables/people'
import { team as teams, teamApply } from '../tables/teams'

/** The team's settings. Those that the product got only after the team was created have their default values. */
export const settingsOf = ({ projectId, settings }: Pick<Team, 'projectId' | 'settings'>) => ({
  ...(newTeamSettings(products[projectId]!) as Record<string, string | number>),
  ...settings,
})

/** Converts a time of the server to the team's time zone. Only attendance teams have one of their own. */
export function localTimeOf(team: Pick<Team, 'projectId' | 'settings'>, time = now()) {
  const { timeZone } = settingsOf(team)
  if (timeZone === undefined) return time
  const there = new Date(dayjs(time).valueOf() + Number(timeZone) * 3_600_000)
  return there.toISOString().slice(0, 19).replace('T', ' ')
}

/** Changes only these settings: somebody else may be changing others at the same moment. */
export const changeSettings = (db: Database, { teamId }: Pick<Team, 'teamId'>, changed: Team['settings']) =>
  db
    .update(teams)
    .set({ settings: sql`${teams.settings} || ${JSON.stringify(changed)}::jsonb` })
    .where(eq(teams.teamId, teamId))

/** The team as its pages read it: its own fields and settings, and who the caller is in it. */
async function teamRecord(db: Database, membership: Membership) {
  const { team, member } = membership
  const [person] = await db
    .select({
      avatarUrl: account.avatarUrl,
      smallAvatarUrl: account.smallAvatarUrl,
      applyQty: db.$count(teamApply, and(eq(teamApply.teamId, team.teamId), eq(teamApply.status, 'pending'))),
    })
    .from(account)
    .where(eq(account.userId, member.userId))
  const isAdministrator = team.adminId === member.userId
  const { settings: _settings, shopFront, createdAt: _, ...ownFields } = team
  const { carouselObj, ...restOfShopFront } = shopFront
  return {
    ...settingsOf(team),
    ...restOfShopFront,
    carouselObj: carouselObj?.map((slide) => ({ ...slide, imgFileUrl: fileAddress(team.teamId, slide.imgFileId) })),
    ...ownFields,
    ...person!,
    userId: member.userId,
    userName: member.userName,
    role: member.role,
    ifAdmin: isAdministrator ? ('Y' as const) : ('N' as const),
    /** Number of open applications to join, for the administrator, who decides on them. */
    applyQty: isAdministrator ? person!.applyQty : 0,
    permitActs: permitsOf(membership),
    /** Time zone of times in requests and replies, not the phone's. Clockings use their team's time zone. */
    serverTimeZone: settings.timeZone,
    ifCanNotify: canNotify() ? ('Y' as const) : ('N' as const),
  }
}

export type TeamRecord = Awaited<ReturnType<typeof teamRecord>>

/** Returns the team as its pages read it. Former members, and members of a dissolved team, get only `ifValue: 'N'`. */
export async function readTeam(db: Database, { userId, projectId }: Call, teamId: string) {
  const found = await findTeamAndCaller(db, teamId, userId!)
  const isThere = found?.team.ifValue === 'Y' && found.team.projectId === projectId
  if (!isThere || found.member?.ifValue !== 'Y') return { teamId, ifValue: 'N' } as TeamRecord
  return teamRecord(db, { team: found.team, member: found.member })
}
