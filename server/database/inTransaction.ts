import type { Database } from './handle'

/** All that `work` writes is kept or, when it fails, nothing. It is given the database as everything else knows it. */
export const inTransaction = <Result>(db: Database, work: (db: Database) => Promise<Result>) =>
  // The library has a type of its own for what can also be rolled back.
  db.transaction((transaction) => work(transaction as unknown as Database))
