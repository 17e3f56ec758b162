import { isPhoneApp } from '../phone/platform'
import { HandledError } from '../shell/handledError'
import { back, homePath, open, relaunch, stack } from '../shell/stack'
import { forgetEarlierInput } from '../shell/storedInput'
import { deleteStoredValues, getValue, setValue } from './localstore'
import { request } from './request'

export const getUserId = () => getValue<string>('ALL', 'userId') ?? ''

/** Throws if somebody else has signed in: what this person has begun would then be saved in the other's name. */
export function requireSamePerson(userId: string) {
  if (getUserId() !== userId) throw new Error('somebody else has signed in')
}

interface SignedIn {
  sessionId: string
  obj: { userId: string }
}

/**
 * Stores who has signed in, and opens the page `goto`. If the same person signs in again, that page still has what was
 * typed. `gotoKey` is the page's key from before a browser opened WeChat's page.
 */
export async function completeSignIn({ sessionId, obj: { userId } }: SignedIn, goto?: string, gotoKey?: string) {
  const isSamePerson = getUserId() === userId
  if (!isSamePerson) {
    deleteStoredValues()
    forgetEarlierInput()
  }
  setValue('ALL', 'userId', userId)
  // Tells other windows that somebody else has signed in; see main.ts. They don't watch `userId`, because
  // `identifyUser` may store it again for the same person.
  if (!isSamePerson) setValue('ALL', 'newcomer', userId)
  // Only the phone app stores the session id: browsers have it in a cookie that scripts can't read.
  if (isPhoneApp) setValue('', 'sessionId', sessionId)
  if (isSamePerson && goto && stack.at(-2)?.fullPath === goto) return back()
  await relaunch(homePath)
  if (goto) await open(goto, {}, '', gotoKey)
}

let isStranger = false
let asking: Promise<void> | undefined

/**
 * Asks the server who is signed in if localStorage has lost the user's id: some browsers clear it after a week. Pages
 * wait for this, or they would take people's own records for somebody else's. Throws without a connection.
 */
export async function identifyUser() {
  if (getUserId() || isStranger || document.cookie.includes('stranger=')) return
  await (asking ??= askWhoIsHere().finally(() => (asking = undefined)))
}

async function askWhoIsHere() {
  try {
    const { obj } = await request('/center/my/getInfo', {}, { silent: true })
    // Somebody may have signed in meanwhile.
    if (!getUserId()) setValue('ALL', 'userId', obj.userId)
  } catch (error) {
    if (error instanceof HandledError && error.reason === 'network') throw error
    isStranger = true
  }
}
