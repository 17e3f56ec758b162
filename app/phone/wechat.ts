import { request } from '../utils/request'

const memory = 'wechatLogin'

export interface WeChatLogin {
  code: string
  via: 'phone' | 'web'
  /** Where the person wanted to go before signing in. */
  goto?: string
}

/**
 * Asks WeChat who the person is. A browser leaves for WeChat's own page ("elsewhere") and comes back to the
 * sign-in page; where WeChat can't be asked there is no login.
 */
export async function logInWithWeChat(goto?: string): Promise<WeChatLogin | 'elsewhere' | undefined> {
  const state = crypto.getRandomValues(new Uint32Array(4)).join('-')
  const { obj: address } = await request('/center/login/getWebLogin', { state })
  if (!address) return undefined
  sessionStorage.setItem(memory, JSON.stringify({ state, goto }))
  window.location.assign(address)
  return 'elsewhere'
}

/** Only a login that began in this browser is finished here, or a link could sign a person in as somebody else. */
export function finishWebLogin(code: string, state?: string): WeChatLogin | undefined {
  const begun = JSON.parse(sessionStorage.getItem(memory) ?? '{}') as { state?: string; goto?: string }
  sessionStorage.removeItem(memory)
  return state && begun.state === state ? { code, via: 'web', goto: begun.goto } : undefined
}
