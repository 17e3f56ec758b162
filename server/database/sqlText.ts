import { and, gte, is, lt, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { toSnakeCase } from 'drizzle-orm/casing'
import { PgCustomColumn, type PgColumn } from 'drizzle-orm/pg-core'
import { parsePhone } from '../../rules/phones'

/**
 * One of these texts contains the part, in capitals or not. A phone number is found however it was copied. Without a part,
 * nothing is asked of them.
 */
export function contains(part: string | undefined, ...texts: SQLWrapper[]): SQL | undefined {
  if (!part) return
  const parts = [...new Set([part, parsePhone(part)])]
  return or(...parts.flatMap((part) => texts.map((text) => sql`strpos(lower(${text}), lower(${part})) > 0`)))
}

/** From the first moment on, and before the second. */
export const isBetween = (time: PgColumn, { since, until }: { since: string; until: string }) =>
  and(gte(time, since), lt(time, until))

/** As text; "" where there is nothing. */
export function orEmpty(value: SQLWrapper): SQL<string> {
  const text = sql<string>`coalesce(${value}::text, '')`
  // Columns of our own types are texts that are read in their own way.
  return is(value, PgCustomColumn) ? (text.mapWith(value) as SQL<string>) : text
}

/** What people wrote, for a list: whole on ordinary pages, and its beginning where so many rows would make up megabytes. */
export const listedText = (text: SQLWrapper, rows: number) =>
  sql<string>`left(${text}, ${Math.floor(1_000_000 / rows)}::int)`

/** Numbers without zeros at their end: "12.5", as pages show quantities and prices. */
export const plainNumber = (value: unknown) => sql<string>`trim_scale(${value})::text`
export const moneyText = (value: unknown) => sql<string>`round(${value}, 2)::text`

/** For rows that are there already: gives these columns what was to be inserted. */
export const asInserted = (...columns: PgColumn[]) =>
  Object.fromEntries(columns.map(({ name }) => [name, sql.raw(`excluded.${toSnakeCase(name)}`)]))

/** Of rows with the same key the last: one statement can't write the same row twice. */
export const lastOfEach = <Row>(rows: readonly Row[], keyOf: (row: Row) => unknown) => [
  ...new Map(rows.map((row) => [keyOf(row), row])).values(),
]
