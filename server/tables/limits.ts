import { bigint, date, integer, pgTable, primaryKey, text, timestamp } from 'drizzle-orm/pg-core'

/** How much a person or team has used of a daily limit, such as that on uploads. */
export const usedAllowance = pgTable(
  'used_allowance',
  {
    kind: text().notNull(),
    /** Id of the person or team or, for visitors of a public demo, their network address. */
    who: text().notNull(),
    day: date({ mode: 'string' }).notNull(),
    used: bigint({ mode: 'number' }).notNull(),
  },
  (table) => [primaryKey({ columns: [table.kind, table.who, table.day] })],
)

/** Counts wrong passwords: after a few, people have to wait until `nextAt`. A correct password deletes the row. */
export const passwordTries = pgTable('password_tries', {
  /**
   * Where passwords are tried: "share link 12", or "password 1.2.3.4" for sign-ins from this network address. Also
   * "binding by 7" for the administrators' phone numbers that this person tries. Each has its own count.
   */
  target: text().primaryKey(),
  tries: integer().notNull().default(1),
  nextAt: timestamp({ withTimezone: true }).notNull(),
})

/**
 * Secret key with which the server signs links and permissions to upload. All servers on this database share it. The
 * first start writes the only row.
 */
export const serverSecret = pgTable('server_secret', {
  name: text().primaryKey(),
  secret: text().notNull(),
})
