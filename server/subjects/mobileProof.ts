import { and, desc, eq, isNotNull, lt, sql } from 'drizzle-orm'
import { createHash, randomInt } from 'node:crypto'
import type { Database } from '../database'
import { refuse } from '../calls/refusal'
import { smsCode } from '../tables/people'

const secondsBetweenCodes = 10
const codesADay = 10
const minutesToLive = 5
const triesForACode = 5

const hash = (mobile: string, code: string) => createHash('sha256').update(`${mobile} ${code}`).digest('hex')

/** Makes a code for this person and number. Limits hold for the number, whoever asks. */
export async function newCode(db: Database, userId: string, mobile: string) {
  // Two requests for one number at once would each find the limits untouched.
  await db.execute(sql`select pg_advisory_xact_lock(hashtext(${mobile}))`)
  const sent = await db
    .select({
      isRecent: sql<boolean>`${smsCode.sentAt} > localtimestamp - make_interval(secs => ${secondsBetweenCodes})`,
    })
    .from(smsCode)
    .where(and(eq(smsCode.mobile, mobile), sql`${smsCode.sentAt} > localtimestamp - interval '1 day'`))
    .orderBy(desc(smsCode.sentAt))
  if (sent[0]?.isRecent) refuse(`短信已发出，请${secondsBetweenCodes}秒后再试`)
  if (sent.length >= codesADay) refuse('这个号码今天收到的验证码太多了，请明天再试')
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  await db.insert(smsCode).values({ userId, mobile, codeHash: hash(mobile, code) })
  return code
}

/** Whether the code is one that this person was sent at this very number. Each call counts as a try. */
export async function tryCode(db: Database, userId: string, mobile: string, code: string) {
  // An earlier message may arrive after its successor: all codes that still live are good.
  const tried = await db
    .update(smsCode)
    .set({ tries: sql`${smsCode.tries} + 1` })
    .where(
      and(
        eq(smsCode.userId, userId),
        eq(smsCode.mobile, mobile),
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

export async function hasProven(db: Database, userId: string, mobile: string) {
  const [proof] = await db
    .select({ codeId: smsCode.codeId })
    .from(smsCode)
    .where(and(eq(smsCode.userId, userId), eq(smsCode.mobile, mobile), isNotNull(smsCode.provenAt)))
    .limit(1)
  return Boolean(proof)
}
