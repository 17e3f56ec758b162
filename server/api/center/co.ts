import { companiesOf } from '../../domain/companies'
import { Answer, outsideTransaction, query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { signedIn } from '../../calls/guards'
import { createSmsCode } from '../../domain/mobileProof'
import { sendTextMessage } from '../../external/textMessages'

export const getList = query(signedIn, {}, ({ db, userId }) => companiesOf(db, userId))

export const sendSmsForCreate = outsideTransaction(
  signedIn,
  { mobile: fields.mobile },
  async ({ inDatabase, userId, call }, { mobile }) => {
    const code = await inDatabase((db) => createSmsCode(db, { userId, address: call.address }, mobile))
    const text = `您的验证码是${code}，5分钟内有效。如非本人操作，请忽略。`
    return new Answer(null, await sendTextMessage(mobile, text, call.isLocal))
  },
)
