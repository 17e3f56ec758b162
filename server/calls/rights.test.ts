import { eq, getTableName, TransactionRollbackError } from 'drizzle-orm'
import * as v from 'valibot'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { allPermits, ordinaryRole, products } from '../../products'
import type { ProjectId } from '../../products/types'
import type { Database } from '../database'
import { memberRow } from '../subjects/members'
import { team, teamMember } from '../tables/teams'
import { makeRow, openTestServer, teamOf } from '../testing'
import type { Call, Endpoint, NamedRecord } from './endpoint'
import { allEndpoints, type FoundEndpoint } from './endpoints'
import { whoMayCall } from './guards'
import { Refusal } from './refusal'

let testServer: Awaited<ReturnType<typeof openTestServer>>
let administrator: string
let member: string
/** In none of the teams, but the administrator of one of their own. */
let outsider: string
const teamIds: Record<ProjectId, string> = {}

beforeAll(async () => {
  testServer = await openTestServer()
  const lin = await testServer.signIn('lin')
  administrator = lin.userId
  member = (await testServer.signIn('sun')).userId
  outsider = (await testServer.signIn('new')).userId
  for (const projectId of Object.keys(products)) teamIds[projectId] = await teamOf(lin, projectId)
})
afterAll(() => testServer.close())

interface Person {
  name: string
  userId?: string
  /** How the team has them, where that isn't as in the sample company. */
  as?: Partial<typeof teamMember.$inferInsert>
  /** Under the paths of which other product they call. */
  through?: ProjectId
  isTeamDissolved?: true
  /** The record that they name is about somebody else. */
  isUninvolved?: true
}

/** All who might try; `asked` are the single permissions that the guard asks for. */
function peopleAround(projectId: ProjectId, asked: readonly string[]): Person[] {
  const product = products[projectId]!
  const other = Object.keys(products).find((each) => each !== projectId)
  const others = allPermits(product).filter((permit) => !asked.includes(permit))
  const ordinary = { role: ordinaryRole(product), permitActs: [] as string[] }
  return [
    { name: 'stranger' },
    { name: 'administrator of another team', userId: outsider },
    { name: 'former member', userId: member, as: { ifValue: 'N' } },
    ...product.roles.map((role) => ({ name: role, userId: member, as: { ...ordinary, role } })),
    ...asked.map((permit) => ({ name: permit, userId: member, as: { ...ordinary, permitActs: [permit] } })),
    { name: 'all other permissions', userId: member, as: { ...ordinary, permitActs: others } },
    { name: 'member with no part in the record', userId: member, as: ordinary, isUninvolved: true },
    { name: 'administrator', userId: administrator },
    { name: 'administrator through another product', userId: administrator, through: other },
    { name: 'administrator of a dissolved team', userId: administrator, isTeamDissolved: true },
  ]
}

/** Such as "writer of the contact": which members that are is for the guard alone to say. */
const isOwnRule = (who: string) => !/^(member$|管理员|permit )/.test(who)
/** What is open to the whole team. */
const isOpen = (who: string) => who === 'member who may open the project' || who === 'reader of the document'

const permitsIn = (who: string) => /^permit (.*)/.exec(who)?.[1]!.split(' or ')

/** What the words in which a guard says who may call mean for this person. */
function expectedOf(who: string, { userId, as, through, isTeamDissolved, isUninvolved }: Person, projectId: ProjectId) {
  if (who === 'anyone') return 'welcome'
  if (who === 'inventory program') return 'noPermit'
  if (!userId) return 'sessionTimeout'
  if (who === 'signed in') return 'welcome'
  if (who === 'staff of this server') return 'noPermit'
  if (through || isTeamDissolved) return 'noTeam'
  if (who === 'invited') return 'welcome'
  if (userId === outsider || as?.ifValue === 'N') return 'noMember'
  if (userId === administrator) return 'welcome'
  if (isUninvolved && isOwnRule(who) && !isOpen(who)) return 'noPermit'
  const asked = permitsIn(who)
  const mayAll = as!.role === '主管' && !products[projectId]!.permits?.bindSupervisors
  const isRefused = asked
    ? !mayAll && !asked.some((permit) => as!.permitActs!.includes(permit))
    : who.startsWith('管理员') && !who.split(', ').includes(as!.role!)
  return isRefused ? 'noPermit' : 'welcome'
}

/** What becomes of the step, of which nothing stays. */
async function outcomeOf(db: Database, step: (db: Database) => Promise<unknown>) {
  try {
    await db.transaction(async (open) => {
      await step(open as unknown as Database)
      open.rollback()
    })
  } catch (error) {
    // For those who call through another product, a document of this one isn't there.
    if (error instanceof Refusal) return error.about.isGone ? 'noTeam' : error.state
    if (!(error instanceof TransactionRollbackError)) throw error
  }
  return 'welcome'
}

async function attempt(
  db: Database,
  { endpoint, projectId }: FoundEndpoint,
  teamId: string,
  person: Person,
  record?: NamedRecord,
) {
  const { userId, as, through, isTeamDissolved, isUninvolved } = person
  if (as) await db.update(teamMember).set(as).where(memberRow(teamId, member))
  if (isTeamDissolved) await db.update(team).set({ ifValue: 'N' }).where(eq(team.teamId, teamId))
  const call: Call = { projectId: through ?? projectId, userId, path: '', address: '', isLocal: true }
  // Whoever is named in the record is the one who calls.
  const named =
    record && record.body(await makeRow(db, record, teamId, { id: isUninvolved ? outsider : (userId ?? member) }))
  return letIn(db, endpoint, call, { teamId, ...named })
}

/** Whoever is let in need not do the work; whoever isn't must be stopped when really calling. */
async function letIn(db: Database, endpoint: Endpoint, call: Call, body: Record<string, unknown>) {
  const { guard } = endpoint
  const isKnown = call.userId || guard.letsStrangersIn
  const byGuard =
    isKnown && (await outcomeOf(db, (open) => guard.admit(open, call, v.parse(v.object(guard.fields), body))))
  return byGuard === 'welcome' ? byGuard : outcomeOf(db, (open) => endpoint.run(open, call, body))
}

test('every endpoint lets in whom its guard names, and nobody else', async () => {
  const found: Record<string, string> = {}
  const expected: Record<string, string> = {}
  const seen = new Map<Endpoint, Set<string>>()
  const tryAll = async (one: FoundEndpoint) => {
    const projectId = one.projectId ?? 'cash'
    const { guard } = one.endpoint
    const who = whoMayCall(guard, projectId)
    const records = guard.records?.(projectId) ?? [undefined]
    // One that products share is the same in each that has the same rights for it.
    const rights = seen.get(one.endpoint) ?? new Set()
    const asked = [who, ...records.map((record) => record && getTableName(record.table))].join()
    if (!records.length || rights.has(asked)) return
    seen.set(one.endpoint, rights.add(asked))
    for (const person of peopleAround(projectId, permitsIn(who) ?? [])) {
      if (person.through && !one.projectId) continue
      for (const record of records) {
        const name = `${one.path} (${who}): ${person.name}`
        expected[name] = expectedOf(who, person, projectId)
        await outcomeOf(testServer.db, async (db) => {
          found[name] = await attempt(db, one, teamIds[projectId]!, person, record)
        })
        if (isOwnRule(who) && expected[name] === 'welcome' && found[name] === 'noPermit') found[name] = 'welcome'
      }
    }
  }
  const waiting = allEndpoints()
  await Promise.all(
    Array.from({ length: 10 }, async () => {
      for (let one = waiting.pop(); one; one = waiting.pop()) await tryAll(one)
    }),
  )
  expect(found).toEqual(expected)
})
