import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { sql } from 'drizzle-orm'
import { afterAll, expect, inject, test } from 'vitest'
import { openDatabase, type Database } from '.'
import { createDatabase, dropDatabase } from '../../scripts/postgres.mjs'
import { addSampleTeams } from '../testing/sampleCalls'
import { createServer } from '../calls/http'
import { sessionCookieName } from '../calls/sessionCookie'
import { signingSecret } from '../secret'
import { settings } from '../settings'
import { openTestServer, teamIdOfProduct } from '../testing/server'
import { copyAllRecords } from './copyRecords'
import { recountTotals } from './runningTotals'
import { rowsOf } from './rowsOf'

const testServer = await openTestServer()
const lin = await testServer.signIn('lin')

/** All rows of a database, with its foreign keys, triggers and sequences. */
async function contentOf(db: Database) {
  const read = async (query: string) => {
    const rows = await rowsOf<{ row: string }>(db, sql.raw(query))
    return rows.map(({ row }) => row).sort()
  }
  const tables = await read(`select tablename as row from pg_tables where schemaname = 'public'`)
  const contents = [
    await read(`select concat_ws(' ', conrelid::regclass, pg_get_constraintdef(oid)) as row
      from pg_constraint where contype = 'f'`),
    await read(`select concat_ws(' ', tgrelid::regclass, tgname, tgenabled) as row
      from pg_trigger where not tgisinternal`),
    await read(`select concat_ws(' ', sequencename, last_value) as row from pg_sequences where schemaname = 'public'`),
  ]
  for (const table of tables) contents.push(await read(`select row_to_json(kept)::text as row from "${table}" kept`))
  return contents
}

test('copying to another database and back changes no record, and a server works with the copy', async () => {
  const { db } = testServer
  await addSampleTeams(db)
  const teamId = await teamIdOfProduct(lin, 'cash')
  const embedded = await openDatabase({ url: '', folder: 'memory' })
  afterAll(embedded.close)
  await copyAllRecords(db, embedded.db)
  await expect(copyAllRecords(db, embedded.db)).rejects.toThrow('already holds records')

  const { postgres } = inject('samples')
  const name = `test_${randomBytes(6).toString('hex')}`
  const back = await openDatabase({ url: postgres ? await createDatabase(postgres, name) : '', folder: 'memory' })
  afterAll(async () => {
    await back.close()
    if (postgres) await dropDatabase(postgres, name)
  })
  await copyAllRecords(embedded.db, back.db)
  expect(await contentOf(back.db)).toEqual(await contentOf(db))

  const server = createServer({ ...back, secret: signingSecret() })
  const response = await server.request('/cash/ac/create', {
    method: 'POST',
    headers: { 'content-type': 'application/json', cookie: `${sessionCookieName}=${lin.session}` },
    body: JSON.stringify({ teamId, acName: '新账户' }),
  })
  expect(await response.json()).toMatchObject({ state: 'success' })
  expect(await recountTotals(back.db)).toEqual([])
})

test('opening a folder without records fails, and creates nothing there', async () => {
  const folder = join(settings.dataFolder, 'nowhere')
  await expect(openDatabase({ url: '', folder, mayBegin: false })).rejects.toThrow(`no records in ${folder}`)
  expect(existsSync(folder)).toBe(false)
})
