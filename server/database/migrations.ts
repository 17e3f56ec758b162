import { sql } from 'drizzle-orm'
import { readMigrationFiles } from 'drizzle-orm/migrator'
import type { Database } from '.'
import { watchRows } from './outdated'

/**
 * Applies each migration that is not recorded yet. Drizzle's own way asks only for the time of the last one,
 * and so leaves out what was written earlier but merged later.
 */
export const migrate = (db: Database, migrationsFolder = 'server/migrations') =>
  db.transaction(async (transaction) => {
    // Of several servers that start together, one does it.
    await transaction.execute(sql`select pg_advisory_xact_lock(100100)`)
    await transaction.execute(sql`create schema if not exists drizzle`)
    await transaction.execute(sql`create table if not exists drizzle.__drizzle_migrations
      (id serial primary key, hash text not null, created_at bigint)`)
    const recorded = await transaction.execute(sql`select hash from drizzle.__drizzle_migrations`)
    const applied = new Set((recorded as unknown as { rows: { hash: string }[] }).rows.map(({ hash }) => hash))

    for (const { hash, folderMillis, sql: statements } of readMigrationFiles({ migrationsFolder })) {
      if (applied.has(hash)) continue
      for (const statement of statements) await transaction.execute(sql.raw(statement))
      await transaction.execute(
        sql`insert into drizzle.__drizzle_migrations (hash, created_at) values (${hash}, ${folderMillis})`,
      )
    }
    await watchRows(transaction as unknown as Database)
  })
