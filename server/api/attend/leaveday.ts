import { and, eq, gt } from 'drizzle-orm'
import * as v from 'valibot'
import { isDate, today } from '../../../rules/dates'
import { overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator, anyMember } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { daysOffOf, officialDaysOff } from '../../domain/attend/daysOff'
import { attendLeaveDay } from '../../tables/attend'

const year = fields.wholeNumber('年份', 2000, 2099)
const target = [attendLeaveDay.teamId, attendLeaveDay.year]

export const getInfo = query(anyMember, { year }, async ({ db }, { teamId, year }) => {
  const day = (await daysOffOf(db, teamId))(year)
  return { year, day, hasOwnDays: isOwn(year, day.split(',')) }
})

/** Whether these days off, as "MM-DD", differ from the usual ones of the year. */
const isOwn = (year: number, days: readonly string[]) => days.toSorted().join() !== officialDaysOff(year)

/**
 * Restores the usual days off for one year or, without `year`, for this one and later ones. Stores null instead of deleting
 * the row: otherwise the year would keep the weekdays of an earlier one, and a page loaded before could restore the old
 * days unnoticed.
 */
export const setDefault = overwrite(administrator, { year: v.optional(year) }, async ({ db }, { teamId, year }) => {
  const first = year ?? Number(today().slice(0, 4))
  const day = null
  await db.insert(attendLeaveDay).values({ teamId, year: first, day }).onConflictDoUpdate({ target, set: { day } })
  const isLater = and(eq(attendLeaveDay.teamId, teamId), gt(attendLeaveDay.year, first))
  if (!year) await db.update(attendLeaveDay).set({ day }).where(isLater)
  return saved()
})

export const update = overwrite(
  administrator,
  { year, day: v.pipe(v.string('节假日不正确'), v.maxLength(3000, '节假日不正确')) },
  async ({ db }, { teamId, year, day: sent }) => {
    const days = [...new Set(sent.split(',').filter(Boolean))]
    if (!days.every((day) => isDate(`${year}-${day}`))) refuse('节假日不正确')
    const day = days.join()
    await db.insert(attendLeaveDay).values({ teamId, year, day }).onConflictDoUpdate({ target, set: { day } })
    return saved({ hasOwnDays: isOwn(year, days) }, '修改成功')
  },
)
