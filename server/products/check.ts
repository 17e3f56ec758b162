import { and, eq, sql } from 'drizzle-orm'
import { checkRecord } from '../tables/check'
import type { ProductWork } from './types'

export default {
  async dailyReport(db, teamId, day) {
    const ofDay = and(eq(checkRecord.teamId, teamId), sql`${checkRecord.checkDate}::date = ${day}`)
    const made = await db.$count(checkRecord, ofDay)
    if (!made) return
    const troubled = await db.$count(checkRecord, and(ofDay, eq(checkRecord.checkResult, 'N')))
    return `今日巡检${made}次，${troubled ? `其中异常${troubled}次` : '全部正常'}`
  },
} satisfies ProductWork
