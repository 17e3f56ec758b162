import type { Database } from './handle'

type Step = (db: Database) => Promise<unknown>
const stepsAfterCommit = new WeakMap<Database, Step>()

/**
 * Runs `step` once this transaction is saved. Each transaction has one step at most. If the process ends before, the step
 * is lost: it should only hasten what would happen anyway.
 */
export const afterCommit = (transaction: Database, step: Step) => stepsAfterCommit.set(transaction, step)

/**
 * Runs `work` in a transaction: if it throws, nothing is saved. After a deadlock or a unique violation, `work`
 * runs again, so it must do nothing outside the database that can't be repeated.
 */
export async function inTransaction<Result>(db: Database, work: (db: Database) => Promise<Result>) {
  let open: Database
  const result = await db.transaction((transaction) => {
    // Drizzle has a type of its own for transactions.
    open = transaction as unknown as Database
    return work(open)
  })
  await stepsAfterCommit.get(open!)?.(db)
  return result
}
