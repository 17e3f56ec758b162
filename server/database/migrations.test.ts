/*
 * Brings a test database into states that an update may meet, such as missing migrations, wrong
 * totals or lost triggers, and checks that `migrate` or a recount puts them right. Most tests
 * share this database and run in order, so the times of the migrations they write must not repeat
 * unless a migration is meant to be known already. The last test needs no database: it compares
 * the server's own migrations with a snapshot.
 */
import { getTableName, isNotNull, sql } from 'drizzle-orm'
import { readMigrationFiles } from 'drizzle-orm/migrator'
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { settings } from '../settings'
import { cashRecord } from '../tables/cash'
import { storedFile } from '../tables/files'
import { openTestServer } from '../testing/server'
import { recountTotals } from './runningTotals'
import { migrate } from './migrations'
import { rowsOf } from './rowsOf'

const { db } = await openTestServer()
const folder = join(settings.dataFolder, 'migrations')
mkdirSync(join(folder, 'meta'), { recursive: true })

/** Writes migrations into the folder. Each is given by its time, as in drizzle-kit's journal, and its statements. */
function write(migrations: Record<number, string>) {
  const entries = Object.entries(migrations).map(([when, statements]) => {
    writeFileSync(join(folder, `m${when}.sql`), statements)
    return { tag: `m${when}`, when: Number(when), breakpoints: true }
  })
  // Replaces the journal of the call before. Files of earlier migrations stay in the folder, but
  // only those in the journal are read.
  writeFileSync(join(folder, 'meta/_journal.json'), JSON.stringify({ entries }))
}

/** Returns the statement of a migration that contains this text. */
function statementWith(migration: string, text: string) {
  // The path is relative, so the tests must run from the project's root.
  const statements = readFileSync(`server/migrations/${migration}.sql`, 'utf8').split('--> statement-breakpoint')
  return statements.find((statement) => statement.includes(text))!
}

test('each migration is applied once, even if it is older than the last one or its comment has changed', async () => {
  write({ 2: 'create table m2 (id int)' })
  await migrate(db, folder)
  // Migration 2 now has another hash but the same time, by which `migrate` knows it. If 1 or 2 ran
  // twice, creating its table again would throw.
  write({ 1: 'create table m1 (id int)', 2: '-- Said better.\ncreate table m2 (id int)' })
  // Two servers start together.
  await Promise.all([migrate(db, folder), migrate(db, folder)])
  await db.execute(sql`select * from m1, m2`)
})

test('a total that a migration adds includes the existing documents', async () => {
  await db.execute(sql`update cash_total set balance = 0`)
  // `migrate` looks for "call keep_total" in the missing migrations, and this statement makes it
  // recount the balances that were just set to 0.
  write({ 3: statementWith('0001_kept_totals', "CALL keep_total('cash_total'") })
  await migrate(db, folder)
  expect(await recountTotals(db)).toEqual([])
})

test('numbers of documents and form records that are older than the record of last numbers count as given', async () => {
  const given = () => rowsOf(db, sql`select * from last_number order by team_id, start`)
  const before = await given()
  // Without any numbers, the comparison at the end would pass for two empty lists.
  expect(before.length).toBeGreaterThan(0)
  await db.execute(sql`delete from last_number`)
  for (const migration of ['0010_last_numbers_and_returns', '0011_form_record_numbers']) {
    await db.execute(sql.raw(statementWith(migration, 'INSERT INTO last_number')))
  }
  expect(await given()).toEqual(before)
})

// In both states, `createFileTriggers` must return true, which leads to the recount. The old
// function needs no body, because its name and parameters are enough to have the counting triggers
// dropped and created anew.
test.each([
  ['a table lacks its trigger', sql`drop trigger count_file_names on ${cashRecord}`],
  [
    'an older version of the server has counted them in their own team only',
    sql`create function change_times_named(bigint, text, text) returns void language sql as ''`,
  ],
])('files that rows of any team name are counted anew, and served again, if %s', async (_state, change) => {
  // Setting a count from above 0 to 0 also fires `close_file`, which marks the file as dropped. So
  // the recount must restore both the counts and the access.
  const rows = await rowsOf(db, sql`update stored_file set team_id = 1, times_named = 0 returning *`)
  expect(rows.length).toBeGreaterThan(0)
  await db.execute(change)
  await migrate(db)
  expect(await recountTotals(db)).toEqual([])
  expect(await db.$count(storedFile, isNotNull(storedFile.droppedAt))).toBe(0)
})

test('a recount stops serving files that no row names any more, but not new ones', async () => {
  const file = { teamId: '1', userId: '1', fileType: '', fileSize: 1 }
  // No row can name these ids, as they don't have the form that `namesIn` looks for. The first
  // file's count falls from 1 to 0, which fires `close_file`. The second has no uses to lose, so
  // it stays open.
  await db.insert(storedFile).values([
    { ...file, fileId: 'let go', timesNamed: 1 },
    { ...file, fileId: 'just uploaded' },
  ])
  await recountTotals(db)
  const closed = await db.select().from(storedFile).where(isNotNull(storedFile.droppedAt))
  expect(closed.map(({ fileId }) => fileId)).toEqual(['let go'])
})

test('each start puts the trigger against outdated changes on exactly the tables that need it', async () => {
  const guarded = () =>
    rowsOf(
      db,
      sql`select tgrelid::regclass::text as name from pg_trigger where tgname = 'refuse_outdated' order by name`,
    )
  const before = await guarded()
  // One table gets a trigger too many, and another loses the one it needs. No migration is
  // missing, but `migrate` must still correct both.
  await db.execute(sql`create trigger refuse_outdated before update on session for each row
    execute function refuse_outdated()`)
  await db.execute(sql`drop trigger refuse_outdated on ${cashRecord}`)
  await migrate(db)
  expect(await guarded()).toEqual(before)
  // Makes sure that the compared lists weren't both lacking this table.
  expect(before).toContainEqual({ name: getTableName(cashRecord) })
})

/**
 * Existing databases have already applied these migrations: write a new one instead of changing them. The next run of
 * this test records it in the snapshot.
 */
test('released migrations still do what they did', () => {
  const { entries } = JSON.parse(readFileSync('server/migrations/meta/_journal.json', 'utf8')) as {
    entries: { tag: string }[]
  }
  const files = readMigrationFiles({ migrationsFolder: 'server/migrations' })
  // `readMigrationFiles` follows the order of the journal, so the same index gives the statements
  // that belong to a tag.
  for (const [index, { tag }] of entries.entries()) {
    // Leaves out lines that are only a comment and evens out the spaces, so that these may change:
    // "-- Said better." above a statement gives the same hash as the statement alone. A comment
    // behind code on the same line still counts.
    const statements = files[index]!.sql.join('')
      .replace(/^\s*--.*$/gm, '')
      .replace(/\s+/g, ' ')
      .trim()
    expect(createHash('sha256').update(statements).digest('hex')).toMatchSnapshot(tag)
  }
})
