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
import { addSampleTeams, onlyOnce, prepareCall, sampleTeam, sampleTime } from '../server/calls/sampleCalls'
import { sessionCookie } from '../server/calls/sessionCookie'
import { openSession } from '../server/calls/sessions'
import { openServerData } from '../server/data'
import type { Database } from '../server/database'
import { settings } from '../server/settings'
import { apprFormVersion } from '../server/tables/appr'
import { crmField } from '../server/tables/crm'
import { customForm } from '../server/tables/form'
import { isTrial } from './company'
import { costliestBodies } from './costliest'
import { measureEach } from './progress'

const shown = 30

/** A busy machine makes people wait as well: what takes longer than this is measured again, and the quickest try counts. */
const longWait = 200
const tries = 4

interface Sent {
  address: string
  init: RequestInit
}
interface Noticed {
  /** The longest that the other person waited, in milliseconds. */
  wait: number
  /** By how many megabytes the server grew. */
  memory: number
  reply: string
  hasWritten: boolean
}

/** How long one person's costliest calls keep another waiting, for the endpoints whose path holds this word. */
export async function findStalls(wanted: string) {
  const server = await openServer()
  const isNew = onlyOnce()
  const results: { call: string; 'ms waited': number; MB: number; body: string; reply: string }[] = []
  const measured = allEndpoints()
    .filter((one) => isNew(one) && one.path.includes(isTrial ? '/cash/ac/' : wanted))
    .map((one) => ({ ...one, name: one.path }))
  await measureEach('', ['ms waited', 'MB'], measured, async (one) => {
    let worst: Noticed & { what: string } = { wait: 0, memory: 0, reply: '', hasWritten: false, what: '' }
    for await (const noticed of server.tryOut(one)) {
      if (noticed.wait > worst.wait) worst = noticed
    }
    const [wait, memory] = [Math.round(worst.wait), Math.round(worst.memory)]
    const reply = /"msg":"([^"]*)/.exec(worst.reply)?.[1] ?? worst.reply.slice(0, 40)
    results.push({ call: one.path, 'ms waited': wait, MB: memory, body: worst.what, reply })
    return [wait, memory]
  })
  await server.close()
  console.table(results.sort((one, other) => other['ms waited'] - one['ms waited']).slice(0, shown))
}

async function openServer() {
  stopClock()
  const folder = mkdtempSync(join(tmpdir(), 'dizi-bench-'))
  settings.dataFolder = folder
  const data = await openServerData({ url: '', folder: 'memory' })
  const { db } = data
  const client = (db as unknown as { $client: PGlite }).$client
  await addSampleTeams(db)
  await askForNumbers(db)
  const restore = await keepRows(client)

  const listener = createAdaptorServer({ fetch: createServer(data).fetch }).listen(0, '127.0.0.1')
  await once(listener, 'listening')
  const { port } = listener.address() as AddressInfo
  const neighbours = new Worker('./bench/neighbours.mjs')

  async function request(one: Pick<FoundEndpoint, 'path'>, body: object, userId: string, method = 'POST') {
    const cookie = `${sessionCookie}=${await openSession(db, userId)}`
    const address = `http://127.0.0.1:${port}${one.path}`
    if (method === 'GET') {
      const query = new URLSearchParams(body as Record<string, string>)
      return { address: `${address}?${query}`, init: { headers: { cookie } } } satisfies Sent
    }
    const headers = { cookie, 'content-type': 'application/json' }
    return { address, init: { method, headers, body: JSON.stringify(body) } } satisfies Sent
  }

  return {
    async *tryOut(one: FoundEndpoint) {
      const { guard, fields, method } = one.endpoint
      const team = sampleTeam(one.projectId ?? 'cash')
      const usual = await prepareCall(db, one, team)
      let isAsBefore = false
      const notice = async (body: object) => {
        if (!isAsBefore) {
          await restore()
          await prepareCall(db, one, team)
          collectGarbage()
        }
        const small = await request({ path: '/center/userTeam/getJoinedTeamListByCo2' }, {}, sampleTeam('cash').other)
        neighbours.postMessage({ big: await request(one, body, team.id, method), small })
        const [noticed] = (await once(neighbours, 'message')) as [Noticed]
        isAsBefore = !noticed.hasWritten
        return noticed
      }
      for (const { body, what } of costliestBodies({ ...guard.fields, ...fields }, usual, team)) {
        let quickest = await notice(body)
        for (let left = tries - 1; left && quickest.wait > longWait; left--) {
          const noticed = await notice(body)
          if (noticed.wait < quickest.wait) quickest = noticed
        }
        yield { ...quickest, what }
      }
      await restore()
      await client.exec('vacuum')
    },
    async close() {
      await neighbours.terminate()
      listener.close()
      await data.close()
      rmSync(folder, { recursive: true })
    },
  }
}

/** What people fill into a team's own fields comes as any text, and is read by the field's type. */
async function askForNumbers(db: Database) {
  const field = { fieldId: 'a', fieldName: 'a', fieldData: '', ifRequire: 'N' as const }
  const fieldList = [{ ...field, fieldType: '数字框' as const, ifPrivate: 'N' as const, remark: '' }]
  const mainList = [{ ...field, fieldType: 'digit' as const }]
  await db.update(crmField).set({ fieldType: 'digit' })
  await db.update(customForm).set({ fieldList })
  await db.update(apprFormVersion).set({ mainList, itemList: mainList })
}

/** Sample bodies are right at one moment only. */
function stopClock() {
  const now = sampleTime.getTime()
  globalThis.Date = class extends Date {
    constructor(...given: [number]) {
      super(...(given.length ? given : ([now] as [number])))
    }
    static override now = () => now
  } as DateConstructor
}

/** Every table gets back what it holds now, so that each call finds the same. */
async function keepRows(client: PGlite) {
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
  // Without triggers, which would count and check.
  return () => client.exec(`begin; set local session_replication_role = replica; ${restored}; commit`)
}

setFlagsFromString('--expose-gc')
const collectGarbage = runInNewContext('gc') as () => void
