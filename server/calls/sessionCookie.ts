import type { Context } from 'hono'
import { deleteCookie, getCookie, setCookie } from 'hono/cookie'
import { settings } from '../settings'
import { sessionDays } from './sessions'

export const sessionCookie = 'ASP.NET_SessionId'

/** Scripts can't read the session's cookie. By this one they know a browser that has none, and needn't ask who is there. */
const strangerCookie = 'stranger'

const common = () => ({ sameSite: 'Lax', secure: settings.publicUrl.startsWith('https:'), path: '/' }) as const

export function keepSession(context: Context, token: string) {
  setCookie(context, sessionCookie, token, { ...common(), httpOnly: true, maxAge: sessionDays * 24 * 3600 })
  if (getCookie(context, strangerCookie)) deleteCookie(context, strangerCookie, common())
}

/** Of a browser that opens the app. */
export function noteStranger(context: Context) {
  if (!getCookie(context, sessionCookie)) setCookie(context, strangerCookie, 'Y', common())
}
