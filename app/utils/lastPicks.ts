import { getStoredValue, setStoredValue } from './localstore'

/** What the person last picked in this team, such as a category, by field name. New records start with these values. */
export const lastPicks = (teamId: string) => getStoredValue<Record<string, string>>(teamId, 'lastPickData') ?? {}

export const rememberPicks = (teamId: string, picks: Record<string, string>) =>
  setStoredValue(teamId, 'lastPickData', { ...lastPicks(teamId), ...picks })

export const forgetPicks = (teamId: string) => setStoredValue(teamId, 'lastPickData', {})
