/*
 * Lists the caller's companies and sends a verification code to a phone number.
 */
import { companiesOf } from '../../domain/companies'
import { outsideTransaction, query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { signedIn } from '../../calls/guards'
import { sendSmsCode } from '../../domain/mobileProof'

export const getList = query(signedIn, {}, ({ db, userId }) => companiesOf(db, userId))

/**
 * `sendSmsCode` receives `inDatabase` rather than an open transaction, and supplies the code for
 * the text.
 */
export const sendSmsForCreate = outsideTransaction(
  signedIn,
  { mobile: fields.mobile },
  ({ inDatabase, call }, { mobile }) =>
    sendSmsCode(inDatabase, call, mobile, (code) => `您的验证码是${code}，5分钟内有效。如非本人操作，请忽略。`),
)
