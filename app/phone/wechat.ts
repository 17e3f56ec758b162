import { deepLinkPath } from '@/rules/sharing'
import type { SharedPage } from '../shell/page'
import { callbackNeededBy, stack } from '../shell/stack'
import { storeInput } from '../shell/storedInput'
import { getValue, setValue } from '../utils/localstore'
import { request } from '../utils/request'
import { isPhoneApp, siteAddress } from './platform'

const storageKey = 'wechatLogin'

export interface WeChatLogin {
  code: string
  via: 'phone' | 'web' | 'inside'
}

/** Query of the sign-in page. */
interface SignInQuery {
  /** Address of the page to open after signing in. */
  goto?: string
  isNotForDemo?: string
  /** Key of the page `goto` if it was open before: its unsaved input is stored under this key. */
  gotoKey?: string
}

/**
 * Logins that WeChat hasn't confirmed yet, newest first. All tabs share them, because WeChat may return to another tab.
 */
const begunLogins = () => getValue<(SignInQuery & { state: string })[]>('', storageKey) ?? []

/**
 * Asks WeChat who the person is. In the phone app, returns the code with which the server can sign them in, or
 * "unfinished" if they cancel. In a browser, opens WeChat's own page, which leads back to the sign-in page with the
 * code, and returns "elsewhere". Returns undefined if WeChat isn't installed or configured.
 */
export async function authorizeWithWeChat(
  query: SignInQuery,
): Promise<WeChatLogin | 'elsewhere' | 'unfinished' | undefined> {
  if (isPhoneApp) {
    const { CapacitorWechat } = await import('@capgo/capacitor-wechat')
    if (!(await CapacitorWechat.isInstalled()).installed) return undefined
    return CapacitorWechat.auth({ scope: 'snsapi_userinfo' }).then(
      ({ code }) => ({ code, via: 'phone' as const }),
      () => 'unfinished',
    )
  }
  const { goto, isNotForDemo, gotoKey } = pageToReopen(query)
  // If the server refuses, its message leads to another browser or to the phone app, which opens links to the home page
  // only. The sign-in page's own address would lose the page that the person wants to open.
  if (goto) history.replaceState(history.state, '', deepLinkPath(goto))
  // WeChat accepts only letters and digits.
  const state = crypto.getRandomValues(new Uint32Array(4)).join('')
  const { obj: address } = await request('/center/login/getWebLogin', { state })
  if (!address) return undefined
  setValue('', storageKey, [{ state, goto, isNotForDemo, gotoKey }, ...begunLogins()].slice(0, 5))
  // Browsers may leave the app for another page without reporting that it is hidden.
  storeInput(stack)
  window.location.assign(address)
  return 'elsewhere'
}

/**
 * Names the page below the sign-in page, whose input is lost from memory while WeChat's page is open. A picker couldn't
 * return its choice afterwards: names the page that opened it.
 */
function pageToReopen(query: SignInQuery): SignInQuery {
  if (!query.goto || stack.at(-2)?.fullPath !== query.goto) return query
  const page = stack.filter((page) => !callbackNeededBy(page)).at(-2)!
  return { ...query, goto: page.fullPath, gotoKey: page.key }
}

/**
 * Returns the login that this browser has begun with `state`. Any other is refused: a forged link could otherwise sign
 * the person in as somebody else.
 */
export const findBegunLogin = (state: string | undefined) => begunLogins().find((begun) => begun.state === state)

/** Ids of WeChat mini programs by name, from a setting such as "crm=gh_12ab,vip=gh_34cd". */
const miniPrograms = new Map<string, string>(
  ((import.meta.env.VITE_MINI_PROGRAMS as string | undefined) ?? '')
    .split(',')
    .map((pair) => pair.trim().split('=') as [string, string]),
)

/**
 * Returns the WeChat plugin and the mini program's id. Returns undefined if WeChat isn't installed or the id isn't
 * configured.
 */
async function findMiniProgram(name: string) {
  const program = isPhoneApp && miniPrograms.get(name)
  if (!program) return undefined
  const { CapacitorWechat: weChat } = await import('@capgo/capacitor-wechat')
  return (await weChat.isInstalled()).installed ? { weChat, program } : undefined
}

const productOf = (route: string) => route.split('/')[1]!

export const hasMiniProgram = async (name: string) => !!(await findMiniProgram(name))

/**
 * Opens a page in a WeChat mini program, by default that of the route's product. Returns false if that isn't possible.
 */
export async function openInMiniProgram(route: string, miniProgram = productOf(route)) {
  const found = await findMiniProgram(miniProgram)
  found?.weChat.openMiniProgram({ username: found.program, path: route, type: 0 }).catch(() => undefined)
  return !!found
}

/**
 * Shares a page as a card of its product's mini program in WeChat, which opens `path`. Returns false if that isn't
 * possible.
 */
export async function shareMiniProgramCard({ title, route, picture }: SharedPage, path: string, link: string) {
  const found = await findMiniProgram(productOf(route))
  found?.weChat
    .share({
      type: 'miniprogram',
      scene: 0,
      title,
      imageUrl: siteAddress + (picture ?? `/lanhe/${route.split('/')[1]}_share.png`),
      miniProgramUsername: found.program,
      miniProgramPath: path,
      miniProgramType: 0,
      miniProgramWebPageUrl: link,
    })
    .catch(() => undefined)
  return !!found
}
