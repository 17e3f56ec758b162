import { openDatabase, type Database } from './database'
import { addDemoCompany } from './demo'
import { forgetOldForms } from './repeats'

/** All that lasts while the server runs. */
export interface ServerData {
  db: Database
  close(): Promise<void>
}

export async function openServerData(place?: Parameters<typeof openDatabase>[0]): Promise<ServerData> {
  const { db, close } = await openDatabase(place)
  await db.transaction((transaction) => addDemoCompany(transaction as unknown as Database))
  await forgetOldForms(db)
  return { db, close }
}
