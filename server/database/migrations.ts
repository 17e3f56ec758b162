import { sql } from 'drizzle-orm'
import { readMigrationFiles } from 'drizzle-orm/migrator'
import type { Database } from '.'
import { watchRows } from './outdated'

/**
 * Applies each migration that is not recorded yet. Drizzle's own way asks only for the time of the last one,
 * and so leaves out what was written earlier but merged later.
 * Changes nothing in a database that was made before the first of them was written, and says no.
 */
export const migrate = (db: Database, migrationsFolder = 'server/migrations') =>
  db.transaction(async (transaction) => {
    // Of several servers that start together, one does it.
    await transaction.execute(sql`select pg_advisory_xact_lock(100100)`)
    await transaction.execute(sql`create schema if not exists drizzle`)
    await transaction.execute(sql`create table if not exists drizzle.__drizzle_migrations
      (id serial primary key, hash text not null, created_at bigint)`)
    const recorded = await transaction.execute(sql`select hash, created_at from drizzle.__drizzle_migrations`)
    const { rows } = recorded as unknown as { rows: { hash: string; created_at: string | number }[] }
    const migrations = readMigrationFiles({ migrationsFolder })
    if (rows.some(({ created_at }) => Number(created_at) < migrations[0]!.folderMillis)) return false

    const applied = new Set(rows.map(({ hash }) => hash))
    for (const { hash, folderMillis, sql: statements } of migrations) {
      if (applied.has(hash)) continue
      for (const statement of statements) await transaction.execute(sql.raw(statement))
      await transaction.execute(
        sql`insert into drizzle.__drizzle_migrations (hash, created_at) values (${hash}, ${folderMillis})`,
      )
    }
    await watchRows(transaction as unknown as Database)
    return true
  })
