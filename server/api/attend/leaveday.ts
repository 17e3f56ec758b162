import { and, eq, gte } from 'drizzle-orm'
import * as v from 'valibot'
import { isDate, today } from '../../../rules/dates'
import { overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator, anyMember } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { officialDaysOff } from '../../domain/attend/daysOff'
import { attendLeaveDay } from '../../tables/attend'

const year = fields.wholeNumber('年份', 2000, 2099)
const rowOf = (teamId: string, year: number) => and(eq(attendLeaveDay.teamId, teamId), eq(attendLeaveDay.year, year))

export const getInfo = query(anyMember, { year }, async ({ db }, { teamId, year }) => {
  const [changed] = await db.select({ day: attendLeaveDay.day }).from(attendLeaveDay).where(rowOf(teamId, year))
  const day = changed?.day ?? officialDaysOff(year)
  return { year, day, hasOwnDays: isOwn(year, day.split(',')) }
})

/** Whether these days off, as "MM-DD", differ from the usual ones of the year. */
const isOwn = (year: number, days: readonly string[]) => days.toSorted().join() !== officialDaysOff(year)

/**
 * Restores the usual days off for one year or, without `year`, for this one and later ones. Rows are emptied instead of
 * deleted: otherwise a page loaded earlier could restore the old days unnoticed.
 */
export const setDefault = overwrite(administrator, { year: v.optional(year) }, async ({ db }, { teamId, year }) => {
  const fromNow = and(eq(attendLeaveDay.teamId, teamId), gte(attendLeaveDay.year, Number(today().slice(0, 4))))
  await db
    .update(attendLeaveDay)
    .set({ day: null })
    .where(year ? rowOf(teamId, year) : fromNow)
  return saved()
})

export const update = overwrite(
  administrator,
  { year, day: v.pipe(v.string('节假日不正确'), v.maxLength(3000, '节假日不正确')) },
  async ({ db }, { teamId, year, day: sent }) => {
    const days = [...new Set(sent.split(',').filter(Boolean))]
    if (!days.every((day) => isDate(`${year}-${day}`))) refuse('节假日不正确')
    const day = days.join()
    await db
      .insert(attendLeaveDay)
      .values({ teamId, year, day })
      .onConflictDoUpdate({ target: [attendLeaveDay.teamId, attendLeaveDay.year], set: { day } })
    return saved({ hasOwnDays: isOwn(year, days) }, '修改成功')
  },
)
