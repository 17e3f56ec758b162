import { drizzle } from 'drizzle-orm/node-postgres'
import pg from 'pg'
import { casing, randomPageCost, type Database, type OpenDatabase } from './handle'
import { settings } from '../settings'
import { logFailure } from '../log'

const deadlock = '40P01'
const uniqueViolation = '23505'

/**
 * PostgreSQL's estimate of what it costs to start parallel workers. With the default, 1000, totals of 100,000 cash records
 * would use them and slow down other requests; with 5000, the sales report of a month would take twice as long.
 */
const parallelSetupCost = 2500

export async function openPostgres(url: string): Promise<OpenDatabase> {
  const costs = `-c random_page_cost=${randomPageCost} -c parallel_setup_cost=${parallelSetupCost}`
  const options = `-c TimeZone=${settings.timeZone} ${costs}`
  const pool = new pg.Pool({ connectionString: url, max: 20, options })
  // A lost connection should only fail the call that was using it; the pool then opens another one. Without these two
  // error listeners, it would end the process.
  pool.on('connect', (client) => client.on('error', ({ message }) => logFailure('database connection lost', message)))
  pool.on('error', () => {})

  const db = drizzle(pool, { casing })
  // Drizzle's own `transaction` never returns a connection to the pool if it was lost before the transaction began.
  const attempt: typeof db.transaction = async (work, config) => {
    const client = await pool.connect()
    try {
      return await drizzle(client, { casing }).transaction(work, config)
    } finally {
      client.release()
    }
  }
  // On a deadlock, PostgreSQL aborts one of the two transactions. That one starts again, up to three times. So does a
  // transaction whose new number somebody else was just saving: now it finds that record, and can refuse the number.
  db.transaction = async (work, config) => {
    for (let left = 3; ; left--) {
      try {
        return await attempt(work, config)
      } catch (error) {
        const { code } = ((error as Error).cause ?? error) as { code?: string }
        if ((code !== deadlock && code !== uniqueViolation) || !left) throw error
      }
    }
  }
  return { db: db as unknown as Database, close: () => pool.end() }
}
