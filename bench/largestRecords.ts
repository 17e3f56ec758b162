import type { PGlite } from '@electric-sql/pglite'
import { drizzle } from 'drizzle-orm/pglite'
import type { FoundEndpoint } from '../server/calls/endpoints'
import { Refusal } from '../server/calls/refusal'
import { prepareCall, runAndRollBack, type SampleTeam } from '../server/testing/sampleCalls'
import type { Database } from '../server/database'
import { casing } from '../server/database/handle'
import { usedAllowance } from '../server/tables/limits'
import { isTrial } from './company'
import { largestValues, maxBodyBytes, sizeOf } from './costliest'

/** Calls that store fewer bytes than this are left out: `npm run bench -- history` measures many small records. */
const leastStored = 2000
/** The benchmark repeats a call until it has stored `bytes`, but at most `times` times. */
const limits = { bytes: 20_000_000, times: isTrial ? 1 : 2000 }

/**
 * Returns a function that repeats a call with large records until it reaches one of the `limits`. That function returns
 * the number of characters stored; 0 for calls that store little.
 */
export function createDatabaseFiller(client: PGlite) {
  let stored = 0
  const logger = {
    logQuery(_text: string, values: unknown[]) {
      for (const value of values) if (typeof value === 'string') stored += value.length
    },
  }
  const db = drizzle(client, { casing, logger }) as unknown as Database

  /** Runs a call and returns how many characters it stores; 0 if it only reads or is refused. */
  async function run(db: Database, one: FoundEndpoint, team: SampleTeam, body: Record<string, unknown>) {
    const call = {
      path: one.path,
      projectId: one.projectId,
      userId: team.id,
      isSamplePerson: false,
      address: '',
      isLocal: true,
    }
    stored = 0
    const reply = await one.endpoint.run(db, call, body).catch((error) => {
      if (error instanceof Refusal) return {}
      throw error
    })
    return 'wrote' in reply ? stored : 0
  }

  /**
   * Finds the request body with which the call stores most: enlarges one field after the other, and keeps what helps.
   */
  async function findLargest(one: FoundEndpoint, team: SampleTeam) {
    const usual = await runAndRollBack(db, (db) => prepareCall(db, one, team))
    if (usual instanceof Refusal) throw usual
    const measure = async (body: Record<string, unknown>) => {
      const bytes = await runAndRollBack(db, async (db) => {
        await prepareCall(db, one, team)
        return run(db, one, team, body)
      }).catch(() => 0)
      return { body, bytes: Number(bytes) || 0 }
    }
    let largest = await measure(usual)
    const { guard, fields } = one.endpoint
    for (const { name, value } of largestValues({ ...guard.fields, ...fields }, team)) {
      const body = { ...largest.body, [name]: value }
      if (sizeOf(value) < 100 || sizeOf(body) > maxBodyBytes) continue
      const grown = await measure(body)
      if (grown.bytes > largest.bytes) largest = grown
    }
    return largest
  }

  return async function fillWith(one: FoundEndpoint, team: SampleTeam) {
    const { body, bytes } = await findLargest(one, team)
    if (bytes < leastStored) return 0
    await prepareCall(db, one, team)
    let total = 0
    // Repeating an update would only overwrite the same record.
    const times = /\/(update|set|change)/.test(one.path) ? 1 : limits.times
    for (let time = 1; time <= times && total < limits.bytes; time++) {
      const more = await run(db, one, team, numbered(body, time))
      if (!more) break
      total += more
    }
    // Resets the person's daily limits, which would refuse the next calls. The amount stays realistic, because several
    // people could store as much.
    await db.delete(usedAllowance)
    return total
  }
}

/** Puts a number into each long text, because many names must be unique: "aaaaaaaa" becomes "12aaaaaa". */
function numbered<Value>(value: Value, number: number): Value {
  const text = JSON.stringify(value).replace(/"(a{8,})"/g, (_, { length }) => `"${String(number).padEnd(length, 'a')}"`)
  return JSON.parse(text)
}
