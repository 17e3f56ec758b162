import { isPhoneApp } from '../phone/platform'
import { back, homePath, open, relaunch, stack } from '../shell/stack'
import { forget, getValue, setValue } from './localstore'

export const getUserId = () => getValue<string>('ALL', 'userId') ?? ''

interface SignedIn {
  sessionId: string
  obj: { userId: string }
}

/**
 * Goes on as this person where they were or wanted to be. Somebody else starts at the home: the pages below
 * show what the one before was doing.
 */
export async function enterAs({ sessionId, obj: { userId } }: SignedIn, goto?: string) {
  const isSamePerson = getUserId() === userId
  if (!isSamePerson) forget()
  setValue('ALL', 'userId', userId)
  // Browsers keep it where no script can read it.
  if (isPhoneApp) setValue('', 'sessionId', sessionId)
  if (isSamePerson && goto && stack.at(-2)?.fullPath === goto) return back()
  await relaunch(homePath)
  if (goto) await open(goto)
}
