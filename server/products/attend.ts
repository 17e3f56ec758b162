import { countMembersByEvent, attendanceEventNames, attendanceEvents, timeOf } from '../../rules/attend'
import { addDays, previousDay } from '../../rules/dates'
import { attendanceByMember } from '../domain/attend/attendance'
import { localTimeOf } from '../domain/teamRecord'
import type { ProductWork } from './types'

const momentOf = (day: string, minute: number) => `${addDays(day, Math.floor(minute / 1440))} ${timeOf(minute)}`

export default {
  /** Covers the time since the last report: if somebody clocks out after a report was sent, the next one counts it. */
  async dailyReport(db, team, entered) {
    const since = localTimeOf(team, entered.since)
    const until = localTimeOf(team, entered.until)
    // Starts a day earlier: a night shift counts for the day on which it began.
    const members = await attendanceByMember(db, team, { startDate: previousDay(since), endDate: until.slice(0, 10) })
    const records = members.map(({ days }) =>
      days.flatMap(({ recDate, slots }) =>
        slots.filter(({ settledAt }) => {
          const moment = momentOf(recDate, settledAt)
          return since.slice(0, 16) <= moment && moment < until.slice(0, 16)
        }),
      ),
    )
    const present = records.filter((slots) => slots.some(({ time }) => time)).length
    if (!present) return
    const counts = countMembersByEvent(records)
    const told = attendanceEventNames.flatMap((kind) => {
      const count = counts[attendanceEvents[kind].count]
      return count ? `${kind}${count}人` : []
    })
    return [`打卡${present}人`, ...told].join('，')
  },
} satisfies ProductWork
