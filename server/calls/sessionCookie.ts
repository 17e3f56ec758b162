import type { Context } from 'hono'
import { deleteCookie, getCookie, setCookie } from 'hono/cookie'
import { settings } from '../settings'
import { sessionDays } from './sessions'

export const sessionCookieName = 'ASP.NET_SessionId'

/** Name of the cookie that tells the app's scripts that nobody is signed in: they can't read the session cookie. */
const strangerCookie = 'stranger'

const common = () => ({ sameSite: 'Lax', secure: settings.publicUrl.startsWith('https:'), path: '/' }) as const

export function setSessionCookie(context: Context, token: string) {
  setCookie(context, sessionCookieName, token, { ...common(), httpOnly: true, maxAge: sessionDays * 24 * 3600 })
  if (getCookie(context, strangerCookie)) deleteCookie(context, strangerCookie, common())
}

/** Marks a browser that opens the app without a session, so that the app needn't ask the server who is signed in. */
export function markBrowserWithoutSession(context: Context) {
  if (!getCookie(context, sessionCookieName)) setCookie(context, strangerCookie, 'Y', common())
}
