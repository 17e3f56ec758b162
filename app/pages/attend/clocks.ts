import type { ObjOf } from '@/app/utils/request'
import type { useTeam } from '@/app/utils/useTeam'
import type { WorkingHours } from '@/rules/attend'

export type Team = ReturnType<typeof useTeam>

/** The team's settings for clocking; empty until the team is loaded. */
export const clockingSettings = ({ team }: Team) =>
  team as Partial<WorkingHours & { pointType: string; wifiSSID: string }>
export const clocksFourTimes = (team: Team) => !!clockingSettings(team).inTime2

/** A member's clock times of one day. */
export type DayRecord = ObjOf<'/attend/rec/getMyList'>[number]

/**
 * Times of a day at which members clock in or out. Teams that clock only twice a day use the first two.
 *
 * `way` and `pair` are parts of field names, such as `inStatus2`. `code` is the value for this time in `startAmPm` and
 * `endAmPm`, the fields for the beginning and end of an application, such as for leave.
 */
export const clockSlots = [
  { way: 'in', pair: '', code: 'am' },
  { way: 'out', pair: '', code: 'pm' },
  { way: 'in', pair: '2', code: 'am2' },
  { way: 'out', pair: '2', code: 'pm2' },
] as const
export type ClockSlot = (typeof clockSlots)[number]

export const inOutLabels = { in: '上班', out: '下班' } as const
export const capitalizedInOut = { in: 'In', out: 'Out' } as const

/** A team's slots for clocking in, or for clocking out: one, or two if members clock four times a day. */
export const clockSlotsFor = (inOrOut: ClockSlot['way'], isFourTimes: boolean) =>
  clockSlots.filter((slot) => slot.way === inOrOut && (isFourTimes || !slot.pair))

export const clockOf = (day: DayRecord, { way, pair }: ClockSlot) => ({
  way,
  status: day[`${way}Status${pair}` as const],
  time: day[`temp${capitalizedInOut[way]}Time${pair}` as const],
  diff: day[`${way}Diff${pair}` as const],
})

/** Id of the application, such as for leave, that covers this clock time; "" if there is none. */
export const applicationIdOf = (day: DayRecord, { way, pair }: ClockSlot) => day[`${way}BukaId${pair}` as const]

const withoutMinutes = { in: ['加班', '休假上班'], out: ['加班', '休假下班'] }

/** "迟到12分钟" */
export const resultText = (inOrOut: ClockSlot['way'], status: string, minutes: number | string) =>
  status + (Number(minutes) && !withoutMinutes[inOrOut].includes(status) ? `${minutes}分钟` : '')
