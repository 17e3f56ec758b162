import { sql } from 'drizzle-orm'
import type { Database } from './handle'
import { rowsOf } from './rowsOf'

const bytesAtOnce = 4_000_000

/**
 * Copies all records to a new database, in the state of a single moment. Triggers and foreign keys are off meanwhile,
 * so that totals are copied as they are and the order of the tables doesn't matter.
 */
export const copyAllRecords = (source: Database, target: Database) =>
  source.transaction((from) => target.transaction((to) => copy(from as Database, to as Database)), {
    isolationLevel: 'repeatable read',
  })

async function copy(source: Database, target: Database) {
  if (!(await hasBegun(source))) throw new Error('There are no records to copy: check the first address or folder')
  if (await hasBegun(target)) throw new Error('The new database already holds records: copy into an empty one')
  const tables = await rowsOf(
    target,
    sql`select format('%I', table_name) as name, string_agg(format('%I', column_name), ',') as columns
      from information_schema.columns join information_schema.tables using (table_schema, table_name)
      where table_schema = 'public' and table_type = 'BASE TABLE' and is_generated = 'NEVER' group by table_name`,
  )
  const keys = await rowsOf(
    target,
    sql`select format('alter table %s drop constraint %I', conrelid::regclass, conname) as drop,
      format('alter table %s add constraint %I %s', conrelid::regclass, conname, pg_get_constraintdef(oid)) as add
      from pg_constraint where contype = 'f' and connamespace = 'public'::regnamespace`,
  )

  for (const { drop } of keys) await run(target, drop!)
  for (const { name, columns } of tables) {
    await run(target, `alter table ${name} disable trigger user`)
    await copyRows(source, target, name!, columns!)
    await run(target, `alter table ${name} enable trigger user`)
  }
  for (const { add } of keys) await run(target, add!)

  const counters = sql`select format('%I', sequencename) as name, last_value::text as last from pg_sequences
    where schemaname = 'public' and last_value is not null`
  for (const { name, last } of await rowsOf(source, counters)) {
    await target.execute(sql`select setval(${name}::text::regclass, ${last}::text::bigint)`)
  }
}

/** True if a server has used this database: its first start stores a secret. */
const hasBegun = async (db: Database) => (await rowsOf(db, sql`select from server_secret`)).length > 0

/** Copies about 4 MB at once: some rows hold a megabyte, others a few bytes. */
async function copyRows(source: Database, target: Database, table: string, columns: string) {
  await run(source, `declare slices cursor for select row_to_json(kept)::text as row from ${table} kept`)
  for (let count = 10; ;) {
    const rows = await rowsOf(source, sql.raw(`fetch ${count} from slices`))
    if (!rows.length) break
    const slice = `[${rows.map(({ row }) => row).join()}]`
    await target.execute(sql`insert into ${sql.raw(table)} (${sql.raw(columns)})
      select ${sql.raw(columns)} from json_populate_recordset(null::${sql.raw(table)}, ${slice}::text::json)`)
    count = Math.ceil(Math.min(count * 4, (bytesAtOnce * rows.length) / slice.length))
  }
  await run(source, 'close slices')
}

const run = (db: Database, statement: string) => db.execute(sql.raw(statement))
