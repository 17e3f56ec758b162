import { sql } from 'drizzle-orm'
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { settings } from '../settings'
import type { Database } from './handle'
import { migrate } from './migrations'
import { rowsOf } from './rowsOf'

export type { Database }

export interface DatabaseLocation {
  url?: string
  folder?: string
  /** Whether to set up a new database if there is none. If false, `openDatabase` throws instead. */
  mayBegin?: boolean
}

/** Opens the database at `location`, by default the one in the settings, and applies missing migrations. */
export async function openDatabase(location: DatabaseLocation = {}) {
  const { url = settings.databaseUrl, folder = settings.dataFolder, mayBegin = true } = location
  const nothingThere = () =>
    new Error(
      url
        ? 'There are no records in this PostgreSQL database. Check its address'
        : `There are no records in ${resolve(folder)}. If they are in PostgreSQL, its address is missing (DATABASE_URL)`,
    )
  if (!mayBegin && !url && !existsSync(join(folder, 'database'))) throw nothingThere()
  // Loads only the driver that is needed.
  const database = url
    ? await (await import('./postgres')).openPostgres(url)
    : await (await import('./embedded')).openEmbeddedDatabase(folder)
  try {
    if (!mayBegin && !(await holdsTables(database.db))) throw nothingThere()
    await migrate(database.db)
    return database
  } catch (error) {
    await database.close()
    throw error
  }
}

async function holdsTables(db: Database) {
  const [found] = await rowsOf<{ secret: string | null }>(db, sql`select to_regclass('server_secret') as secret`)
  return !!found!.secret
}
