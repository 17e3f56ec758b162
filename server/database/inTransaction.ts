import type { Database } from './handle'

/** Runs `work` in a transaction: if it throws, nothing is saved. */
export const inTransaction = <Result>(db: Database, work: (db: Database) => Promise<Result>) =>
  // Drizzle has a type of its own for transactions.
  db.transaction((transaction) => work(transaction as unknown as Database))
