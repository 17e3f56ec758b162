import { and, eq, getTableColumns, sql, type SQL } from 'drizzle-orm'
import { PgArray, type PgColumn, type PgTable } from 'drizzle-orm/pg-core'
import type { Renaming } from '../../rules/definedFields'
import { withoutOutdatedCheck } from '../calls/outdated'
import type { Database } from '../database'

/**
 * A column that stores the name of a list entry, such as a unit, instead of its id. An array column stores several
 * names. The table must have a `teamId`.
 */
type NameColumn = PgColumn

/** After a list entry was renamed, replaces its old name in all records of the team. */
export async function renameInRecords(
  db: Database,
  columns: readonly NameColumn[],
  { teamId, name }: { teamId: string; name: string },
  newName: string,
) {
  for (const column of columns) {
    const renamed = column instanceof PgArray ? sql`array_replace(${column}, ${name}, ${newName})` : newName
    await changeRecords(db, column, teamId, name, renamed)
  }
}

/**
 * SQL array of the names in a text column that joins them by commas. With a `fieldId`, the column is a JSON object, and
 * the names are in this field.
 */
export const namesInColumn = (column: PgColumn, fieldId?: string) =>
  sql`string_to_array(${fieldId ? sql`${column} ->> ${fieldId}::text` : column}, ',')`

/**
 * Finds which old names from `renamings` are still in records that match `isWanted`. The result may contain other names
 * from these records, too: use it only to look up old names. `names` is the SQL array of a record's names; see
 * `namesInColumn`.
 */
export async function oldNamesInUse(
  db: Database,
  table: PgTable,
  names: SQL,
  isWanted: SQL,
  renamings: readonly Renaming[],
) {
  if (!renamings.length) return new Set<string>()
  const former = sql`array(select jsonb_array_elements_text(${JSON.stringify(renamings.map(([name]) => name))}::jsonb))`
  const held = await db
    .selectDistinct({ name: sql<string>`unnest(${names})` })
    .from(table)
    .where(and(isWanted, sql`${names} && ${former}`))
  return new Set(held.map(({ name }) => name))
}

/**
 * Replaces old names by new ones in a column with names joined by commas or, with a `fieldId`, in one field of a JSON
 * column.
 */
export async function renameInJoinedNames(
  db: Database,
  column: PgColumn,
  isWanted: SQL,
  renamings: readonly Renaming[],
  fieldId?: string,
) {
  if (!renamings.length) return
  const names = namesInColumn(column, fieldId)
  const newNames = sql`${JSON.stringify(Object.fromEntries(renamings))}::jsonb`
  const renamed = sql`(select string_agg(coalesce(${newNames} ->> name, name), ',' order by index)
    from unnest(${names}) with ordinality as each(name, index))`
  const value = fieldId ? sql`jsonb_set(${column}, array[${fieldId}::text], to_jsonb(${renamed}))` : renamed
  const holdsOne = sql`${names} && array(select jsonb_object_keys(${newNames}))`
  await withoutOutdatedCheck(db, () =>
    db
      .update(column.table)
      .set({ [column.name]: value })
      .where(and(isWanted, holdsOne)),
  )
}

/**
 * After a list entry was deleted, removes its name from columns that hold several. Columns with a single name keep it:
 * otherwise, goods would lose their unit.
 */
export async function removeFromArrayColumns(
  db: Database,
  columns: readonly NameColumn[],
  { teamId, name }: { teamId: string; name: string },
) {
  for (const column of columns.filter((column) => column instanceof PgArray)) {
    await changeRecords(db, column, teamId, name, sql`array_remove(${column}, ${name})`)
  }
}

function changeRecords(db: Database, column: NameColumn, teamId: string, name: string, value: unknown) {
  const { table } = column
  const holdsName = column instanceof PgArray ? sql`${name} = any(${column})` : eq(column, name)
  const isOurs = eq(getTableColumns(table).teamId!, teamId)
  return withoutOutdatedCheck(db, () =>
    db
      .update(table)
      .set({ [column.name]: value })
      .where(and(isOurs, holdsName)),
  )
}
