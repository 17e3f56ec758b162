import { isPhoneApp } from '../phone/platform'
import { back, homePath, open, relaunch, stack } from '../shell/stack'
import { forget, getValue, setValue } from './localstore'
import { HandledError, request } from './request'

export const getUserId = () => getValue<string>('ALL', 'userId') ?? ''

interface SignedIn {
  sessionId: string
  obj: { userId: string }
}

/**
 * Goes on as this person where they were or wanted to be. Somebody else starts at the home: the pages below
 * show what the one before was doing.
 */
export async function completeSignIn({ sessionId, obj: { userId } }: SignedIn, goto?: string) {
  const isSamePerson = getUserId() === userId
  if (!isSamePerson) forget()
  setValue('ALL', 'userId', userId)
  // Other windows hear of it. `userId` also changes when the device had only forgotten who is here.
  if (!isSamePerson) setValue('ALL', 'newcomer', userId)
  // Browsers keep it where no script can read it.
  if (isPhoneApp) setValue('', 'sessionId', sessionId)
  if (isSamePerson && goto && stack.at(-2)?.fullPath === goto) return back()
  await relaunch(homePath)
  if (goto) await open(goto)
}

let isStranger = false
let asking: Promise<void> | undefined

/**
 * Pages begin after it, or would take people for strangers in their own records: some browsers forget what a page has stored
 * after a week without a visit, but not the session. Fails without a line, and asks again the next time. Strangers
 * needn't wait: the server has marked their browser.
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
