import dayjs from 'dayjs'
import { and, desc, eq, getTableColumns, inArray, lte, not, sql } from 'drizzle-orm'
import { noNoticesMessage } from '../../rules/notices'
import { runInQueue } from '../calls/queues'
import { refuse } from '../calls/refusal'
import { isSamplePerson } from '../calls/samplePeople'
import type { Database } from '../database'
import { afterCommit, inTransaction } from '../database/inTransaction'
import { logFailure } from '../log'
import { settings } from '../settings'
import { account, accountLogin } from '../tables/people'
import { unsentNotice } from '../tables/unsentNotices'
import { postSigned } from './signedPost'
import { mayStandIn, simulateSending } from './standIns'

export interface Notice {
  text: string
  /** Address of the app's page with the details. Its `teamId` tells whose notice it is; see `withdrawNotices`. */
  page: string
}

export const canNotify = () => !!settings.notices.address || mayStandIn()

/** Refuses to switch on or send notices if they would never go out. `field` is the form's field that asks for them. */
export function requireNotices(field?: string) {
  if (!canNotify()) refuse(noNoticesMessage, field)
}

/**
 * Notifies people once the transaction is saved. The notice is stored in the same transaction, so that it isn't lost if
 * the process ends or the gateway fails.
 */
export async function notify(db: Database, userIds: readonly string[], { text, page }: Notice) {
  if (!userIds.length || !canNotify()) return
  await db.insert(unsentNotice).values({ userIds: [...userIds], text, page })
  afterCommit(db, (pool) => {
    const delivery = deliverNotices(pool)
    // Nobody waits for the gateway. In a trial, the page /outside shows the notice as soon as the person has the reply.
    return settings.notices.address ? Promise.resolve() : delivery
  })
}

/** Takes a former member out of the recipients of the team's notices that are still waiting for the gateway. */
export const withdrawNotices = (db: Database, teamId: string, userId: string) =>
  db
    .update(unsentNotice)
    .set({ userIds: sql`${unsentNotice.userIds} - ${userId}::text` })
    .where(and(sql`${unsentNotice.userIds} ? ${userId}`, sql`${unsentNotice.page} ~ ${`[?&]teamId=${teamId}(&|$)`}`))

/** Requests to the gateway at the same time: it may keep each of them waiting for minutes. */
const mostAtOnce = 100
let underWay = 0

/**
 * Delivers all notices that are due, without waiting for the gateway's answer to one before sending the next. Several
 * servers can do this at the same moment: each notice is taken by one of them.
 */
export async function deliverNotices(db: Database): Promise<void> {
  if (underWay >= mostAtOnce) return
  underWay++
  const others: Promise<void>[] = []
  try {
    for (let notice; (notice = await runInQueue('notices', () => takeNotice(db)));) {
      others.push(deliverNotices(db))
      await deliver(db, notice)
    }
  } catch (error) {
    logFailure('unsent notices not read or not updated', error)
  }
  underWay--
  await Promise.all(others)
}

/** Less than the 5 minutes until the next try. */
const minutesToAnswer = 4

/**
 * Takes one of the notices that are due, the newest first: after an outage, new notices don't wait for all old ones. The
 * time of the next try is set at once, in case this process ends before the gateway has answered: when the notice is twice
 * as old, but in 5 minutes at the earliest and 30 at the latest.
 */
const takeNotice = (db: Database) =>
  inTransaction(db, async (open) => {
    const due = open
      .select({ noticeId: unsentNotice.noticeId })
      .from(unsentNotice)
      .where(lte(unsentNotice.nextTryAt, sql`now()`))
      .orderBy(desc(unsentNotice.nextTryAt))
      .limit(1)
      .for('update', { skipLocked: true })
    const age = sql`now() - ${unsentNotice.createdAt}`
    const [notice] = await open
      .update(unsentNotice)
      .set({ nextTryAt: sql`now() + greatest(interval '5 minutes', least(${age}, interval '30 minutes'))` })
      .where(eq(unsentNotice.noticeId, due))
      .returning({
        ...getTableColumns(unsentNotice),
        hoursLate: sql<number>`(extract(epoch from ${age}) / 3600)::float`,
      })
    return notice && { ...notice, people: await readPeople(open, notice.userIds) }
  })

/** Reads people's present addresses. */
const readPeople = (db: Database, userIds: string[]) =>
  db
    .select({
      userId: account.userId,
      userName: account.userName,
      mobile: account.mobile,
      weChatId: sql<string>`coalesce((select ${accountLogin.subject} from ${accountLogin}
        where ${eq(accountLogin.userId, account.userId)} order by ${accountLogin.provider} desc limit 1), '')`,
    })
    .from(account)
    .where(and(inArray(account.userId, userIds), hasOwnPhone()))

/**
 * On a public server, notices don't go to sample people: a visitor may have bound their own phone number to one, and
 * would get the notices of a real team.
 */
const hasOwnPhone = () => (settings.publicUrl ? not(isSamplePerson(account.userId)) : undefined)

type TakenNotice = NonNullable<Awaited<ReturnType<typeof takeNotice>>>

async function deliver(db: Database, notice: TakenNotice) {
  try {
    await send(notice)
  } catch (error) {
    if (notice.hoursLate < 24) return logFailure('notice not delivered yet', error)
    // The log only counts repeats of an error: given the error itself, it might not mention this.
    logFailure('notice given up', 'the gateway has not accepted it for a day')
  }
  await db.delete(unsentNotice).where(eq(unsentNotice.noticeId, notice.noticeId))
}

async function send({ noticeId, people, text, page, createdAt, hoursLate }: TakenNotice) {
  if (!people.length) return
  const datedText = hoursLate > 1 ? `${dayjs(createdAt).format('M月D日HH:mm')}：${text}` : text
  if (!settings.notices.address && mayStandIn()) {
    simulateSending('通知', people.map(({ userName }) => userName).join('、'), `${datedText}\n${page}`)
  } else {
    await postSigned(settings.notices, { id: noticeId, people, text: datedText, page }, minutesToAnswer * 60_000)
  }
}
