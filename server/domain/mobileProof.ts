import { and, eq, isNotNull, isNull, lt, ne, sql, type SQL } from 'drizzle-orm'
import { createHash, randomInt } from 'node:crypto'
import type { Call } from '../calls/call'
import { Answer } from '../calls/endpoint'
import type { InDatabase } from '../calls/queues'
import { refuse } from '../calls/refusal'
import type { Database } from '../database'
import { sendTextMessage } from '../external/textMessages'
import { smsCode } from '../tables/people'

const secondsBetweenCodes = 10
/**
 * How many codes may be sent a day: to a phone number, for a user, and for an IP address. A whole company may share an
 * address and join on one day, so that codes entered correctly don't count there.
 */
const limits = [
  { by: 'mobile', max: 10, refusal: '这个号码今天收到的验证码太多了，请明天再试' },
  { by: 'userId', max: 20, refusal: '您今天获取的验证码太多了，请明天再试' },
  { by: 'address', max: 100, refusal: '您所在的网络今天获取的验证码太多了，请明天再试' },
] as const
const minutesToLive = 5
const triesForACode = 5

const hash = (mobile: string, code: string) => createHash('sha256').update(`${mobile} ${code}`).digest('hex')

/**
 * Sends a code to a phone number, by which the caller can prove that it is theirs. With a purpose, such as binding a team,
 * the code is valid for nothing else.
 */
export async function sendSmsCode(
  inDatabase: InDatabase,
  { userId, address, isLocal }: Call,
  mobile: string,
  textWith: (code: string) => string,
  purpose?: string,
) {
  const { codeId, code } = await inDatabase((db) => createSmsCode(db, { userId: userId!, address }, mobile, purpose))
  try {
    return new Answer(null, await sendTextMessage(mobile, textWith(code), isLocal))
  } catch (refusal) {
    await inDatabase((db) => db.update(smsCode).set({ codeHash: '' }).where(eq(smsCode.codeId, codeId)))
    throw refusal
  }
}

/**
 * Creates a code that counts for the limits at once: simultaneous requests could otherwise pass them while the gateway is
 * still working. `address` is the person's IP address.
 */
export async function createSmsCode(
  db: Database,
  { userId, address }: { userId: string; address: string },
  mobile: string,
  purpose = '',
) {
  // Without this lock, two simultaneous requests could both pass the limits.
  await db.execute(sql`select pg_advisory_xact_lock(hashtext('sms_code'))`)
  const asked = { userId, address, mobile }
  const askedFor = (by: keyof typeof asked, seconds: number, matches?: SQL) =>
    db.$count(
      smsCode,
      and(
        eq(smsCode[by], asked[by]),
        sql`${smsCode.sentAt} > localtimestamp - make_interval(secs => ${seconds})`,
        matches,
      ),
    )
  // Also counts codes that the gateway has refused: people who tap again and again would otherwise flood it.
  if (await askedFor('mobile', secondsBetweenCodes)) refuse(`请${secondsBetweenCodes}秒后再试`)
  const wasSent = ne(smsCode.codeHash, '')
  for (const { by, max, refusal } of limits) {
    const counts = by === 'address' ? and(wasSent, isNull(smsCode.provenAt)) : wasSent
    if ((await askedFor(by, 24 * 3600, counts)) >= max) refuse(refusal)
  }
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const [created] = await db
    .insert(smsCode)
    .values({ ...asked, purpose, codeHash: hash(mobile, code) })
    .returning({ codeId: smsCode.codeId })
  return { ...created!, code }
}

/**
 * Whether this person was sent this code at this number. Each call counts as a try: refuse a wrong code only after the
 * transaction has ended, or the count is undone.
 */
export async function tryCode(db: Database, userId: string, mobile: string, code: string, purpose = '') {
  // Text messages may arrive in another order, so every code that hasn't expired is valid.
  const tried = await db
    .update(smsCode)
    .set({ tries: sql`${smsCode.tries} + 1` })
    .where(
      and(
        eq(smsCode.userId, userId),
        eq(smsCode.mobile, mobile),
        eq(smsCode.purpose, purpose),
        lt(smsCode.tries, triesForACode),
        sql`${smsCode.sentAt} > localtimestamp - make_interval(mins => ${minutesToLive})`,
      ),
    )
    .returning()
  const right = tried.find(({ codeHash }) => codeHash === hash(mobile, code))
  if (!right) return false
  await db
    .update(smsCode)
    .set({ provenAt: sql`localtimestamp` })
    .where(eq(smsCode.codeId, right.codeId))
  return true
}

/** Records that a trusted service has confirmed this person's number. */
export const recordProof = (db: Database, userId: string, mobile: string) =>
  db.insert(smsCode).values({ userId, mobile, codeHash: '', provenAt: sql`localtimestamp` })

/** Whether this person has proved that this phone number is theirs. */
export async function hasVerifiedMobile(db: Database, userId: string, mobile: string) {
  const [proof] = await db
    .select({ codeId: smsCode.codeId })
    .from(smsCode)
    .where(
      and(eq(smsCode.userId, userId), eq(smsCode.mobile, mobile), eq(smsCode.purpose, ''), isNotNull(smsCode.provenAt)),
    )
    .limit(1)
  return Boolean(proof)
}
