import { and, eq, inArray, or, sql } from 'drizzle-orm'
import { pinyin } from 'pinyin-pro'
import { thumbnailAddress } from '../../rules/files'
import type { Database } from '../database'
import { rowsOf } from '../database/rowsOf'
import { storeFile } from '../external/storage'
import type { WeChatPerson } from '../external/wechat'
import { isServerStaff } from '../calls/guards'
import { refuse } from '../calls/refusal'
import { isSamplePerson } from '../calls/samplePeople'
import { randomSecretId } from '../randomIds'
import { comment } from '../tables/comments'
import { formRecord } from '../tables/form'
import { account, accountLogin, session } from '../tables/people'
import { examScore } from '../tables/portal'
import { company, team, teamApply, teamMember } from '../tables/teams'

/** Upper-case initials by which people are sorted: "ZS" for "张三", "LB" for "李 Bob". Punctuation is skipped. */
export function initialsOf(name: string) {
  const letters = name.slice(0, 50).replace(/[^\p{L}\p{N}]+/gu, ' ')
  return pinyin(letters.trim(), {
    pattern: 'first',
    toneType: 'none',
    type: 'array',
    surname: 'head',
    nonZh: 'consecutive',
  })
    .map((part) => /\S/u.exec(part)?.[0] ?? '')
    .join('')
    .toUpperCase()
}

/**
 * Finds or creates the person's account. Either of WeChat's two ids finds it, so that phone and website share one
 * account.
 */
export async function findOrCreateByWeChat(db: Database, person: WeChatPerson, invitedBy?: string) {
  // Without this lock, signing in on two devices at the same moment could create two accounts.
  await db.execute(sql`select pg_advisory_xact_lock(hashtext(${person.unionId || person.openId}))`)
  const logins = [
    ...(person.unionId ? [{ provider: 'wechat-union', subject: person.unionId }] : []),
    { provider: 'wechat', subject: person.openId },
  ]
  const known = await db
    .select()
    .from(accountLogin)
    .where(
      and(
        inArray(
          accountLogin.provider,
          logins.map(({ provider }) => provider),
        ),
        inArray(
          accountLogin.subject,
          logins.map(({ subject }) => subject),
        ),
      ),
    )
    .orderBy(accountLogin.provider)
  const [knownId, secondId] = new Set(known.map(({ userId }) => userId))
  let userId = secondId ? await chooseAccount(db, knownId!, secondId) : knownId
  if (!userId) {
    if (!person.isNewcomerWelcome) refuse('登陆失败,请重新再试')
    const { userName, avatarUrl } = person
    const [created] = await db
      .insert(account)
      .values({ userName, yjm: initialsOf(userName), avatarUrl, smallAvatarUrl: avatarUrl, invitedBy })
      .returning({ userId: account.userId })
    userId = created!.userId
  }
  await db
    .insert(accountLogin)
    .values(logins.map((login) => ({ ...login, userId })))
    .onConflictDoNothing()
  return userId
}

/**
 * Returns which of a person's two accounts to open, and gives up the other if it is empty. WeChat's union id only shows
 * that both are theirs once the official account is bound to the open platform, which may happen late.
 */
async function chooseAccount(db: Database, ofOpenId: string, ofUnionId: string) {
  const [first, second] = [await contentOf(db, ofOpenId), await contentOf(db, ofUnionId)]
  const [chosen, other] = second > first ? [ofUnionId, ofOpenId] : [ofOpenId, ofUnionId]
  const isEmpty = Math.min(first, second) === content.none
  // The union id leads to the better account already, or neither is better.
  if (!isEmpty && first <= second) return chosen
  // An account that isn't empty keeps its own sign-in, but the union id must lead all devices to the better one.
  const moved = isEmpty ? undefined : eq(accountLogin.provider, 'wechat-union')
  await db
    .update(accountLogin)
    .set({ userId: chosen })
    .where(and(eq(accountLogin.userId, other), moved))
  // Apps have stored the id of the given-up account, and only replace it when the person signs in again.
  await db.delete(session).where(eq(session.userId, other))
  return chosen
}

/**
 * What an account contains; accounts with a higher number are preferred. Any visitor can open a sample person's account,
 * so it is neither preferred nor given up.
 */
const content = { samples: 0, none: 1, something: 2, team: 3 }

/** Columns with the owners of rows that people would miss if their account were given up, even if they are in no team. */
const owners = [
  ...[teamMember.userId, company.ownerId, formRecord.creatorUserId],
  ...[examScore.userId, account.invitedBy, comment.userId],
]

async function contentOf(db: Database, userId: string) {
  const isInTeam = sql`exists (select from ${teamMember} join ${team} using (team_id)
    where ${teamMember.userId} = ${userId} and ${teamMember.ifValue} = 'Y' and ${team.ifValue} = 'Y')`
  const isWaiting = sql`exists (select from ${teamApply}
    where ${teamApply.userId} = ${userId} and ${teamApply.status} = 'pending')`
  const ownsAnything = or(
    isWaiting,
    ...owners.map((owner) => sql`exists (select from ${owner.table} where ${owner} = ${userId})`),
  )
  const [found] = await rowsOf<{ content: number }>(
    db,
    sql`select case
      when ${isSamplePerson(sql`${userId}::bigint`)} then ${content.samples}::integer
      when ${isServerStaff(userId)} or ${isInTeam} then ${content.team}
      when ${ownsAnything} then ${content.something}
      else ${content.none} end as content`,
  )
  return found!.content
}

/** Folder for the avatars of people, which belong to no team. */
export const peopleFolder = '0'

/** Stores a JPEG picture of a person. Returns the columns of the account that name it. */
export async function storeAvatar(picture: Buffer) {
  const avatarUrl = await storeFile(peopleFolder, `${randomSecretId()}.jpg`, picture)
  return { avatarUrl, smallAvatarUrl: thumbnailAddress(avatarUrl) }
}
