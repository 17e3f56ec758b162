import { homePath, relaunch } from '../shell/stack'
import { forget, getValue, setValue } from './localstore'

export const getUserId = () => getValue<string>('ALL', 'userId') ?? ''

/** Starts at the home as this person, and goes on to where they wanted to be before signing in. */
export function enterAs(userId: string, goto?: string) {
  if (getUserId() !== userId) forget()
  setValue('ALL', 'userId', userId)
  return relaunch(homePath, { goto })
}
