import { and, eq, isNotNull, lt, sql } from 'drizzle-orm'
import { createHash, randomInt } from 'node:crypto'
import type { Database } from '../database'
import { refuse } from '../calls/refusal'
import { smsCode } from '../tables/people'

const secondsBetweenCodes = 10
/** How many codes a day; an address may be shared by a whole office. */
const limits = [
  { same: 'mobile', most: 10, refusal: '这个号码今天收到的验证码太多了，请明天再试' },
  { same: 'userId', most: 20, refusal: '您今天获取的验证码太多了，请明天再试' },
  { same: 'address', most: 100, refusal: '您所在的网络今天获取的验证码太多了，请明天再试' },
] as const
const minutesToLive = 5
const triesForACode = 5

const hash = (mobile: string, code: string) => createHash('sha256').update(`${mobile} ${code}`).digest('hex')

/** Makes a code for this person and number. One with a purpose, such as to bind a team, is good for nothing else. */
export async function newCode(
  db: Database,
  { userId, address }: { userId: string; address: string },
  mobile: string,
  purpose = '',
) {
  // Two requests at once would each find the limits untouched.
  await db.execute(sql`select pg_advisory_xact_lock(hashtext('sms_code'))`)
  const asked = { userId, address, mobile }
  const sentFor = (same: keyof typeof asked, seconds: number) =>
    db.$count(
      smsCode,
      and(eq(smsCode[same], asked[same]), sql`${smsCode.sentAt} > localtimestamp - make_interval(secs => ${seconds})`),
    )
  // Claims no message: the gateway may have failed to send the last code.
  if (await sentFor('mobile', secondsBetweenCodes)) refuse(`请${secondsBetweenCodes}秒后再试`)
  for (const { same, most, refusal } of limits) if ((await sentFor(same, 24 * 3600)) >= most) refuse(refusal)
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  await db.insert(smsCode).values({ ...asked, purpose, codeHash: hash(mobile, code) })
  return code
}

/** Whether the code is one that this person was sent at this very number. Each call counts as a try. */
export async function tryCode(db: Database, userId: string, mobile: string, code: string, purpose = '') {
  // An earlier message may arrive after its successor: all codes that still live are good.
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

/** Somebody whom we believe has told that the number is this person's. */
export const noteProof = (db: Database, userId: string, mobile: string) =>
  db.insert(smsCode).values({ userId, mobile, codeHash: '', provenAt: sql`localtimestamp` })

export async function hasProven(db: Database, userId: string, mobile: string) {
  const [proof] = await db
    .select({ codeId: smsCode.codeId })
    .from(smsCode)
    .where(
      and(eq(smsCode.userId, userId), eq(smsCode.mobile, mobile), eq(smsCode.purpose, ''), isNotNull(smsCode.provenAt)),
    )
    .limit(1)
  return Boolean(proof)
}
