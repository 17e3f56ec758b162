import { getTableColumns, getTableName, is } from 'drizzle-orm'
import { PgTable, type PgColumn } from 'drizzle-orm/pg-core'

const files = import.meta.glob<Record<string, unknown>>(['../tables/*.ts', '!../tables/totals.ts'], { eager: true })
const tables = Object.values(files).flatMap((file) =>
  Object.values(file).filter((table): table is PgTable => is(table, PgTable)),
)

/** All tables whose rows belong to teams, with the column that says to which; without totals, which follow from them. */
export const teamTables = tables.flatMap((table) => {
  const { teamId } = getTableColumns(table) as Record<string, PgColumn | undefined>
  return teamId ? [{ table, teamId }] : []
})

/** The rows of these belong to people or to this server. */
export const tablesOfNoTeam = tables.filter((table) => !('teamId' in getTableColumns(table))).map(getTableName)
