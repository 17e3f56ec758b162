import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { lockFolder } from './folderLock'
import { settings } from './settings'

/** The handle that endpoints and helpers are given: the open transaction, when there is one. */
export type Database = PgDatabase<PgQueryResultHKT, Record<string, never>>

export interface OpenDatabase {
  db: Database
  close(): Promise<void>
}

const migrationsFolder = 'server/migrations'
const casing = 'snake_case'

export const openDatabase = ({ url = settings.databaseUrl, folder = settings.dataFolder } = {}) =>
  url ? openServerDatabase(url) : openEmbeddedDatabase(folder)

async function openServerDatabase(url: string): Promise<OpenDatabase> {
  const { Pool } = (await import('pg')).default
  const { drizzle } = await import('drizzle-orm/node-postgres')
  const { migrate } = await import('drizzle-orm/node-postgres/migrator')
  const pool = new Pool({ connectionString: url, max: 20, options: `-c TimeZone=${settings.timeZone}` })
  // A connection lost while idle is replaced by the pool; without a listener it would end the process.
  pool.on('error', (error) => console.error('database connection lost:', error.message))
  const db = drizzle(pool, { casing })
  await migrate(db, { migrationsFolder })
  return { db: db as unknown as Database, close: () => pool.end() }
}

/** `folder` "memory" keeps everything in memory, for tests. */
async function openEmbeddedDatabase(folder: string): Promise<OpenDatabase> {
  const { PGlite } = await import('@electric-sql/pglite')
  const { drizzle } = await import('drizzle-orm/pglite')
  const { migrate } = await import('drizzle-orm/pglite/migrator')
  const inMemory = folder === 'memory'
  if (!inMemory) mkdirSync(folder, { recursive: true })
  const unlock = inMemory ? () => {} : await lockFolder(folder)
  const client = await PGlite.create(inMemory ? 'memory://' : join(folder, 'database'))
  await client.exec(`set time zone '${settings.timeZone}'`)
  const db = drizzle(client, { casing })
  await migrate(db, { migrationsFolder })
  const stopHousekeeping = inMemory ? () => {} : keepHouse((statement) => client.exec(statement))
  return {
    db: db as unknown as Database,
    async close() {
      stopHousekeeping()
      await client.close()
      unlock()
    },
  }
}

/** The embedded database has no cleaning of its own in the background. */
function keepHouse(run: (statement: string) => Promise<unknown>) {
  const timer = setInterval(async () => {
    try {
      await run('vacuum analyze')
      await run('checkpoint')
    } catch (error) {
      console.error('database housekeeping failed:', error)
    }
  }, 3_600_000)
  return () => clearInterval(timer)
}
