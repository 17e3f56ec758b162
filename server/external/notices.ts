import { and, eq, inArray, not, sql } from 'drizzle-orm'
import { noNoticesMessage } from '../../rules/notices'
import { isSamplePerson } from '../calls/samplePeople'
import { refuse } from '../calls/refusal'
import type { Database } from '../database'
import { settings } from '../settings'
import { account, accountLogin } from '../tables/people'
import { postSigned } from './signedPost'
import { mayStandIn, simulateSending } from './standIns'

export interface Notice {
  text: string
  /** Address of the app's page with the details. */
  page: string
}

export const canNotify = () => !!settings.notices.address || mayStandIn()

/** Refuses to switch on or send notices if they would never go out. `field` is the form's field that asks for them. */
export function requireNotices(field?: string) {
  if (!canNotify()) refuse(noNoticesMessage, field)
}

/**
 * On a public server, notices don't go to sample people: a visitor may have bound their own phone number to one, and
 * would get the notices of a real team.
 */
const hasOwnPhone = () => (settings.publicUrl ? not(isSamplePerson(account.userId)) : undefined)

/**
 * Prepares a notice and returns a function that sends it. Call that once everything is saved: `afterwards(await
 * noticeTo(db, userIds, { text, page }))`.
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
    else if (mayStandIn())
      simulateSending('通知', people.map(({ userName }) => userName).join('、'), `${text}\n${page}`)
  }
}
