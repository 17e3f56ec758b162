/*
 * Reports how many checks a team made in a period, and how many of them have the result 'N'.
 */
import { and, eq } from 'drizzle-orm'
import { isBetween } from '../database/sqlText'
import { checkRecord } from '../tables/check'
import type { ProductWork } from './types'

export default {
  async dailyReport(db, { teamId }, entered) {
    const isNew = and(eq(checkRecord.teamId, teamId), isBetween(checkRecord.checkDate, entered))
    const made = await db.$count(checkRecord, isNew)
    // A period without checks gives a text, not undefined, so that it is reported too.
    if (!made) return '没有人巡检'
    const troubled = await db.$count(checkRecord, and(isNew, eq(checkRecord.checkResult, 'N')))
    return `巡检${made}次，${troubled ? `其中异常${troubled}次` : '全部正常'}`
  },
} satisfies ProductWork
