import type { PGlite } from '@electric-sql/pglite'
import { drizzle } from 'drizzle-orm/pglite'
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openServerData } from '../server/data'
import type { Database } from '../server/database'
import { createServer, sessionCookie } from '../server/calls/http'
import { codeOfSamplePerson } from '../server/outside/standIns'
import { calls, type MeasuredCall } from './calls'
import { fill } from './fill'

interface Statement {
  text: string
  values: unknown[]
}

/** `npm run check` only wants to know whether it works. */
const isTrial = process.argv.includes('--trial')
const [rounds, milliseconds, records] = isTrial ? [1, 0, 100] : [5, 600, 100_000]

const folder = mkdtempSync(join(tmpdir(), 'dizi-bench-'))
const data = await openServerData({ url: '', folder: isTrial ? 'memory' : folder })
const client = (data.db as unknown as { $client: PGlite }).$client
await client.exec(fill(records))

/** The statements of the call that is being watched. */
let noted: Statement[] | undefined
const logger = { logQuery: (text: string, values: unknown[]) => void noted?.push({ text, values }) }
const db = drizzle(client, { casing: 'snake_case', logger }) as unknown as Database
const server = createServer({ ...data, db })

const sessions = { demo: '', sun: '' }
async function post(path: string, sent: object, as: keyof typeof sessions = 'demo') {
  const body = JSON.stringify(sent)
  const headers = {
    'content-type': 'application/json',
    'content-length': String(Buffer.byteLength(body)),
    host: 'localhost',
    cookie: `${sessionCookie}=${sessions[as]}`,
  }
  const response = await server.request(path, { method: 'POST', headers, body })
  // Reading what it says is the phone's work, and not measured.
  const reply = await response.text()
  if (!reply.includes('"state":"success"')) throw new Error(`${path}: ${reply}`)
  // A sign-in ends the session that its caller had.
  sessions[as] = response.headers.get('set-cookie')?.match(/=([^;]*)/)?.[1] ?? sessions[as]
  return reply
}

await post('/center/login/loginByDemo', {})
await post('/center/login/tryLoginByAppUserInfo', { code: codeOfSamplePerson('sun') }, 'sun')
const companies: { teamList: { teamId: string; projectId: string }[] }[] = JSON.parse(
  await post('/center/userTeam/getJoinedTeamListByCo2', {}),
).obj
const teams = companies.flatMap(({ teamList }) => teamList).filter(({ teamId }) => teamId.length === 12)

async function measure({ name, path, teamOf, body, as, isUnrepeatable }: MeasuredCall) {
  const teamId = teams.find(({ projectId }) => projectId === teamOf)?.teamId
  const call = () => post(path, { teamId, ...body }, as)
  noted = []
  await call()
  const statements = noted
  noted = undefined

  const writes = statements.some(({ text }) => !/^select/i.test(text))
  const next = renewing(statements)
  const bare = () => (writes ? client.transaction((open) => runAll(open, next())) : runAll(client, next()))
  // In turns, so that a busy moment of the machine hits both.
  const rates: { call: number; bare: number }[] = []
  for (let round = 0; round < rounds; round++) {
    rates.push({ call: await rate(call), bare: isUnrepeatable ? NaN : await rate(bare) })
  }
  const median = (way: 'call' | 'bare') => rates.map((round) => round[way]).sort((a, b) => a - b)[rounds >> 1]!
  return {
    call: name,
    'requests/s': Math.round(median('call')),
    ...(!isUnrepeatable && {
      'bare SQL/s': Math.round(median('bare')),
      ratio: Number((median('call') / median('bare')).toFixed(2)),
    }),
    statements: statements.length,
  }
}

async function runAll(open: Pick<PGlite, 'query'>, statements: Statement[]) {
  for (const { text, values } of statements) await open.query(text, values, { rowMode: 'array' })
}

/** A sign-in puts a new session in place of the caller's: bare as well, each ends the one before. */
function renewing(statements: Statement[]) {
  const isHash = (value: unknown) => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value)
  const [ended, opened] = new Set(statements.flatMap(({ values }) => values).filter(isHash))
  let last = opened
  return () => {
    if (!opened) return statements
    const [before, now] = [last, randomBytes(32).toString('hex')]
    last = now
    const renewed = (value: unknown) => (value === ended ? before : value === opened ? now : value)
    return statements.map(({ text, values }) => ({ text, values: values.map(renewed) }))
  }
}

/** How often a second holds it. */
async function rate(work: () => Promise<unknown>) {
  const start = performance.now()
  let times = 0
  do {
    await work()
    times++
  } while (performance.now() - start < milliseconds)
  return (times * 1000) / (performance.now() - start)
}

const [wanted = ''] = process.argv.slice(2).filter((word) => !word.startsWith('--'))
const results = []
for (const call of calls) if (call.name.includes(wanted)) results.push(await measure(call))
console.table(results)
await data.close()
rmSync(folder, { recursive: true })
