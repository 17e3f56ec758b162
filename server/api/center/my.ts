/*
 * Reads and changes the caller's own account: name, picture and phone number. Each handler takes
 * the user's id from the sign-in, never from the request, so nobody can name another account. A
 * phone number is bound through `setMobile` only, after either a right code or an earlier
 * verification. Changing the picture mixes database and disk work, so it runs outside a
 * transaction and opens short ones where needed.
 */
import { eq } from 'drizzle-orm'
import * as v from 'valibot'
import type { Database } from '../../database'
import { outsideTransaction, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { isServerStaff, signedIn } from '../../calls/guards'
import { useUploadAllowance } from '../../domain/files'
import { hasVerifiedMobile, tryCode } from '../../domain/mobileProof'
import { removeFileFromDisk } from '../../external/diskStorage'
import { canSendTextMessages } from '../../external/textMessages'
import { initialsOf, peopleFolder, storeAvatar } from '../../domain/people'
import { processPicture } from '../../pictures/redraw'
import { refuse } from '../../calls/refusal'
import { account } from '../../tables/people'

/** The caller's account, which all their teams share. */
export const getInfo = query(signedIn, {}, async ({ db, userId, call }) => {
  const { userName, avatarUrl, smallAvatarUrl, mobile, ifSubscribeWxmp } = account
  const [person] = await db
    .select({ userId: account.userId, userName, avatarUrl, smallAvatarUrl, mobile, ifSubscribeWxmp })
    .from(account)
    .where(eq(account.userId, userId))
  return {
    ...person!,
    ifStaff: isServerStaff(userId) ? ('Y' as const) : ('N' as const),
    /** "N" if this server can't send codes, so that pages mustn't ask for a phone number. */
    ifSendSms: canSendTextMessages(call.isLocal) ? ('Y' as const) : ('N' as const),
  }
})

export const updateUserName = overwrite(
  signedIn,
  { userName: fields.requiredText('姓名', 20) },
  async ({ db, userId }, { userName }) => {
    // The initials are derived from the name and must be written with it, or they would still
    // belong to the former name.
    await db
      .update(account)
      .set({ userName, yjm: initialsOf(userName) })
      .where(eq(account.userId, userId))
    return saved()
  },
)

export const updateAvatar = outsideTransaction(
  signedIn,
  { file: v.instance(File, '请选择图片') },
  async ({ inDatabase, userId, call }, { file }) => {
    // Counted before the picture is decoded, so a file that turns out to be unusable uses up
    // allowance too.
    await inDatabase((db) => useUploadAllowance(db, call, file.size))
    // `cover` fills the square and cuts off what juts out: 900 × 700 becomes 600 × 600. JPEG has
    // no transparency, so transparent areas are laid on white first.
    const picture = await processPicture(Buffer.from(await file.arrayBuffer()), (picture) =>
      picture
        .resize(600, 600, { fit: 'cover', withoutEnlargement: true })
        .flatten({ background: '#fff' })
        .jpeg()
        .toBuffer(),
    ).catch(() => refuse('这张图片无法使用，请换一张'))
    const stored = await storeAvatar(picture)
    // The new picture is stored before the account points to it, and the former file goes last. A
    // failure in between can leave a superfluous file, but not an account whose picture has just
    // been deleted.
    const formerUrl = await inDatabase(async (db) => {
      const isOwn = eq(account.userId, userId)
      // The lock makes simultaneous uploads take turns, so each one reads the address that its
      // predecessor wrote and removes that file.
      const [former] = await db.select({ avatarUrl: account.avatarUrl }).from(account).where(isOwn).for('update')
      await db.update(account).set(stored).where(isOwn)
      return former!.avatarUrl
    })
    // Pictures from WeChat have other addresses.
    const [formerId] = /(?<=\/0\/)[0-9a-f]{32}\.jpg$/.exec(formerUrl) ?? []
    if (formerId) await removeFileFromDisk(peopleFolder, formerId)
    return { avatarUrl: stored.avatarUrl }
  },
)

/**
 * Drizzle runs this update only when it is awaited, so callers must await the result.
 */
const setMobile = (db: Database, userId: string, mobile: string) =>
  db.update(account).set({ mobile }).where(eq(account.userId, userId))

/**
 * Binds the phone number if the code is right. Works outside a transaction: otherwise a refusal would undo the counting
 * of wrong codes.
 */
export const checkCode = outsideTransaction(
  signedIn,
  { mobile: fields.mobile, code: fields.requiredText('验证码', 10) },
  async ({ inDatabase, userId }, { mobile, code }) => {
    const isRight = await inDatabase(async (db) => {
      const isRight = await tryCode(db, userId, mobile, code)
      if (isRight) await setMobile(db, userId, mobile)
      return isRight
    })
    if (!isRight) refuse('验证码不正确或已过期')
    return saved(null, '验证成功')
  },
)

/** Binds a phone number that the person has already verified. */
export const updateMobile = overwrite(signedIn, { mobile: fields.mobile }, async ({ db, userId }, { mobile }) => {
  if (!(await hasVerifiedMobile(db, userId, mobile))) refuse('请先验证手机号')
  await setMobile(db, userId, mobile)
})
