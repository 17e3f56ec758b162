import { sql } from 'drizzle-orm'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { settings } from '../settings'
import { openTestServer } from '../testing/server'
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
