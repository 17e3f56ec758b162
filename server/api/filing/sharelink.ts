/*
 * Makes a share link to a file for somebody who may read it, and logs the sharing. The table gets
 * the password's hash, the caller the password as typed.
 */
import { command, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { randomSecretId } from '../../randomIds'
import { addToLog, fileReader } from '../../domain/filing/folders'
import { hashPassword } from '../../domain/filing/links'
import { cabinetLink } from '../../tables/filing'

export const create = command(
  fileReader,
  { password: fields.text('密码', 50) },
  async ({ db, item, member }, { teamId, fileId, password }) => {
    const linkId = randomSecretId()
    // Without a password there is nothing to hash, and the empty value is stored.
    const passwordHash = password && (await hashPassword(password))
    await db.insert(cabinetLink).values({ linkId, teamId, fileId, userId: member.userId, passwordHash })
    await addToLog(db, item, member.userId, '分享')
    return saved({ linkId, password, shareUserName: member.userName })
  },
)
