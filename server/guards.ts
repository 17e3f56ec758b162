import { and, eq, getTableColumns, type InferSelectModel } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import type { Database } from './database'
import type { Call, Guard } from './endpoint'
import { id } from './fields'
import { permitsOf } from './permits'
import { Refusal, refuse, refuseRight } from './refusal'
import { team as teams, teamMember } from './tables/teams'

export type Team = InferSelectModel<typeof teams>
/** The member as the team knows them; `role` says "管理员" for the one whom the team names. */
export type Member = InferSelectModel<typeof teamMember>
export interface Membership {
  team: Team
  member: Member
}

export const anyone: Guard<{}, { userId?: string }> = {
  fields: {},
  letsStrangersIn: true,
  admit: async (_db, call) => ({ userId: call.userId }),
}

export const signedIn: Guard<{}, { userId: string }> = {
  fields: {},
  admit: async (_db, call) => ({ userId: call.userId! }),
}

type Allows = (membership: Membership) => boolean

/** A guard for members of the team whose id the body brings; `allows` narrows it further. */
const membersWho = (allows: Allows): TeamGuard => ({
  fields: { teamId: id },
  allows,
  admit: (db, call, { teamId }) => admitMember(db, call, teamId, allows),
})

export interface TeamGuard extends Guard<{ teamId: typeof id }, Membership> {
  allows: Allows
}

export const isAdministrator = ({ team, member }: Membership) => team.adminId === member.userId
export const isSupervisor = (membership: Membership) => isAdministrator(membership) || membership.member.role === '主管'

export const anyMember = membersWho(() => true)
export const administrator = membersWho(isAdministrator)
/** "管理员" or "主管". */
export const supervisor = membersWho(isSupervisor)
/** The administrator, and members with one of these roles. */
export const role = (...roles: string[]) =>
  membersWho((membership) => isAdministrator(membership) || roles.includes(membership.member.role))

/** Members to whom this single permission was granted, as products/ lists them. */
export const permit = (permitId: string) => membersWho((membership) => permitsOf(membership).includes(permitId))

/**
 * For calls that carry only a record's id: loads the record, takes the team from it, and then asks
 * `guard` about that team. The record's table needs a `teamId`.
 */
export function ownerOf<T extends PgTable, Key extends string & keyof InferSelectModel<T>>(
  table: T,
  key: Key,
  guard: TeamGuard = anyMember,
): Guard<Record<Key, typeof id>, Membership & { record: InferSelectModel<T> }> {
  return {
    fields: { [key]: id } as Record<Key, typeof id>,
    async admit(db, call, body) {
      const recordId = (body as Record<Key, string>)[key]
      const [record] = (await db
        .select()
        .from(table as PgTable)
        .where(eq(getTableColumns(table)[key]!, recordId))) as (InferSelectModel<T> & { teamId: string })[]
      if (!record) refuse('记录不存在或已被删除')
      return { record, ...(await admitMember(db, call, record.teamId, guard.allows)) }
    },
  }
}

async function admitMember(db: Database, call: Call, teamId: string, allows: Allows) {
  const membership = await findMembership(db, teamId, call.userId!)
  // Another product's path must not reach into this team, where other rights hold.
  const inProduct = !call.projectId || membership?.team.projectId === call.projectId
  if (!membership || !inProduct || membership.team.ifValue === 'N') throw new Refusal('noTeam')
  const { team, member } = membership
  if (!member || member.ifValue === 'N') throw new Refusal('noMember')
  if (!allows({ team, member })) refuseRight()
  return { team, member }
}

/** The team with the person's own row in it, whatever state both are in. */
export async function findMembership(db: Database, teamId: string, userId: string) {
  const [found] = await db
    .select({ team: teams, member: teamMember })
    .from(teams)
    .leftJoin(teamMember, and(eq(teamMember.teamId, teams.teamId), eq(teamMember.userId, userId)))
    .where(eq(teams.teamId, teamId))
  if (found?.member && found.team.adminId === userId) found.member.role = '管理员'
  return found
}
