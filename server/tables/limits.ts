import { bigint, date, integer, pgTable, primaryKey, text, timestamp } from 'drizzle-orm/pg-core'

/** How much of a daily allowance has been used up. */
export const usedAllowance = pgTable(
  'used_allowance',
  {
    kind: text().notNull(),
    /** The person or team that it belongs to. */
    who: text().notNull(),
    day: date({ mode: 'string' }).notNull(),
    used: bigint({ mode: 'number' }).notNull(),
  },
  (table) => [primaryKey({ columns: [table.kind, table.who, table.day] })],
)

/** Passwords tried since the last right one. */
export const passwordTries = pgTable('password_tries', {
  /** What was tried, or from where. */
  target: text().primaryKey(),
  tries: integer().notNull().default(1),
  nextAt: timestamp({ withTimezone: true }).notNull(),
})

/** What this server signs with: one row, made on the first start. */
export const serverSecret = pgTable('server_secret', {
  name: text().primaryKey(),
  secret: text().notNull(),
})
