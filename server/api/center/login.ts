import * as v from 'valibot'
import { timingSafeEqual } from 'node:crypto'
import type { Database } from '../../database'
import type { Call } from '../../calls/call'
import { Answer, outsideTransaction } from '../../calls/endpoint'
import { minuteLimiter } from '../../calls/allowance'
import * as fields from '../../calls/fields'
import { signingIn } from '../../calls/guards'
import { identifyByWeChat, missingSettingsMessage, signInWays, webLoginAddress } from '../../external/wechat'
import { findOrCreateByWeChat } from '../../domain/people'
import { refuse } from '../../calls/refusal'
import { rememberOwner, type InDatabase } from '../../calls/queues'
import { openSession } from '../../calls/sessions'
import { settings } from '../../settings'
import { countPasswordTry, forgetPasswordTries } from '../../calls/passwordTries'

const via = v.optional(v.picklist(signInWays), 'phone')

// `getWays` and `getWebLogin` don't use the database. As `query`, they would still wait in a queue.

/** Whether the demo is open, and why WeChat sign-in isn't available ("" if it is). */
export const getWays = outsideTransaction(signingIn, { via }, async (_, { via }) => ({
  ifDemo: settings.demo.isOpen ? ('Y' as const) : ('N' as const),
  missing: missingSettingsMessage(via),
}))

const useDemoAllowance = minuteLimiter(60, '现在登录演示帐号的人太多了，请一分钟后再试')

/** Signs in to the demo account without a password, if this server offers the demo. */
export const loginByDemo = outsideTransaction(signingIn, {}, async ({ inDatabase, call }) => {
  if (!settings.demo.isOpen) refuse('这台服务器没有开放演示帐号')
  return signInToDemo(inDatabase, call)
})

async function signInToDemo(inDatabase: InDatabase, call: Call) {
  if (settings.publicUrl) useDemoAllowance(call.address)
  return inDatabase((db) => signIn(db, call, settings.demo.userId))
}

/** Signs in to the demo account with its password. No other account has one. */
export const loginByUserIdAndPwd = outsideTransaction(
  signingIn,
  { userId: fields.text('帐号'), pwd: fields.text('密码') },
  async ({ inDatabase, call }, { userId, pwd }) => {
    const target = `password ${call.address}`
    await inDatabase((db) => countPasswordTry(db, target))
    const { demo } = settings
    const isDemo = demo.isOpen && userId === demo.userId && isSame(pwd, demo.password)
    if (!isDemo) refuse('帐号或密码不正确')
    await inDatabase((db) => forgetPasswordTries(db, target))
    return signInToDemo(inDatabase, call)
  },
)

/**
 * Signs in with the `code` that the phone or browser got from WeChat. If a client sends an open id, union id and token
 * instead, WeChat must confirm them.
 */
export const tryLoginByAppUserInfo = outsideTransaction(
  signingIn,
  {
    code: fields.text('登录凭证', 500),
    via,
    appOpenId: fields.text('登录凭证', 200),
    unionid: fields.text('登录凭证', 200),
    token: fields.text('登录凭证', 500),
    shareUserId: fields.optionalId,
  },
  async ({ inDatabase, call }, { shareUserId, ...proof }) => {
    const person = await identifyByWeChat(proof, call)
    // Strangers behind the same address may have filled its queue.
    const queue = `WeChat ${person.openId} at ${call.address}`
    const answer = await inDatabase(async (db) => {
      const userId = await findOrCreateByWeChat(db, person, shareUserId)
      return signIn(db, call, userId, person.openId)
    }, queue)
    rememberOwner(answer.beside.sessionId, { userId: answer.obj.userId, address: call.address })
    return answer
  },
)

/** Address of WeChat's sign-in page; "" if this server can't offer it. */
export const getWebLogin = outsideTransaction(
  signingIn,
  { state: fields.requiredText('登录标记') },
  async ({ call }, { state }) => webLoginAddress('/office/login/login', state, call),
)

async function signIn(db: Database, { sessionToken }: Call, userId: string, wxappOpenId = '') {
  const sessionId = await openSession(db, userId, sessionToken)
  if (!sessionId) refuse('帐号不存在')
  return new Answer({ userId, userKey: userId, wxappOpenId }, '', { sessionId })
}

function isSame(typed: string, right: string) {
  const [a, b] = [Buffer.from(typed), Buffer.from(right)]
  return a.length === b.length && timingSafeEqual(a, b)
}
