import { createDecipheriv } from 'node:crypto'
import { minuteLimiter } from '../calls/allowance'
import type { Call } from '../calls/call'
import { Refusal, refuse } from '../calls/refusal'
import { logFailure } from '../log'
import { settings } from '../settings'
import { maySignInAsSample, samplePersonOf } from './standIns'

/** A person as WeChat knows them. */
export interface WeChatPerson {
  openId: string
  /** The person's id in both the phone app and the website, where their `openId` differs; "" if WeChat sends none. */
  unionId: string
  userName: string
  avatarUrl: string
  /**
   * Whether a new account may be created. False if the phone has sent a token instead of a code: the token may have
   * been issued to another app.
   */
  isNewcomerWelcome: boolean
}

/**
 * Where people sign in: in the phone app, in a browser that shows a code for their phone to scan, or in WeChat's own
 * browser. WeChat issues an id and a secret for each.
 */
export const signInWays = ['phone', 'web', 'inside'] as const
type SignInWay = (typeof signInWays)[number]

interface WeChatProof {
  code: string
  via: SignInWay
  appOpenId: string
  unionid: string
  token: string
}

const api = 'https://api.weixin.qq.com'

export async function identifyByWeChat(proof: WeChatProof, { isLocal, address }: Call): Promise<WeChatPerson> {
  if (proof.code) {
    const sample = isLocal && maySignInAsSample() && samplePersonOf(proof.code)
    if (sample) return sample
    const { appId, secret } = settings.wechat[proof.via]
    if (!appId || !secret) refuse(missingSettingsMessage(proof.via))
    const query = { appid: appId, secret, code: proof.code, grant_type: 'authorization_code' }
    const given = await ask('oauth2/access_token', query, address)
    // WeChat opens some pages as a preview, and then returns an invented account.
    if (given.is_snapshotuser) refuse('请点“使用完整服务”，再登录')
    return describe(given.access_token!, given.openid!, true, address)
  }
  if (!proof.token || !proof.appOpenId) refuse('登陆失败,请重新再试')
  return describe(proof.token, proof.appOpenId, false, address)
}

/** A message that names the settings still missing for signing in with WeChat; "" if there are none. */
export function missingSettingsMessage(via: SignInWay) {
  const { appId, secret } = settings.wechat[via]
  const app = `WECHAT_${via.toUpperCase()}_APP`
  const needed = { PUBLIC_URL: settings.publicUrl, [`${app}_ID`]: appId, [`${app}_SECRET`]: secret }
  const missing = Object.keys(needed).filter((name) => !needed[name as keyof typeof needed])
  return missing.length ? `这台服务器还不能用微信登录：请管理员在 settings.local.env 中填写 ${missing.join('、')}` : ''
}

const isReady = (via: SignInWay) => !missingSettingsMessage(via)

/** The company version of WeChat (wxwork) also names MicroMessenger, but can't use its sign-in page. */
const isInsideWeChat = (browser: string) => browser.includes('MicroMessenger') && !browser.includes('wxwork')

/** False for tablets: people can scan the code on a tablet with their phone. */
const isOnPhone = (browser: string) => browser.includes('Mobile') && !browser.includes('iPad')

/**
 * The page on which a browser signs in, or "" if this server can't offer it. The page comes back to `returnTo` with
 * `code` and `state`, and with `via` in WeChat's own browser. Refuses other browsers on phones: a phone can't scan the
 * code on its own screen.
 */
export function webLoginAddress(returnTo: string, state: string, { isLocal, userAgent = '' }: Call) {
  if (isLocal && maySignInAsSample()) return `/outside/wechat?${new URLSearchParams({ returnTo, state })}`
  if (isInsideWeChat(userAgent) && isReady('inside')) {
    return authorizePage('oauth2/authorize', 'inside', 'snsapi_userinfo', `${returnTo}?via=inside`, state)
  }
  if (isOnPhone(userAgent) && signInWays.some(isReady)) refuse(wayOutOfPhoneBrowser(userAgent))
  return isReady('web') ? authorizePage('qrconnect', 'web', 'snsapi_login', returnTo, state) : ''
}

/** Tells people where else they can open a page if their phone's browser can't sign in. */
function wayOutOfPhoneBrowser(browser: string) {
  if (isReady('inside')) return '请在微信中打开'
  if (!isReady('phone')) return '请在电脑上打开'
  // Links never lead from WeChat's browser to the phone app. From WeChat's menu, the phone opens them in the app.
  const app = isInsideWeChat(browser) ? '点右上角“…”，选择“在浏览器打开”，再用手机App登录' : '用手机App打开'
  return `请${app}${isReady('web') ? '，或在电脑上打开' : ''}`
}

function authorizePage(page: string, via: SignInWay, scope: string, returnTo: string, state: string) {
  const query = new URLSearchParams({
    appid: settings.wechat[via].appId,
    redirect_uri: settings.publicUrl + returnTo,
    response_type: 'code',
    scope,
    state,
  })
  return `https://open.weixin.qq.com/connect/${page}?${query}#wechat_redirect`
}

async function describe(token: string, openId: string, isNewcomerWelcome: boolean, address: string) {
  const person = await ask('userinfo', { access_token: token, openid: openId, lang: 'zh_CN' }, address)
  return {
    openId: person.openid!,
    unionId: person.unionid ?? '',
    userName: person.nickname || '微信用户',
    // WeChat sends addresses with http, which the phone app can't show.
    avatarUrl: person.headimgurl?.replace(/^http:/, 'https:') ?? '',
    isNewcomerWelcome,
  }
}

/**
 * Limits the invented codes and tokens that this server passes on for one IP address: after thousands, WeChat might
 * refuse the operator's app. 200 colleagues can still sign in at the same moment.
 */
const countFailure = minuteLimiter(200, '微信验证失败的次数太多，请一分钟后再试')

/** Asks WeChat about a code or token from this IP address. Refuses the API call if WeChat doesn't confirm it. */
async function ask(path: string, query: Record<string, string>, address: string): Promise<WeChatReply> {
  // Every question counts as a failure until WeChat has replied. Otherwise, thousands could be asked at the same moment.
  const forgetFailure = countFailure(address)
  const response = await reach(`${api}/sns/${path}?${new URLSearchParams(query)}`)
  const reply = await readReply(response)
  if (reply.errcode || !reply.openid) {
    logRefusal([path, query.appid].filter(Boolean).join(' '), reply)
    throw new Refusal('error', '登陆失败,请重新再试')
  }
  forgetFailure()
  return reply
}

type WeChatReply = Record<string, string | undefined>

const readReply = (response: Response) => response.json().catch(() => ({})) as Promise<WeChatReply>

/** Logs why WeChat has refused a call, for example for a wrong secret. */
function logRefusal(call: string, { errcode, errmsg = 'no reason given' }: WeChatReply) {
  const reason = errmsg
    // Removes the request id, which differs each time: the log only counts equal messages as repeats.
    .replace(/,? *(rid|hints?):.*/s, '')
    // Hides secrets, tokens and codes: WeChat may quote them in its message, and they must not reach the log.
    .replace(/[\w-]{16,}/g, '…')
  logFailure('WeChat refused', { message: `${call}: ${reason}`, code: errcode })
}

/** Gets a picture of the code that people scan with WeChat to open this team's member shop. */
export async function shopCodePicture(teamId: string) {
  const { appId, secret } = settings.wechat.shop
  if (!appId || !secret) refuse('会员店铺是一个微信小程序，这里还没有接入，无法生成店铺二维码')
  // The simpler cgi-bin/token would invalidate the token that the shop's own server uses.
  const credentials = { grant_type: 'client_credential', appid: appId, secret }
  const given = await readReply(await post('cgi-bin/stable_token', credentials))
  if (!given.access_token) {
    logRefusal(`stable_token ${appId}`, given)
    refuse('微信没有接受会员店铺的设置，请联系管理服务器的人')
  }
  const pass = new URLSearchParams({ access_token: given.access_token })
  const picture = await post(`wxa/getwxacodeunlimit?${pass}`, {
    scene: `teamId=${teamId}`,
    page: 'vipbuyer/home/main',
  })
  const type = picture.headers.get('content-type') ?? ''
  if (!type.startsWith('image/')) {
    logRefusal('getwxacodeunlimit', await readReply(picture))
    refuse('微信没有生成店铺二维码，请稍后再试')
  }
  return { type, bytes: await picture.arrayBuffer() }
}

/** Data that a mini program gets when a person lets it read their phone number. */
interface AllowedMobile {
  /** From `wx.login` in the same mini program. With it, WeChat returns the key for `encryptedData`. */
  code: string
  encryptedData: string
  iv: string
}

/** Returns the phone number that a person has shared with the company's own mini program. */
export async function readMobile({ code, encryptedData, iv }: AllowedMobile, address: string) {
  const { appId, secret } = settings.wechat.office
  if (!appId || !secret) refuse('服务器尚未接入微信小程序，请用短信验证手机号')
  const query = { appid: appId, secret, js_code: code, grant_type: 'authorization_code' }
  const { session_key = '' } = await ask('jscode2session', query, address)
  try {
    const key = createDecipheriv('aes-128-cbc', Buffer.from(session_key, 'base64'), Buffer.from(iv, 'base64'))
    const told = JSON.parse(key.update(encryptedData, 'base64', 'utf8') + key.final('utf8'))
    if (told.watermark.appid === appId) return String(told.purePhoneNumber)
  } catch {
    // Decrypting fails if the data belongs to another sign-in or isn't from WeChat.
  }
  refuse('没有读到手机号，请重新再试')
}

const post = (path: string, body: object) =>
  reach(`${api}/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  })

const reach = (address: string, options: RequestInit = {}) =>
  fetch(address, { ...options, signal: AbortSignal.timeout(15_000) })
    // The address holds the secret, and must not reach the log with the error.
    .catch(() => refuse('暂时无法连接微信，请稍后再试'))
