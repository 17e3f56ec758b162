import { isPhoneApp } from '../phone/platform'
import { homePath, open, relaunch } from '../shell/stack'
import { forget, getValue, setValue } from './localstore'

export const getUserId = () => getValue<string>('ALL', 'userId') ?? ''

interface SignedIn {
  sessionId: string
  obj: { userId: string }
}

/** Starts at the home as this person, and goes on to where they wanted to be before signing in. */
export async function enterAs({ sessionId, obj: { userId } }: SignedIn, goto?: string) {
  if (getUserId() !== userId) forget()
  setValue('ALL', 'userId', userId)
  // Browsers keep it where no script can read it.
  if (isPhoneApp) setValue('', 'sessionId', sessionId)
  await relaunch(homePath)
  if (goto) await open(goto)
}
