import { getValue, setValue } from './localstore'

/** Values that the person last picked in this team, such as a category, by field name. New records start with them. */
export const lastPicks = (teamId: string) => getValue<Record<string, string>>(teamId, 'lastPickData') ?? {}

export const rememberPicks = (teamId: string, picks: Record<string, string>) =>
  setValue(teamId, 'lastPickData', { ...lastPicks(teamId), ...picks })

export const forgetPicks = (teamId: string) => setValue(teamId, 'lastPickData', {})
