import { getValue, setValue } from '../utils/localstore'
import { request } from '../utils/request'
import { isPhoneApp, siteAddress } from './platform'
import type { Card } from './share'

const memory = 'wechatLogin'

export interface WeChatLogin {
  code: string
  via: 'phone' | 'web'
}

/** Query of the sign-in page. */
interface Opened {
  /** Where the person wanted to go before signing in. */
  goto?: string
  isNotForDemo?: string
}

/** The newest first. All tabs know them, because WeChat's page may have been opened in another one. */
const begunLogins = () => getValue<(Opened & { state: string })[]>('', memory) ?? []

/**
 * Asks WeChat who the person is. The phone's WeChat answers at once, with "unfinished" if the person has cancelled; a
 * browser leaves for WeChat's own page ("elsewhere") and comes back to the sign-in page. Returns undefined if WeChat
 * can't be asked.
 */
export async function logInWithWeChat({
  goto,
  isNotForDemo,
}: Opened): Promise<WeChatLogin | 'elsewhere' | 'unfinished' | undefined> {
  if (isPhoneApp) {
    const { CapacitorWechat } = await import('@capgo/capacitor-wechat')
    if (!(await CapacitorWechat.isInstalled()).installed) return undefined
    return CapacitorWechat.auth({ scope: 'snsapi_userinfo' }).then(
      ({ code }) => ({ code, via: 'phone' as const }),
      () => 'unfinished',
    )
  }
  const state = crypto.getRandomValues(new Uint32Array(4)).join('-')
  const { obj: address } = await request('/center/login/getWebLogin', { state })
  if (!address) return undefined
  setValue('', memory, [{ state, goto, isNotForDemo }, ...begunLogins()].slice(0, 5))
  window.location.assign(address)
  return 'elsewhere'
}

/** Only a login that began in this browser is finished here, or a link could sign a person in as somebody else. */
export const findBegunLogin = (state: string | undefined) => begunLogins().find((begun) => begun.state === state)

/** The mini programs that the server's settings name: name=original id, joined by commas. */
const miniPrograms = new Map<string, string>(
  ((import.meta.env.VITE_MINI_PROGRAMS as string | undefined) ?? '')
    .split(',')
    .map((pair) => pair.trim().split('=') as [string, string]),
)

/** WeChat and the product's mini program, where this phone has the one and the product the other. */
async function findMiniProgram(name: string) {
  const program = isPhoneApp && miniPrograms.get(name)
  if (!program) return undefined
  const { CapacitorWechat: weChat } = await import('@capgo/capacitor-wechat')
  return (await weChat.isInstalled()).installed ? { weChat, program } : undefined
}

const productOf = (route: string) => route.split('/')[1]!

/** Opens a page of a mini program, the product's when none is named; false where there is none. */
export async function openMiniProgram(route: string, name = productOf(route)) {
  const found = await findMiniProgram(name)
  found?.weChat.openMiniProgram({ username: found.program, path: route, type: 0 }).catch(() => undefined)
  return !!found
}

/** Hands a page to a chat as a card of the product's mini program; false where there is none. */
export async function sendCard({ title, route, picture }: Card, link: string) {
  const found = await findMiniProgram(productOf(route))
  found?.weChat
    .share({
      type: 'miniprogram',
      scene: 0,
      title,
      imageUrl: siteAddress + (picture ?? `/lanhe/${route.split('/')[1]}_share.png`),
      miniProgramUsername: found.program,
      miniProgramPath: route,
      miniProgramType: 0,
      miniProgramWebPageUrl: link,
    })
    .catch(() => undefined)
  return !!found
}
