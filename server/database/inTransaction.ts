import type { Database } from './handle'

/**
 * Runs `work` in a transaction: if it throws, nothing is saved. After a deadlock or a unique violation, `work`
 * runs again, so it must do nothing outside the database that can't be repeated.
 */
export const inTransaction = <Result>(db: Database, work: (db: Database) => Promise<Result>) =>
  // Drizzle has a type of its own for transactions.
  db.transaction((transaction) => work(transaction as unknown as Database))
