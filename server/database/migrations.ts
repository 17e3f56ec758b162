import { sql } from 'drizzle-orm'
import { readMigrationFiles } from 'drizzle-orm/migrator'
import type { Database } from './handle'
import { inTransaction } from './inTransaction'
import { recountTotals } from './runningTotals'
import { createFileTriggers } from './namedFiles'
import { createOutdatedTriggers } from './outdated'
import { rowsOf } from './rowsOf'

/** A build has its own copy: after a failed update, the older server would otherwise change its tables for newer code. */
const ownMigrations = import.meta.env.PROD ? 'dist/server/migrations' : 'server/migrations'

/**
 * Applies all migrations that this database hasn't recorded. Drizzle's own function would skip one that is older than
 * the last one applied, but was merged later.
 */
export const migrate = (database: Database, migrationsFolder = ownMigrations) =>
  inTransaction(database, async (db) => {
    // If several servers start together, the others wait here until the first has migrated.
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
    if (applied.size && missing.length) console.log('dizi: 正在更新数据库并重新计算合计，记录较多时需要几分钟')
    // PostgreSQL refuses to alter a table while deferred triggers wait for its rows.
    await db.execute(sql`set constraints all immediate`)
    for (const { hash, folderMillis, sql: statements } of missing) {
      for (const statement of statements) await db.execute(sql.raw(statement))
      await db.execute(
        sql`insert into drizzle.__drizzle_migrations (hash, created_at) values (${hash}, ${folderMillis})`,
      )
    }
    await createOutdatedTriggers(db)
    // Triggers keep totals up to date when documents change. A total that a migration has added or redefined doesn't
    // include older documents yet: recount it.
    const hasNewTotals = missing.some(({ sql: statements }) => /\bcall keep_total\b/i.test(statements.join()))
    if ((await createFileTriggers(db)) || hasNewTotals) await recountTotals(db)
  })
