import { getTableColumns, getTableName, is } from 'drizzle-orm'
import { PgTable, type PgColumn } from 'drizzle-orm/pg-core'

const files = import.meta.glob<Record<string, unknown>>(['../tables/*.ts', '!../tables/totals.ts'], { eager: true })
const tables = Object.values(files).flatMap((file) =>
  Object.values(file).filter((table): table is PgTable => is(table, PgTable)),
)

/**
 * All tables whose rows belong to teams, with their column `teamId`. Totals are left out, because they follow from the
 * others.
 */
export const teamTables = tables.flatMap((table) => {
  const { teamId } = getTableColumns(table) as Record<string, PgColumn | undefined>
  return teamId ? [{ table, teamId }] : []
})

/** Names of the tables whose rows belong to people or to this server. */
export const tableNamesWithoutTeam = tables.filter((table) => !('teamId' in getTableColumns(table))).map(getTableName)
