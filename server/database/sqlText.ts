import { and, gte, is, lt, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { toSnakeCase } from 'drizzle-orm/casing'
import { PgCustomColumn, type PgColumn } from 'drizzle-orm/pg-core'
import { ignoredInSearches, searchTerms } from '../../rules/searching'

/**
 * Condition: one of the texts contains `part`, in upper or lower case, whatever blanks and hyphens both have. Also finds
 * phone numbers if `part` was copied with invisible characters. Undefined if `part` is empty.
 */
export const contains = (part: string | undefined, ...texts: SQLWrapper[]) =>
  lowerCaseContains(part, ...texts.map((text) => sql`lower(${text})`))

/** Like `contains`, for texts that are stored in lower case. */
export function lowerCaseContains(part: string | undefined, ...texts: SQLWrapper[]): SQL | undefined {
  if (!part) return
  return or(
    ...searchTerms(part).flatMap((term) =>
      texts.map(
        (text) => sql`(${text} like lower(${`%${spread(term)}%`}) escape '' and ${text} ~ lower(${patternOf(term)}))`,
      ),
    ),
  )
}

/** Condition: the text equals `value`, but may have blanks and hyphens between its characters. */
export const equalsWithBlanks = (text: SQLWrapper, value: string) =>
  sql`(${text} like ${spread(value)} escape '' and ${text} ~ ${`^${patternOf(value)}$`})`

/** For `like`, which quickly excludes most texts before a regular expression looks at the rest. */
const spread = (term: string) => [...term].join('%')

/** Regular expression for a term with any blanks and hyphens between its characters. */
const patternOf = (term: string) =>
  [...term].map((character) => character.replace(/[.*+?^${}()|[\]\\]/, '\\$&')).join(`[${ignoredInSearches}]*`)

/** Condition: the id is in the list. Sends all ids as one parameter: `inArray` fails with more than 65,535. */
export const isAmong = (column: PgColumn, ids: readonly string[]) =>
  sql`${column} = any(${sql.param(ids)}::text[]::${sql.raw(column.getSQLType())}[])`

/** Condition: `time` is `since` or later, and before `until`. */
export const isBetween = (time: PgColumn, { since, until }: { since: string; until: string }) =>
  and(gte(time, since), lt(time, until))

/** The value as text; "" for null. */
export function orEmpty(value: SQLWrapper): SQL<string> {
  const text = sql<string>`coalesce(${value}::text, '')`
  // The types in columns.ts also convert what they read: a `pictureAddress`, for example, gets the server's address.
  return is(value, PgCustomColumn) ? (text.mapWith(value) as SQL<string>) : text
}

/** A long text for a list. It is cut off if the page has so many rows that their texts could exceed a megabyte. */
export const truncatedForList = (text: SQLWrapper, rows: number) =>
  sql<string>`left(${text}, ${Math.floor(1_000_000 / rows)}::int)`

/** A number as text, without zeros at its end: "12.5", as pages show quantities and prices. */
export const plainNumber = (value: unknown) => sql<string>`trim_scale(${value})::text`
export const moneyText = (value: unknown) => sql<string>`round(${value}, 2)::text`

/** For `onConflictDoUpdate`: sets these columns to the values that were to be inserted. */
export const asInserted = (...columns: PgColumn[]) =>
  Object.fromEntries(columns.map(({ name }) => [name, sql.raw(`excluded.${toSnakeCase(name)}`)]))

/** Keeps only the last row with each key: one statement can't write the same row twice. */
export const lastPerKey = <Row>(rows: readonly Row[], keyOf: (row: Row) => unknown) => [
  ...new Map(rows.map((row) => [keyOf(row), row])).values(),
]
