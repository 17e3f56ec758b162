import { and, eq, inArray, not, sql } from 'drizzle-orm'
import { isSamplePerson } from '../calls/samplePeople'
import type { Database } from '../database'
import { settings } from '../settings'
import { account, accountLogin } from '../tables/people'
import { postSigned } from './signedPost'
import { mayStandIn, standInFor } from './standIns'

export interface Notice {
  text: string
  /** The page of the app that tells more. */
  page: string
}

export const canNotify = () => !!settings.notices.address || mayStandIn()

/** Visitors can bind their own number to the demo account, and would be sent what a real team tells its members. */
const hasOwnPhone = () => (settings.publicUrl ? not(isSamplePerson(account.userId)) : undefined)

/**
 * Prepares a notice to these people; calling what it gives sends it, which must wait until the call is saved:
 * `afterwards(await noticeTo(db, userIds, { text, page }))`. Without a gateway nobody is sent anything.
 */
export async function noticeTo(db: Database, userIds: readonly string[], { text, page }: Notice) {
  const people = userIds.length
    ? await db
        .select({
          userId: account.userId,
          userName: account.userName,
          mobile: account.mobile,
          weChatId: sql<string>`coalesce((select ${accountLogin.subject} from ${accountLogin}
            where ${eq(accountLogin.userId, account.userId)} order by ${accountLogin.provider} desc limit 1), '')`,
        })
        .from(account)
        .where(and(inArray(account.userId, [...userIds]), hasOwnPhone()))
    : []
  return async () => {
    if (!people.length) return
    const gateway = settings.notices
    if (gateway.address) await postSigned(gateway, { people, text, page })
    else if (mayStandIn()) standInFor('通知', people.map(({ userName }) => userName).join('、'), `${text}\n${page}`)
  }
}
