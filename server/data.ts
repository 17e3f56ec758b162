import { lt, sql } from 'drizzle-orm'
import { openDatabase, type Database } from './database'
import { sendDailyReports } from './domain/dailyReports'
import { sendReminders } from './domain/crm/reminders'
import { calculateWaitingRecords } from './domain/form/addedFormulas'
import { addDemoCompanies } from './demo'
import { forgetOldAllowances } from './calls/allowance'
import { forgetOldPasswordTries } from './calls/passwordTries'
import { forgetOldReplies } from './calls/repeats'
import { forgetOldSessions } from './calls/sessions'
import { prepareFolders } from './dataFolder'
import { findOrCreateSecret } from './secret'
import { deliverNotices } from './external/notices'
import { removeIncompleteUploads } from './external/diskStorage'
import { deleteUnusedFiles } from './domain/files'
import { inTransaction } from './database/inTransaction'
import { logFailure } from './log'
import { accessLog } from './tables/traces'

/** The open database, and the secret key with which the server signs links and permissions to upload. */
export interface ServerData {
  db: Database
  secret: string
  close(): Promise<void>
}

export async function openServerData(location?: Parameters<typeof openDatabase>[0]): Promise<ServerData> {
  const { db, close } = await openDatabase(location)
  prepareFolders()
  const secret = await inTransaction(db, async (open) => {
    // If several servers start together, only one writes the first records.
    await open.execute(sql`select pg_advisory_xact_lock(hashtext('first start'))`)
    await addDemoCompanies(open)
    return findOrCreateSecret(open)
  })
  return { db, secret, close }
}

/** Starts the work that is repeated every few minutes: reminders, daily reports, cleaning up, unfinished work. */
export function startScheduledJobs({ db }: ServerData) {
  const run = (work: (db: Database) => Promise<unknown>) =>
    work(db).catch((error) => logFailure('reminders or cleanup failed', error))
  const regularly = (work: (db: Database) => Promise<unknown>, minutes: number) =>
    setInterval(() => run(work), minutes * 60_000)
  // Also runs at the start: some servers restart every day.
  void run(tidyDaily)
  regularly(tidyDaily, 24 * 60)
  regularly(tidy, 10)
  regularly(sendReminders, 1)
  regularly(deliverNotices, 1)
  regularly(calculateWaitingRecords, 1)
}

async function tidyDaily(db: Database) {
  await removeIncompleteUploads()
  await db.delete(accessLog).where(lt(accessLog.at, sql`localtimestamp - interval '1 year'`))
}

async function tidy(db: Database) {
  await sendDailyReports(db)
  await forgetOldReplies(db)
  await forgetOldSessions(db)
  await forgetOldAllowances(db)
  await forgetOldPasswordTries(db)
  await deleteUnusedFiles(db)
}
