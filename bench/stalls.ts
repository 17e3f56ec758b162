import type { PGlite } from '@electric-sql/pglite'
import { createAdaptorServer } from '@hono/node-server'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { Worker } from 'node:worker_threads'
import { allEndpoints, type FoundEndpoint } from '../server/calls/endpoints'
import { createServer } from '../server/calls/http'
import { Refusal } from '../server/calls/refusal'
import {
  addSampleTeams,
  eachEndpointOnce,
  prepareCall,
  sampleTeam,
  sampleTime,
  runAndRollBack,
} from '../server/testing/sampleCalls'
import { sessionCookieName } from '../server/calls/sessionCookie'
import { openSession } from '../server/calls/sessions'
import { openServerData } from '../server/data'
import type { Database } from '../server/database'
import { settings } from '../server/settings'
import { apprFormVersion } from '../server/tables/appr'
import { crmField } from '../server/tables/crm'
import { customForm } from '../server/tables/form'
import { isTrial } from './company'
import { costliestBodies, usualAndWidestBodies } from './costliest'
import { createDatabaseFiller } from './largestRecords'
import { measureAndPrint } from './progress'

const shown = 30

/** In milliseconds. A longer wait is measured again, and the shortest one counts: the machine may have been busy. */
const longWait = 200
const tries = 4

interface Sent {
  address: string
  init: RequestInit
}
interface Stall {
  /** Longest time, in milliseconds, for which another person waited for the reply to a small request. */
  wait: number
  /** Growth of the server's memory, in megabytes. */
  memory: number
  /** The beginning of the reply; `size` is the length of the whole. */
  reply: string
  size: number
  hasWritten: boolean
}

/** Measures how long one person's calls make another person wait, for all endpoints whose path contains `pathPart`. */
export async function measureStalls(pathPart: string) {
  const server = await openServer()
  const isNew = eachEndpointOnce()
  const measured = allEndpoints()
    .filter((one) => isNew(one) && one.path.includes(isTrial ? '/cash/ac/' : pathPart))
    .map((one) => ({ ...one, name: one.path }))
  await findHostileBodies(server, measured)
  await findLargeRecords(server, measured)
  await server.close()
}

type Server = Awaited<ReturnType<typeof openServer>>
type Measured = FoundEndpoint & { name: string }

/** Measures calls with the largest bodies that the server reads. */
async function findHostileBodies(server: Server, measured: readonly Measured[]) {
  const results = new Results()
  await measureAndPrint('sent', ['ms waited', 'MB'], measured, async (one) => {
    const { guard, fields } = one.endpoint
    const team = teamOf(one)
    const usual = await prepareCall(server.db, one, team)
    let isAsBefore = false
    const measure = async (body: object) => {
      if (!isAsBefore) {
        await server.restore()
        await prepareCall(server.db, one, team)
      }
      const stall = await server.measure(one, body)
      isAsBefore = !stall.hasWritten
      return stall
    }
    const figures = await results.add(one, costliestBodies({ ...guard.fields, ...fields }, usual, team), measure)
    await server.restore()
    await server.vacuum()
    return figures
  })
  results.show()
}

/** Measures calls that read the largest records that the server accepts. */
async function findLargeRecords(server: Server, measured: readonly Measured[]) {
  const results = new Results()
  for (const projectId of new Set(measured.map((one) => teamOf(one).projectId))) {
    const team = sampleTeam(projectId)
    const calls = allEndpoints()
      .filter((one) => teamOf(one).projectId === projectId)
      .map((one) => ({ ...one, name: one.path }))
    const readers = []
    for (const one of calls) {
      if (measured.some(({ path }) => path === one.path) && (await isReader(server.db, one))) readers.push(one)
    }
    if (!readers.length) continue
    await setFieldType(server.db, '单行框')
    await measureAndPrint(`${projectId} stored`, ['MB'], calls, async (one) => [
      ((await server.fill(one, team)) / 1_000_000).toFixed(1),
    ])
    await server.vacuum()
    await measureAndPrint(`${projectId} read`, ['ms waited', 'MB'], readers, async (one) => {
      const { guard, fields } = one.endpoint
      const usual = await prepareCall(server.db, one, team)
      return results.add(one, usualAndWidestBodies({ ...guard.fields, ...fields }, usual), (body) =>
        server.measure(one, body),
      )
    })
    await server.restore()
    await server.vacuum()
  }
  results.show()
}

const teamOf = ({ projectId = 'cash' }: FoundEndpoint) => sampleTeam(projectId)

/** True if the call succeeds and changes no records. */
async function isReader(db: Database, one: FoundEndpoint) {
  const team = teamOf(one)
  const reply = await runAndRollBack(db, async (db) => {
    const body = await prepareCall(db, one, team)
    return one.endpoint.run(db, { ...one, userId: team.id, isSamplePerson: false, address: '', isLocal: true }, body)
  }).catch(() => new Refusal('error'))
  return !(reply instanceof Refusal) && !('wrote' in reply)
}

/** Collects the longest wait that each call caused, and the body that caused it. */
class Results {
  private rows: { call: string; 'ms waited': number; MB: number; body: string; reply: string }[] = []

  /** Calls an endpoint with each body, and keeps the result of the body that made other people wait longest. */
  async add(
    one: Measured,
    bodies: Iterable<{ body: object; what: string }>,
    measure: (body: object) => Promise<Stall>,
  ) {
    let worst: Stall & { what: string } = { wait: 0, memory: 0, reply: '', size: 0, hasWritten: false, what: '' }
    for (const { body, what } of bodies) {
      let quickest = await measure(body)
      for (let left = tries - 1; left && quickest.wait > longWait; left--) {
        const stall = await measure(body)
        if (stall.wait < quickest.wait) quickest = stall
      }
      if (quickest.wait > worst.wait) worst = { ...quickest, what }
    }
    const [wait, memory] = [Math.round(worst.wait), Math.round(worst.memory)]
    const reply = /"msg":"([^"]+)/.exec(worst.reply)?.[1] ?? `${worst.size} characters`
    this.rows.push({ call: one.path, 'ms waited': wait, MB: memory, body: worst.what, reply })
    return [wait, memory]
  }

  show() {
    console.table(this.rows.sort((one, other) => other['ms waited'] - one['ms waited']).slice(0, shown))
  }
}

async function openServer() {
  setClock()
  const folder = mkdtempSync(join(tmpdir(), 'dizi-bench-'))
  settings.dataFolder = folder
  const data = await openServerData({ url: '', folder: 'memory' })
  const { db } = data
  const client = (db as unknown as { $client: PGlite }).$client
  await addSampleTeams(db)
  // Number fields cost more than text fields: the server has to parse each value.
  await setFieldType(db, '数字框')
  const restore = await copyTables(client)

  const listener = createAdaptorServer({ fetch: createServer(data).fetch }).listen(0, '127.0.0.1')
  await once(listener, 'listening')
  const { port } = listener.address() as AddressInfo
  const neighbours = new Worker('./bench/neighbours.mjs')

  async function request(path: string, body: object, userId: string, method = 'POST') {
    const cookie = `${sessionCookieName}=${await openSession(db, userId)}`
    const address = `http://127.0.0.1:${port}${path}`
    if (method === 'GET') {
      const query = new URLSearchParams(body as Record<string, string>)
      return { address: `${address}?${query}`, init: { headers: { cookie } } } satisfies Sent
    }
    const headers = { cookie, 'content-type': 'application/json' }
    return { address, init: { method, headers, body: JSON.stringify(body) } } satisfies Sent
  }

  return {
    db,
    fill: createDatabaseFiller(client),
    restore,
    /** Updates the database's statistics, as the server does regularly. */
    vacuum: () => client.exec('vacuum analyze'),
    /** Measures how long another person's small request waits while this call runs. */
    async measure({ path, ...one }: FoundEndpoint, body: object) {
      collectGarbage()
      const small = await request('/center/userTeam/getJoinedTeamListByCo2', {}, sampleTeam('cash').other)
      const big = await request(path, body, teamOf({ path, ...one }).id, one.endpoint.method)
      neighbours.postMessage({ big, small })
      const [stall] = (await once(neighbours, 'message')) as [Stall]
      return stall
    },
    async close() {
      await neighbours.terminate()
      listener.close()
      await data.close()
      rmSync(folder, { recursive: true })
    },
  }
}

/** Sets the type of the fields in all teams' forms. Text fields accept the longest values, number fields cost most. */
async function setFieldType(db: Database, fieldType: '数字框' | '单行框') {
  const field = { fieldId: 'a', fieldName: 'a', fieldData: '', ifRequire: 'N' as const }
  const fieldList = [{ ...field, fieldType, ifPrivate: 'N' as const, remark: '' }]
  const type = fieldType === '数字框' ? 'digit' : 'textbox'
  const mainList = [{ ...field, fieldType: type } as const]
  await db.update(crmField).set({ fieldType: type })
  await db.update(customForm).set({ fieldList })
  await db.update(apprFormVersion).set({ mainList, itemList: mainList })
}

/**
 * Sets the clock to the moment for which the sample requests are written. It goes on from there: if it stood still, long
 * searches would never notice that their time is up.
 */
function setClock() {
  const now = () => sampleTime.getTime() + performance.now()
  globalThis.Date = class extends Date {
    constructor(...given: [number]) {
      super(...(given.length ? given : ([now()] as [number])))
    }
    static override now = now
  } as DateConstructor
}

/** Copies all tables. Returns a function that restores them, so that each call finds the same records. */
async function copyTables(client: PGlite) {
  const { rows: tables } = await client.query<{ name: string; columns: string }>(
    `select quote_ident(table_name) as name, string_agg(quote_ident(column_name), ',') as columns
    from information_schema.columns join pg_tables on (schemaname, tablename) = (table_schema, table_name)
    where table_schema = 'public' and is_generated = 'NEVER' group by 1`,
  )
  const each = (statement: (name: string, columns: string) => string) =>
    tables.map(({ name, columns }) => statement(name, columns)).join(';')
  await client.exec(`create schema kept; ${each((name) => `create table kept.${name} as table ${name}`)}`)
  const restored = each(
    (name, columns) => `delete from ${name};
      insert into ${name} (${columns}) overriding system value select ${columns} from kept.${name}`,
  )
  // `session_replication_role = replica` turns off the triggers, which would update totals and check the rows.
  return () => client.exec(`begin; set local session_replication_role = replica; ${restored}; commit`)
}

setFlagsFromString('--expose-gc')
const collectGarbage = runInNewContext('gc') as () => void
