import { eq } from 'drizzle-orm'
import { countMembers, dayKindNames, dayKinds } from '../../rules/attend'
import { recordsOn } from '../subjects/attend/attendance'
import { team } from '../tables/teams'
import type { ProductWork } from './types'

export default {
  async dailyReport(db, teamId, day) {
    const [found] = await db.select().from(team).where(eq(team.teamId, teamId))
    const records = (await recordsOn(db, found!, day)).map(({ slots }) => slots)
    const present = records.filter((slots) => slots.some(({ time }) => time)).length
    if (!present) return
    const counts = countMembers(records)
    const told = dayKindNames.flatMap((kind) => {
      const count = counts[dayKinds[kind].count]
      return count ? `${kind}${count}人` : []
    })
    return [`今日打卡${present}人`, ...told].join('，')
  },
} satisfies ProductWork
