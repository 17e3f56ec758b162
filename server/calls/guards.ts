import { and, eq, getTableColumns, inArray, sql, type InferSelectModel, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { createHash, createHmac, timingSafeEqual } from 'node:crypto'
import { allPermitsOf, products } from '../../products'
import type { Privilege, ProductId } from '../../products/types'
import type { Database } from '../database'
import type { Call } from './call'
import type { Fields, Guard } from './endpoint'
import { id, ids, text } from './fields'
import { preparedQuery } from './prepared'
import { Refusal, refuseGone, refuseAccess } from './refusal'
import { isWithinDemoLimits, demoAccountRefusal } from './samplePeople'
import { settings } from '../settings'
import { team as teams, teamMember } from '../tables/teams'

export type Team = InferSelectModel<typeof teams>
/** A member of a team. The administrator's `role` is always "管理员", whatever the table holds. */
export type Member = InferSelectModel<typeof teamMember>
export interface Membership {
  team: Team
  member: Member
}

export const anyone: Guard<{}, { userId?: string }> = {
  who: 'anyone',
  fields: {},
  allowsAnonymous: true,
  admit: async (_db, call) => ({ userId: call.userId }),
}

/** Anybody who is about to sign in, whether or not an earlier session is still valid. */
export const signingIn: Guard<{}, {}> = {
  who: 'anyone',
  fields: {},
  allowsAnonymous: true,
  ignoresSession: true,
  admit: async () => ({}),
}

export const signedIn: Guard<{}, { userId: string }> = {
  who: 'signed in',
  fields: {},
  admit: async (_db, call) => ({ userId: call.userId! }),
}

export const isServerStaff = (userId: string) => settings.staffUserIds.includes(userId)

/** The people who run this server. */
export const serverStaff: Guard<{}, { userId: string }> = {
  who: 'staff of this server',
  fields: {},
  async admit(_db, call) {
    if (!isServerStaff(call.userId!)) refuseAccess()
    return { userId: call.userId! }
  },
}

const digest = (text: string) => createHash('sha256').update(text).digest()
const isSecret = (sent: string, secret: string) => timingSafeEqual(digest(sent), digest(secret))

/** Key that opens only the inventory teams of which this person is the administrator. */
export const inventoryKeyOf = (adminId: string) =>
  `${adminId}-${createHmac('sha256', settings.inventoryKey).update(adminId).digest('hex')}`

/**
 * External inventory programs. They send the `INVENTORY_KEY` from the settings, which opens the teams of everybody, or a
 * key made from it: `onlyAdminId` is then the administrator whose teams it opens.
 */
export const inventoryProgram: Guard<{ key: ReturnType<typeof text> }, { onlyAdminId?: string }> = {
  who: 'inventory program',
  fields: { key: text('密钥') },
  allowsAnonymous: true,
  async admit(_db, _call, { key }) {
    if (!settings.inventoryKey) refuseAccess()
    if (isSecret(key, settings.inventoryKey)) return {}
    const onlyAdminId = /^(\d+)-/.exec(key)?.[1]
    if (!onlyAdminId || !isSecret(key, inventoryKeyOf(onlyAdminId))) refuseAccess()
    return { onlyAdminId }
  },
}

/** Anybody who has signed in and knows the team's id, which every link to the team contains. */
export const anyoneWithTeamLink: Guard<{ teamId: typeof id }, { userId: string; team: Team; member: Member | null }> = {
  who: 'anyone with the link',
  fields: { teamId: id },
  async admit(db, call, { teamId }) {
    const found = await findTeamAndCaller(db, teamId, call.userId!)
    const inProduct = !call.projectId || found?.team.projectId === call.projectId
    if (!inProduct || found?.team.ifValue !== 'Y') throw new Refusal('noTeam')
    return { userId: call.userId!, team: found.team, member: found.member }
  },
}

/**
 * Anybody who has signed in and has a link to a record of `table`, member or not. The endpoint itself must limit what
 * others may see and do.
 */
export function anyoneWithLinkTo<T extends PgTable, Key extends string>(
  table: T,
  sentAs: Key,
): Guard<Record<Key, typeof id>, { userId: string; team: Team; member: Member | null; record: InferSelectModel<T> }> {
  const column = getTableColumns(table)[sentAs]!
  return {
    who: anyoneWithTeamLink.who,
    fields: { [sentAs]: id } as Record<Key, typeof id>,
    records: () => [{ table, column, body: (id) => ({ [sentAs]: id }) }],
    async admit(db, call, body) {
      const [record] = await load(db, call, table, eq(column, (body as Record<Key, string>)[sentAs]))
      if (!record) refuseGone()
      return { record, ...(await anyoneWithTeamLink.admit(db, call, { teamId: record.teamId })) }
    },
  }
}

type Allows = (membership: Membership) => boolean

/** A guard for members of the team whose id the body contains. `allows` can narrow it further. */
const membersWho = (who: TeamGuard['who'], allows: Allows): TeamGuard => ({
  who,
  fields: { teamId: id },
  allows,
  admit: (db, call, { teamId }) => admitMember(db, call, teamId, allows),
})

export interface TeamGuard extends Guard<{ teamId: typeof id }, Membership> {
  allows: Allows
}

export const isAdministrator = ({ team, member }: Membership) => team.adminId === member.userId
/** True for the administrator, and for members with the role "主管". */
export const isSupervisor = (membership: Membership) => isAdministrator(membership) || membership.member.role === '主管'

export const anyMember = membersWho('member', () => true)
export const administrator = membersWho('管理员', isAdministrator)
/** The administrator ("管理员"), and members with the role "主管". */
export const supervisor = membersWho('管理员, 主管', isSupervisor)
/** The administrator, and members with one of these roles. */
export const role = (...roles: string[]) =>
  membersWho(
    ['管理员', ...roles].join(', '),
    (membership) => isAdministrator(membership) || roles.includes(membership.member.role),
  )

/** True for members who have all permissions: the administrator and, in most products, those with the role "主管". */
export function hasAllPermits({ team, member }: Membership) {
  const bindsSupervisors = products[team.projectId]!.permits?.bindSupervisors
  return member.userId === team.adminId || (member.role === '主管' && !bindsSupervisors)
}

/** The ids of all permissions that the member has. */
export const permitsOf = (membership: Membership): readonly string[] =>
  hasAllPermits(membership) ? allPermitsOf(products[membership.team.projectId]!) : membership.member.permitActs

/** Members who have at least one of these permissions; products/ lists those of each product. */
export const permit = (...permitIds: string[]) =>
  membersWho(`permit ${permitIds.join(' or ')}`, (membership) =>
    permitsOf(membership).some((granted) => permitIds.includes(granted)),
  )

const holders = (privilege: Privilege) => {
  if (privilege === 'member') return anyMember
  return privilege === 'supervisor' ? supervisor : permit(privilege.permit)
}

/** For endpoints that several products share: `rights` says for each product who may do `act`. */
export function allowedTo<Act extends string>(act: Act, rights: Readonly<Record<ProductId, Record<Act, Privilege>>>) {
  const guardIn = (projectId: ProductId) => holders(rights[projectId]![act])
  return membersWho(
    (projectId) => callersOf(guardIn(projectId), projectId),
    (membership) => guardIn(membership.team.projectId).allows(membership),
  )
}

/** Describes in words who may call an endpoint with this guard in a product, such as "管理员, 主管". */
export const callersOf = ({ who }: Pick<TeamGuard, 'who'>, projectId: ProductId) =>
  typeof who === 'string' ? who : who(projectId)

interface RecordChoice<T extends PgTable> {
  /** Column in which the id is looked up; by default, the one with the name of the body's field. */
  column?: PgColumn
  /** Column values that the records must have, if the table also holds other kinds of records. */
  only?: Partial<InferSelectModel<T>>
}

/**
 * Loads the record whose id the body holds, and applies `guard` (by default `anyMember`) to the record's team. In a
 * command, the record stays locked until the call has ended.
 */
export function recordGuard<T extends PgTable, Key extends string>(
  table: T,
  sentAs: Key,
  guard: TeamGuard = anyMember,
  { column = getTableColumns(table)[sentAs]!, only }: RecordChoice<T> = {},
): Guard<Record<Key, typeof id>, Membership & { record: InferSelectModel<T> }> {
  return {
    who: guard.who,
    fields: { [sentAs]: id } as Record<Key, typeof id>,
    records: () => [{ table, column, only, body: (id) => ({ [sentAs]: id }) }],
    async admit(db, call, body) {
      const [record] = await load(db, call, table, eq(column, (body as Record<Key, string>)[sentAs]), only)
      if (!record) refuseGone()
      return { record, ...(await admitMember(db, call, record.teamId, guard.allows)) }
    },
  }
}

/** Like `recordGuard`, for several records of one team. Refuses the call if any of them is missing. */
export function recordsGuard<T extends PgTable, Key extends string>(
  table: T,
  sentAs: Key,
  guard: TeamGuard = anyMember,
  { column, only }: RecordChoice<T> & { column: PgColumn },
): Guard<Record<Key, typeof ids>, Membership & { records: InferSelectModel<T>[] }> {
  return {
    who: guard.who,
    fields: { [sentAs]: ids } as Record<Key, typeof ids>,
    records: () => [{ table, column, only, body: (id) => ({ [sentAs]: id }) }],
    async admit(db, call, body) {
      const wanted = (body as Record<Key, string[]>)[sentAs]
      const records = await load(db, call, table, inArray(column, wanted), only)
      if (records.length < wanted.length || !records[0]) refuseGone()
      const { teamId } = records[0]
      if (records.some((record) => record.teamId !== teamId)) refuseGone()
      return { records, ...(await admitMember(db, call, teamId, guard.allows)) }
    },
  }
}

/** Returns a stricter guard: people whom `guard` admits must also pass the check `allows`. */
export const stricterGuard = <F extends Fields, C>(
  guard: Guard<F, C>,
  who: string,
  allows: (found: C, db: Database) => boolean | Promise<boolean>,
): Guard<F, C> => ({
  ...guard,
  who,
  async admit(db, call, body) {
    const found = await guard.admit(db, call, body)
    if (!(await allows(found, db))) refuseAccess()
    return found
  },
})

async function load<T extends PgTable>(db: Database, call: Call, table: T, isWanted: SQL, only = {}) {
  const columns = getTableColumns(table)
  const matches = and(isWanted, ...Object.entries(only).map(([name, value]) => eq(columns[name]!, value)))
  call.emptyUpdates?.push(sql`update ${table} set team_id = team_id where ${matches}`)
  const wanted = db
    .select()
    .from(table as PgTable)
    .where(matches)
    // Two calls that lock the same rows in different orders would end in a deadlock.
    .orderBy(getPrimaryKey(table))
  return (await (call.emptyUpdates ? wanted.for('update') : wanted)) as (InferSelectModel<T> & { teamId: string })[]
}

const getPrimaryKey = (table: PgTable) => Object.values(getTableColumns(table)).find(({ primary }) => primary)!

async function admitMember(db: Database, call: Call, teamId: string, allows: Allows) {
  const membership = await findTeamAndCaller(db, teamId, call.userId!)
  // The path must belong to the team's own product: other products have other rights.
  const inProduct = !call.projectId || membership?.team.projectId === call.projectId
  if (!membership || !inProduct || membership.team.ifValue === 'N') throw new Refusal('noTeam')
  const { team, member } = membership
  if (!member || member.ifValue === 'N') throw new Refusal('noMember')
  if (!allows({ team, member })) refuseAccess()
  return { team, member }
}

const membershipOf = preparedQuery((db) =>
  db
    .select({ team: teams, member: teamMember, mayReach: isWithinDemoLimits(sql.placeholder('userId'), teams.adminId) })
    .from(teams)
    .leftJoin(teamMember, and(eq(teamMember.teamId, teams.teamId), eq(teamMember.userId, sql.placeholder('userId'))))
    .where(eq(teams.teamId, sql.placeholder('teamId')))
    .prepare('membership'),
)

/**
 * The team and this person as its member, even if the team is dissolved or the person has left it. For the caller, use
 * `findTeamAndCaller`.
 */
export async function findTeamAndMember(db: Database, teamId: string, userId: string) {
  const [found] = await membershipOf(db).execute({ teamId, userId })
  if (found?.member && found.team.adminId === userId) found.member.role = '管理员'
  return found
}

/**
 * The team and the caller as its member, even if the team is dissolved or the caller has left it; `member` is null if
 * they never joined. Throws if the caller is a sample person and the team belongs to real people.
 */
export async function findTeamAndCaller(db: Database, teamId: string, callerId: string) {
  const found = await findTeamAndMember(db, teamId, callerId)
  if (found && !found.mayReach) throw new Refusal('error', demoAccountRefusal, { isNotForDemo: true })
  return found
}
