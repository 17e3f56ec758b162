import { and, eq, getTableName } from 'drizzle-orm'
import { expect, test } from 'vitest'
import * as v from 'valibot'
import { allPermitsOf, ordinaryRole, products } from '../../products'
import type { ProductId } from '../../products/types'
import type { Database } from '../database'
import { productWork } from '../products'
import { settings } from '../settings'
import { team, teamMember } from '../tables/teams'
import type { AcceptedRecordKind } from './endpoint'
import { routePatternOf, type FoundEndpoint } from './endpoints'
import { inventoryProgram, serverStaff, callersOf } from './guards'
import { Refusal } from './refusal'
import { forEachEndpoint, prepareCall, runAndRollBack, type SampleTeam } from '../testing/sampleCalls'
import { openDatabaseWithSampleTeams } from '../testing/server'

const staffId = '8'

const db = await openDatabaseWithSampleTeams()
settings.staffUserIds = [staffId]

interface Person {
  name: string
  /** The person has neither a session nor the key of an external program. */
  isStranger?: true
  isStaff?: true
  isAdministrator?: true
  /** Values for the person's row in `team_member`, where they differ from the sample team's. */
  as?: Partial<typeof teamMember.$inferInsert>
  /** The person calls the endpoint under the path of this product, which isn't the team's own. */
  through?: ProductId
  isTeamDissolved?: true
  /** The record in the body belongs to somebody else. */
  isUninvolved?: true
}

/** All kinds of callers. `asked` are the permissions that the guard asks for. */
function peopleAround(projectId: ProductId, asked: readonly string[]): Person[] {
  const product = products[projectId]!
  const other = Object.keys(products).find((each) => each !== projectId)
  const others = allPermitsOf(product).filter((permit) => !asked.includes(permit))
  const ordinary = { role: ordinaryRole(product), permitActs: [] as string[] }
  return [
    { name: 'stranger', isStranger: true },
    { name: 'staff', isStaff: true },
    { name: 'administrator of another team' },
    { name: 'former member', as: { ...ordinary, ifValue: 'N' } },
    ...product.roles.map((role) => ({ name: role, as: { ...ordinary, role } })),
    ...asked.map((permit) => ({ name: permit, as: { ...ordinary, permitActs: [permit] } })),
    { name: 'all other permissions', as: { ...ordinary, permitActs: others } },
    { name: 'member with no part in the record', as: ordinary, isUninvolved: true },
    { name: 'administrator', isAdministrator: true },
    { name: 'administrator through another product', isAdministrator: true, through: other },
    { name: 'administrator of a dissolved team', isAdministrator: true, isTeamDissolved: true },
  ]
}

/**
 * True for guards with a rule of their own, such as "writer of the contact". The member whose id is in all sample
 * records passes each of them.
 */
const isOwnRule = (who: string) => !/^(member$|管理员|permit )/.test(who)

const permitsIn = (who: string) => /^permit (.*)/.exec(who)?.[1]!.split(/ or | and /)

/** The expected outcome for this person, worked out from the guard's `who`. */
function expectedOf(who: string, person: Person, projectId: ProductId, isOpenToTeam: boolean) {
  const { isStranger, isStaff, isAdministrator, as, through, isTeamDissolved, isUninvolved } = person
  if (who === 'anyone') return 'welcome'
  if (who === inventoryProgram.who) return isStranger ? 'noPermit' : 'welcome'
  if (isStranger) return 'sessionTimeout'
  if (who === 'signed in') return 'welcome'
  if (who === serverStaff.who) return isStaff ? 'welcome' : 'noPermit'
  if (through || isTeamDissolved) return 'noTeam'
  if (who === 'anyone with the link' || isAdministrator) return 'welcome'
  if (who.startsWith('anyone with the link: ')) return isStaff || isUninvolved ? 'noPermit' : 'welcome'
  if (!as || as.ifValue === 'N') return 'noMember'
  if (isOwnRule(who)) {
    const isRefused = isUninvolved ? !isOpenToTeam : who.startsWith('operator ') && as.role !== '操作员'
    return isRefused ? 'noPermit' : 'welcome'
  }
  const asked = permitsIn(who)
  const mayAll = as.role === '主管' && !products[projectId]!.permits?.bindSupervisors
  const isHeld = (permit: string) => as.permitActs!.includes(permit)
  const isRefused = asked
    ? !mayAll && !(who.includes(' and ') ? asked.every(isHeld) : asked.some(isHeld))
    : who.startsWith('管理员') && !who.split(', ').includes(as.role!)
  return isRefused ? 'noPermit' : 'welcome'
}

/** True if members can see the record without having a part in it. The sample project is open to its whole team. */
const isOpenToTeam = (who: string, projectId: ProductId, record?: AcceptedRecordKind) =>
  who === 'member who may open the project' ||
  (who === 'reader of the document' &&
    (projectId === 'proj' ||
      !Object.values(productWork[projectId]!.documents!).find(({ table }) => table === record!.table)!.maySee))

/** Gives this person their rights in the sample team. Returns the user id with which they call the endpoint. */
async function preparePerson(db: Database, sample: SampleTeam, person: Person) {
  const { isStranger, isStaff, isAdministrator, as, isTeamDissolved, isUninvolved } = person
  if (isStranger) return undefined
  if (isStaff) return staffId
  const userId = isUninvolved ? sample.other : sample.id
  const row = and(eq(teamMember.teamId, sample.id), eq(teamMember.userId, userId))
  if (as) await db.update(teamMember).set(as).where(row)
  else if (!isAdministrator) await db.delete(teamMember).where(row)
  const changed = isAdministrator ? isTeamDissolved && { ifValue: 'N' as const } : { adminId: staffId }
  if (changed) await db.update(team).set(changed).where(eq(team.teamId, sample.id))
  return userId
}

/** Runs only the guard if the person should be admitted. Otherwise runs the whole call, which must be refused. */
async function outcomeOf(
  db: Database,
  { endpoint, projectId, path }: FoundEndpoint,
  sample: SampleTeam,
  person: Person,
  body: Record<string, unknown>,
  isExpected: boolean,
) {
  const { guard } = endpoint
  const outcome = await runAndRollBack(db, async (db) => {
    const userId = await preparePerson(db, sample, person)
    const sent = person.isStranger ? { ...body, key: '' } : body
    const call = { projectId: person.through ?? projectId, userId, path, address: '', isLocal: true }
    return isExpected ? guard.admit(db, call, v.parse(v.object(guard.fields), sent)) : endpoint.run(db, call, sent)
  })
  if (!(outcome instanceof Refusal)) return 'welcome'
  // Through another product's path, some guards refuse with "record not found" instead of "noTeam". Both are right.
  return outcome.about.isGone && outcome.state === 'error' ? 'noTeam' : outcome.state
}

test('every endpoint admits the people whom its guard names, and nobody else', async () => {
  const found: Record<string, string> = {}
  const expected: Record<string, string> = {}
  const tried = new Set<string>()
  const tryAll = async (one: FoundEndpoint, sample: SampleTeam, record?: AcceptedRecordKind) => {
    const { projectId } = sample
    const who = callersOf(one.endpoint.guard, projectId)
    const isOpen = isOpenToTeam(who, projectId, record)
    await runAndRollBack(db, async (db) => {
      const body = await prepareCall(db, one, sample, record)
      for (const person of peopleAround(projectId, permitsIn(who) ?? [])) {
        if (person.through && !one.projectId) continue
        const name = `${one.path} (${who}${record ? ` of ${getTableName(record.table)}` : ''}): ${person.name}`
        expected[name] = expectedOf(who, person, projectId, isOpen)
        found[name] = await outcomeOf(db, one, sample, person, body, expected[name] === 'welcome')
      }
    })
  }
  // An endpoint that several products share is tested only once for all products in which the same people may call it.
  const isNew = (one: FoundEndpoint) => {
    const { guard } = one.endpoint
    const tables = guard.records?.(one.projectId).map(({ table }) => getTableName(table))
    const rights = [routePatternOf(one), callersOf(guard, one.projectId ?? 'cash'), tables].join()
    return tried.size < tried.add(rights).size
  }
  await forEachEndpoint(isNew, async (one, sample) => {
    for (const record of one.endpoint.guard.records?.(one.projectId) ?? [undefined]) await tryAll(one, sample, record)
  })
  expect(found).toEqual(expected)
})
