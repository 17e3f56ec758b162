import { and, inArray } from 'drizzle-orm'
import { pinyin } from 'pinyin-pro'
import { thumbnailAddress } from '../../rules/files'
import type { Database } from '../database'
import { storeFile } from '../external/storage'
import type { WeChatPerson } from '../external/wechat'
import { refuse } from '../calls/refusal'
import { randomSecretId } from '../randomIds'
import { account, accountLogin } from '../tables/people'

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
  let userId = known.at(-1)?.userId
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

/** Folder for the avatars of people, which belong to no team. */
export const peopleFolder = '0'

/** Stores a JPEG picture of a person. Returns the columns of the account that name it. */
export async function storeAvatar(picture: Buffer) {
  const avatarUrl = await storeFile(peopleFolder, `${randomSecretId()}.jpg`, picture)
  return { avatarUrl, smallAvatarUrl: thumbnailAddress(avatarUrl) }
}
