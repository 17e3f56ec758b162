import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core'
import { settings } from '../settings'
import { migrate } from './migrations'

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
}

export async function openDatabase(place: Place = {}) {
  const { url = settings.databaseUrl, folder = settings.dataFolder } = place
  // Only one of the two programs is loaded.
  const database = url
    ? await (await import('./postgres')).openPostgres(url)
    : await (await import('./embedded')).openEmbeddedDatabase(folder)
  try {
    await migrate(database.db)
    return database
  } catch (error) {
    await database.close()
    throw error
  }
}
