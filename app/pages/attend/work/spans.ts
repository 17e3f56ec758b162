import type { ApplicationSpan, SlotCode } from '@/rules/attend'
import { clocksFourTimes, type Team } from '../clocks'

/** Codes of the clock times at which an application can begin or end, with their names as keys. */
export const slotCodesByName = (team: Team): Readonly<Record<string, SlotCode>> =>
  clocksFourTimes(team)
    ? { 上午上班: 'am', 上午下班: 'pm', 下午上班: 'am2', 下午下班: 'pm2' }
    : { 上午: 'am', 下午: 'pm' }

type SpanInWords = Pick<ApplicationSpan, 'startDate' | 'endDate'> & { startAmPm: SlotCode; endAmPm: SlotCode }

/** "2024-03-01 上午~2024-03-02 下午" */
export function spanText({ startDate, startAmPm, endDate, endAmPm }: SpanInWords, team: Team) {
  const wordFor = (code: SlotCode) => Object.entries(slotCodesByName(team)).find((slot) => slot[1] === code)?.[0] ?? ''
  return `${startDate} ${wordFor(startAmPm)}~${endDate} ${wordFor(endAmPm)}`
}
