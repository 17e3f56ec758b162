import { bigint, date, integer, pgTable, primaryKey, text, timestamp } from 'drizzle-orm/pg-core'

/** How much of a daily allowance has been used up. */
export const usedAllowance = pgTable(
  'used_allowance',
  {
    kind: text().notNull(),
    /** Id of the person or team, or the network address of a visitor. */
    who: text().notNull(),
    day: date({ mode: 'string' }).notNull(),
    used: bigint({ mode: 'number' }).notNull(),
  },
  (table) => [primaryKey({ columns: [table.kind, table.who, table.day] })],
)

/** Attempts at a password since the last correct one. */
export const passwordTries = pgTable('password_tries', {
  /** Password that was tried ("share link 12"), or network address of the attempts ("password 1.2.3.4"). */
  target: text().primaryKey(),
  tries: integer().notNull().default(1),
  nextAt: timestamp({ withTimezone: true }).notNull(),
})

/** Key with which this server signs. The only row is written on the first start. */
export const serverSecret = pgTable('server_secret', {
  name: text().primaryKey(),
  secret: text().notNull(),
})
