import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import type { Database } from '../database'
import { accessLog } from '../tables/traces'
import { teamTables } from '../database/teamTables'
import { routePatternOf, type FoundEndpoint } from './endpoints'
import { inventoryProgram, callersOf } from './guards'
import { Refusal } from './refusal'
import {
  forEachEndpoint,
  foreignIdPrefix,
  eachEndpointOnce,
  prepareCall,
  sampleTeam,
  runAndRollBack,
  type SampleTeam,
} from '../testing/sampleCalls'
import { openDatabaseWithSampleTeams } from '../testing/server'

const db = await openDatabaseWithSampleTeams()
await watchTeams()

/**
 * Creates triggers that fail if a written row contains an id of another team. They only work while the database setting
 * `dizi.watched` is "yes".
 */
async function watchTeams() {
  await db.execute(
    sql.raw(`create function cry() returns trigger language plpgsql as $$ begin
      if concat(old, new) like '%${foreignIdPrefix}%' then raise 'other team in % of %', tg_op, tg_table_name; end if;
      return case tg_op when 'DELETE' then old else new end; end $$`),
  )
  // The access log is left out: it stores every visited page, even if its address contains ids of other teams.
  for (const { table } of teamTables.filter(({ table }) => table !== accessLog)) {
    await db.execute(sql`create trigger cry before insert or update or delete on ${table} for each row
      when (current_setting('dizi.watched', true) = 'yes') execute function cry()`)
  }
}

type Body = Record<string, unknown>

/** Yields copies of the `own` body, each with one of its ids replaced by the foreign one. */
function* withForeignIds(own: unknown, foreign: unknown): Generator<unknown> {
  if (typeof own !== 'object' || !own) {
    if (own !== foreign) yield foreign
    return
  }
  for (const [name, value] of Object.entries(own)) {
    for (const changed of withForeignIds(value, (foreign as Body)[name])) {
      yield Array.isArray(own) ? own.with(Number(name), changed) : { ...own, [name]: changed }
    }
  }
}

/**
 * Fields whose ids the test doesn't replace: `teamId`, which rights.test.ts covers, and ids that people of other teams
 * know from a link.
 */
function accessFields({ endpoint: { guard } }: FoundEndpoint, body: Body) {
  const names = ['guid', ...(String(guard.who).startsWith('anyone with the link') ? Object.keys(guard.fields) : [])]
  if ('teamId' in guard.fields) names.push('teamId')
  if (guard === inventoryProgram) names.push('key')
  return Object.fromEntries(Object.entries(body).filter(([name]) => names.includes(name)))
}

/**
 * Calls the endpoint as the sample team's administrator, then rolls back. Returns `why` if the call was refused, or
 * `harm` if it read or changed another team's records.
 */
async function outcomeOf(db: Database, { endpoint, projectId, path }: FoundEndpoint, { id }: SampleTeam, body: Body) {
  const call = { projectId, userId: id, path, address: '', isLocal: true }
  try {
    const reply = await runAndRollBack(db, (db) => endpoint.run(db, call, body))
    if (reply instanceof Refusal) {
      const { state, message, about } = reply
      const why = state === 'noPermit' ? `only for ${callersOf(endpoint.guard, projectId!)}` : message
      return { isRefused: true, why: about.at ? `body refused: ${about.at}` : why }
    }
    const told = reply instanceof Response ? await reply.text() : JSON.stringify(reply)
    // A reply may repeat the ids of the call.
    const isIdSent = JSON.stringify(body).includes(foreignIdPrefix)
    const tells = told.includes(sampleTeam('cash', true).text) || (!isIdSent && told.includes(foreignIdPrefix))
    return tells ? { harm: 'tells of the other team' } : {}
  } catch (error) {
    return { harm: String((error as Error).cause ?? error) }
  }
}

/**
 * Sends each body with the team's own ids, then without them, because they could hide other teams' records in a list
 * that shows all teams. Then replaces the ids with those of another team, first one at a time, then all at once.
 *
 * otherTeams.txt lists the calls that are refused even with the own team's ids: for them, this test proves little.
 */
test('a call with ids of another team neither reads nor changes that team’s records', async () => {
  const harm: Record<string, object> = {}
  const notReached: string[] = []
  await forEachEndpoint(eachEndpointOnce(), (one, own) =>
    runAndRollBack(db, async (db) => {
      const body = await prepareCall(db, one, own)
      const foreign = { ...(await prepareCall(db, one, sampleTeam(own.projectId, true))), ...accessFields(one, body) }
      await db.execute(sql`select set_config('dizi.watched', 'yes', true)`)
      const changed = [...withForeignIds(body, foreign)]
      const withoutIds = Object.fromEntries(Object.entries(body).filter(([name, value]) => value === foreign[name]))
      for (const sent of [body, withoutIds, ...changed, ...(changed.length > 1 ? [foreign] : [])]) {
        const { isRefused, why, ...outcome } = await outcomeOf(db, one, own, sent as Body)
        if (isRefused && sent === body) notReached.push(`${routePatternOf(one).padEnd(40)} ${why}`)
        if (outcome.harm) harm[one.path] = { ...outcome, body: sent }
      }
    }),
  )
  expect(harm).toEqual({})
  await expect(notReached.sort().join('\n') + '\n').toMatchFileSnapshot('../api/otherTeams.txt')
})
