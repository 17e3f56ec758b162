import { or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'

/** One of these texts contains the part, in capitals or not. Without a part, nothing is asked of them. */
export const contains = (part: string | undefined, ...texts: SQLWrapper[]): SQL | undefined =>
  part ? or(...texts.map((text) => sql`strpos(lower(${text}), lower(${part})) > 0`)) : undefined

/** As text; "" where there is nothing. */
export const orEmpty = (value: SQLWrapper) => sql<string>`coalesce(${value}::text, '')`
