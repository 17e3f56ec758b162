import { randomBytes } from 'node:crypto'
import type { Database } from './database'
import { serverSecret } from './tables/limits'

/** The secret that all servers on this database share. The first start creates it. */
export async function findOrCreateSecret(db: Database) {
  await db
    .insert(serverSecret)
    .values({ name: 'signatures', secret: randomBytes(32).toString('hex') })
    .onConflictDoNothing()
  const [found] = await db.select().from(serverSecret)
  return found!.secret
}

let current = ''
export const signingSecret = () => current
export const setSigningSecret = (secret: string) => void (current = secret)
