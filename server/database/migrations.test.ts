import { sql } from 'drizzle-orm'
import { randomBytes } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, inject, onTestFinished, test } from 'vitest'
import { openDatabase } from '.'
import { createDatabase, dropDatabase } from '../../scripts/postgres.mjs'
import { findSecret } from '../secret'
import { settings } from '../settings'
import { openTestServer } from '../testing/server'
import { copyRecords } from './copyRecords'
import { migrate } from './migrations'

const testServer = await openTestServer()

test('a migration that was written before the last applied one is applied all the same, and each once', async () => {
  const folder = join(settings.dataFolder, 'migrations')
  mkdirSync(join(folder, 'meta'), { recursive: true })
  const write = (...names: string[]) => {
    for (const name of names) writeFileSync(join(folder, `${name}.sql`), `create table ${name} (id int)`)
    const entries = names.map((tag) => ({ tag, when: Number(tag.slice(1)), breakpoints: true }))
    writeFileSync(join(folder, 'meta/_journal.json'), JSON.stringify({ entries }))
  }
  write('m2')
  await migrate(testServer.db, folder)
  write('m1', 'm2')
  // Two servers of a cluster start together.
  await Promise.all([migrate(testServer.db, folder), migrate(testServer.db, folder)])
  await testServer.db.execute(sql`select * from m1, m2`)
})

test('records from before the first migration are left as they are, and can be copied into a new database', async () => {
  const { postgres } = inject('samples')
  const name = `test_${randomBytes(6).toString('hex')}`
  const place = {
    url: postgres ? await createDatabase(postgres, name) : '',
    folder: join(settings.dataFolder, 'older'),
  }
  onTestFinished(async () => {
    if (postgres) await dropDatabase(postgres, name)
  })
  const older = await openDatabase(place)
  const secret = await findSecret(older.db)
  await older.db.execute(sql`update drizzle.__drizzle_migrations set hash = 'older', created_at = 1700000000000`)
  // What has been added since.
  await older.db.execute(sql`drop table report_reader`)
  await older.db.execute(sql`alter table crm_deal drop column create_date`)
  await older.close()

  await expect(openDatabase(place)).rejects.toThrow('npm run copy-records')
  const source = await openDatabase({ ...place, mayBeOlder: true })
  const { rows } = (await source.db.execute(
    sql`select distinct hash from drizzle.__drizzle_migrations`,
  )) as unknown as { rows: object[] }
  expect(rows).toEqual([{ hash: 'older' }])
  const target = await openDatabase({ url: '', folder: 'memory' })
  await copyRecords(source.db, target.db)
  expect(await findSecret(target.db)).toBe(secret)
  await source.close()
  await target.close()
})
