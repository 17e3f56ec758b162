/*
 * Lets administrators set a team's working hours, places to clock and report template, and gives
 * members the day's counts. The setters check their input and then pass through `change`, which
 * merges the new values into the team's stored settings. A setter therefore has to name each
 * setting that it wants to replace or empty, as the others stay.
 */
import { eq, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { countMembersByEvent, noFixedTime, isInOrder } from '../../../rules/attend'
import { overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator, anyMember } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { attendanceOn, scheduleOf } from '../../domain/attend/attendance'
import { team as teams, type GpsPoint } from '../../tables/teams'

/**
 * `||` merges in the database: `{ pointType: 'none' }` replaces that key and keeps the working
 * hours. Since nothing is read first, two people who save different settings at once don't undo
 * each other's change. Without `gpsList`, Drizzle leaves that column out of the update, so the
 * stored places remain.
 */
const change = (db: Database, teamId: string, settings: Record<string, string>, gpsList?: GpsPoint[]) =>
  db
    .update(teams)
    .set({ settings: sql`${teams.settings} || ${JSON.stringify(settings)}::jsonb`, gpsList })
    .where(eq(teams.teamId, teamId))

/**
 * Takes two-digit hours from "00:00" to "23:59", or the value for no fixed time. "9:00" and
 * "24:00" are refused.
 */
const time = (label: string) =>
  v.pipe(
    v.string(`请选择${label}`),
    v.check((time) => time === noFixedTime || /^([01]\d|2[0-3]):[0-5]\d$/.test(time), `请选择${label}`),
  )

async function setTimes(db: Database, teamId: string, times: Parameters<typeof isInOrder>[0]) {
  // `refuse` has to throw here, as nothing else keeps the times from being saved.
  if (!isInOrder(times)) refuse('上下班时间的先后顺序不正确')
  await change(db, teamId, { ...times })
  return saved()
}

export const updateInOutTime = overwrite(
  administrator,
  { inTime: time('上班时间'), outTime: time('下班时间') },
  ({ db }, { teamId, inTime, outTime }) => setTimes(db, teamId, { inTime, outTime, inTime2: '', outTime2: '' }),
)

export const updateInOutTime2 = overwrite(
  administrator,
  {
    inTime: time('上午上班时间'),
    outTime: time('上午下班时间'),
    inTime2: time('下午上班时间'),
    outTime2: time('下午下班时间'),
  },
  ({ db }, { teamId, inTime, outTime, inTime2, outTime2 }) =>
    setTimes(db, teamId, { inTime, outTime, inTime2, outTime2 }),
)

/** Saves the WIFI networks at which members clock in and out. From then on, the team uses WIFI instead of positions. */
export const updateWifi = overwrite(
  administrator,
  { wifiSSID: fields.requiredText('WIFI名称', 2000) },
  async ({ db }, { teamId, wifiSSID }) => {
    // "A,,B,A" becomes "A,B". Input of nothing but commas isn't empty as text, yet yields no
    // names, hence the next check.
    const names = [...new Set(wifiSSID.split(',').filter(Boolean))]
    if (!names.length) refuse('请添加WIFI打卡点')
    await change(db, teamId, { pointType: 'WIFI', wifiSSID: names.join() })
    return saved()
  },
)

const clockPlace = v.object(
  {
    location: fields.requiredText('打卡点名称'),
    jd: v.pipe(fields.degrees('打卡点经度', 180), v.transform(String)),
    wd: v.pipe(fields.degrees('打卡点纬度', 90), v.transform(String)),
  },
  '打卡点不正确',
)

export const updateMultiGPS = overwrite(
  administrator,
  {
    gpsList: v.pipe(
      v.array(clockPlace, '请设置GPS打卡点'),
      v.minLength(1, '请设置GPS打卡点'),
      v.maxLength(100, '最多100个打卡点'),
    ),
  },
  async ({ db }, { teamId, gpsList }) => {
    // Replaces the whole list of places instead of adding to it.
    await change(db, teamId, { pointType: 'GPS' }, gpsList)
    return saved()
  },
)

export const updatePointTypeToNone = overwrite(administrator, {}, async ({ db }, { teamId }) => {
  // Networks and places stay stored.
  await change(db, teamId, { pointType: 'none' })
  return saved()
})

export const updateReportTemplate = overwrite(
  administrator,
  // Keeps the template exactly as typed: `fields.text` would remove blank lines at both ends.
  { reportTemplate: v.pipe(v.string('报告模板不正确'), v.maxLength(100_000, '报告模板太长')) },
  async ({ db }, { teamId, reportTemplate }) => {
    await change(db, teamId, { reportTemplate })
    return saved()
  },
)

/** Numbers of members who were late, on leave and so on. Without `date`, those of the current working day. */
export const getStatByToday = query(
  anyMember,
  { date: fields.optionalDate('日期') },
  async ({ db, team }, { date }) => {
    // Pages get the current working day even when they ask for another date.
    const currentDay = scheduleOf(team).now.day
    const records = await attendanceOn(db, team, date || currentDay)
    return { currentDay, ...countMembersByEvent(records.map(({ slots }) => slots)) }
  },
)
