import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core'
import { settings } from '../settings'
import { migrate } from './migrations'
import { olderDatabase, olderFolder } from './olderRecords'

/** The handle that endpoints and helpers are given: the open transaction, when there is one. */
export type Database = PgDatabase<PgQueryResultHKT, Record<string, never>>

export interface OpenDatabase {
  db: Database
  close(): Promise<void>
}

export const casing = 'snake_case'

/**
 * By itself the database takes rows here and there for as slow as on a turning disk, and reads all the lines that a
 * company ever wrote rather than those of a month.
 */
export const randomPageCost = 1.1

interface Place {
  url?: string
  folder?: string
  /** Opens also what was made before the first release, to be read as it is. */
  mayBeOlder?: boolean
}

export async function openDatabase(place: Place = {}) {
  const { url = settings.databaseUrl, folder = settings.dataFolder, mayBeOlder } = place
  // Only one of the two programs is loaded.
  const database = url
    ? await (await import('./postgres')).openPostgres(url)
    : await (await import('./embedded')).openEmbeddedDatabase(folder)
  try {
    if (!(await migrate(database.db)) && !mayBeOlder) throw new Error(url ? olderDatabase : olderFolder(folder))
    return database
  } catch (error) {
    await database.close()
    throw error
  }
}
