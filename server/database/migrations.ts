import { sql } from 'drizzle-orm'
import { readMigrationFiles } from 'drizzle-orm/migrator'
import type { Database } from './handle'
import { inTransaction } from './inTransaction'
import { recount } from './keptTotals'
import { countNamedFiles } from './namedFiles'
import { watchRows } from './outdated'
import { rowsOf } from './rowsOf'

/**
 * Applies each migration that is not recorded yet, by the time at which the journal says it was written. Drizzle's own way
 * asks only for the time of the last one, and so leaves out what was written earlier but merged later.
 */
export const migrate = (database: Database, migrationsFolder = 'server/migrations') =>
  inTransaction(database, async (db) => {
    // Of several servers that start together, one does it.
    await db.execute(sql`select pg_advisory_xact_lock(100100)`)
    await db.execute(sql`create schema if not exists drizzle`)
    await db.execute(sql`create table if not exists drizzle.__drizzle_migrations
      (id serial primary key, hash text not null, created_at bigint)`)
    const rows = await rowsOf<{ created_at: string | number }>(
      db,
      sql`select created_at from drizzle.__drizzle_migrations`,
    )
    const applied = new Set(rows.map(({ created_at }) => Number(created_at)))
    const missing = readMigrationFiles({ migrationsFolder }).filter(({ folderMillis }) => !applied.has(folderMillis))
    // A table can't be altered while something has yet to be done about its rows.
    await db.execute(sql`set constraints all immediate`)
    for (const { hash, folderMillis, sql: statements } of missing) {
      for (const statement of statements) await db.execute(sql.raw(statement))
      await db.execute(
        sql`insert into drizzle.__drizzle_migrations (hash, created_at) values (${hash}, ${folderMillis})`,
      )
    }
    await watchRows(db)
    // A total that is new, or means something else by now, doesn't know the documents that are there.
    const hasNewTotals = missing.some(({ sql: statements }) => /\bcall keep_total\b/i.test(statements.join()))
    if ((await countNamedFiles(db)) || hasNewTotals) await recount(db)
  })
