import { openDatabase, type Database } from './database'
import { sendDailyReports } from './subjects/dailyReports'
import { sendReminders } from './subjects/reminders'
import { addDemoCompany } from './demo'
import { forgetOldForms } from './calls/repeats'
import { forgetOldSessions } from './calls/sessions'
import { tidyFiles } from './subjects/unusedFiles'

/** All that lasts while the server runs. */
export interface ServerData {
  db: Database
  close(): Promise<void>
}

export async function openServerData(place?: Parameters<typeof openDatabase>[0]): Promise<ServerData> {
  const { db, close } = await openDatabase(place)
  await db.transaction((transaction) => addDemoCompany(transaction as unknown as Database))
  const regularly = (work: (db: Database) => Promise<unknown>, minutes: number) =>
    setInterval(() => work(db).catch((error) => console.error('regular work failed:', error)), minutes * 60_000)
  const timers = [regularly(work, 10), regularly(sendReminders, 1)]
  return {
    db,
    close() {
      timers.forEach(clearInterval)
      return close()
    },
  }
}

/** What is due from time to time. */
async function work(db: Database) {
  await sendDailyReports(db)
  await forgetOldForms(db)
  await forgetOldSessions(db)
  await tidyFiles(db)
}
