import type { PGlite } from '@electric-sql/pglite'
import { sql } from 'drizzle-orm'
import { drizzle } from 'drizzle-orm/pglite'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createServer } from '../server/calls/http'
import { sessionCookieName } from '../server/calls/sessionCookie'
import { openServerData } from '../server/data'
import type { Database } from '../server/database'
import { codeOfSamplePerson } from '../server/external/standIns'
import { settings } from '../server/settings'
import type { MeasuredCall } from './calls'
import { fillingSql, type CompanySize } from './fill'

/** True in `npm run check`, which only tests whether the benchmarks run. */
export const isTrial = process.argv.includes('--trial')

/** An SQL statement that the server has run during a call, with its values. */
export interface RecordedStatement {
  text: string
  values: unknown[]
}

/**
 * Opens a server with the sample company and the documents that `filling` asks for. Uses the PostgreSQL database at
 * `url`, or an embedded one.
 */
export async function openCompany(filling: CompanySize, url = '') {
  const folder = mkdtempSync(join(tmpdir(), 'dizi-bench-'))
  settings.dataFolder = folder
  const data = await openServerData({ url, folder: isTrial ? 'memory' : folder })
  const client = (data.db as unknown as { $client: PGlite }).$client
  await (url ? data.db.execute(sql.raw(fillingSql(filling))) : client.exec(fillingSql(filling)))

  /** Collects the SQL statements of a call while `statementsOf` runs it. */
  let watched: RecordedStatement[] | undefined
  const logger = { logQuery: (text: string, values: unknown[]) => void watched?.push({ text, values }) }
  const db = url ? data.db : (drizzle(client, { casing: 'snake_case', logger }) as unknown as Database)
  const server = createServer({ ...data, db })

  const sessions = { demo: '', sun: '' }
  async function post(path: string, sent: object, as: keyof typeof sessions = 'demo') {
    const body = JSON.stringify(sent)
    const headers = {
      'content-type': 'application/json',
      'content-length': String(Buffer.byteLength(body)),
      host: 'localhost',
      cookie: `${sessionCookieName}=${sessions[as]}`,
    }
    const response = await server.request(path, { method: 'POST', headers, body })
    // Doesn't parse the reply: that is the phone's work, not the server's.
    const reply = await response.text()
    if (!reply.includes('"state":"success"')) throw new Error(`${path}: ${reply}`)
    // A sign-in returns a new session: use it from now on.
    sessions[as] = response.headers.get('set-cookie')?.match(/=([^;]*)/)?.[1] ?? sessions[as]
    return reply
  }

  await post('/center/login/loginByDemo', {})
  await post('/center/login/tryLoginByAppUserInfo', { code: codeOfSamplePerson('sun') }, 'sun')
  const companies: { teamList: { teamId: string; projectId: string }[] }[] = JSON.parse(
    await post('/center/userTeam/getJoinedTeamListByCo2', {}),
  ).obj
  const teams = companies.flatMap(({ teamList }) => teamList).filter(({ teamId }) => teamId.length === 12)

  return {
    client,
    call({ path, teamOf, body, as }: MeasuredCall) {
      const teamId = teams.find(({ projectId }) => projectId === teamOf)?.teamId
      return post(path, { teamId, ...body }, as)
    },
    async statementsOf(work: () => Promise<unknown>) {
      watched = []
      await work()
      const statements = watched
      watched = undefined
      return statements
    },
    async close() {
      await data.close()
      rmSync(folder, { recursive: true })
    },
  }
}

export const median = (numbers: readonly number[]) =>
  [...numbers].sort((one, other) => one - other)[numbers.length >> 1]!
