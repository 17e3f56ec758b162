import { eq } from 'drizzle-orm'
import { minuteOfDay, timeOf, type AttendanceApplicationType } from '../../rules/attend'
import { addDays, datesBetween, today } from '../../rules/dates'
import { findTeamAndMember, type Membership } from '../calls/guards'
import type { Database } from '../database'
import { scheduleOf } from '../domain/attend/attendance'
import { daysOffInYears } from '../domain/attend/daysOff'
import { decide, saveOrSubmitFlow } from '../domain/flow/steps'
import { changeSettings } from '../domain/teamRecord'
import { attendBuka, attendClock } from '../tables/attend'
import { teamMember } from '../tables/teams'
import { backdateApproval } from './shared/dates'
import type { SampleUserIds, SamplePersonKey } from './shared/people'
import { addSampleVisits } from './shared/signIns'

const times = { inTime: '09:00', outTime: '18:00', inTime2: '', outTime2: '' }
const staff: readonly SamplePersonKey[] = ['lin', 'zhao', 'sun', 'zhou', 'wu', 'ayi']

interface SampleApplication {
  who: SamplePersonKey
  bukaType: AttendanceApplicationType
  /** Day of the leave, overtime or the like, as a number of working days ago: -1 is the next working day. */
  workdaysAgo: number
  /** Half of that day; the whole day if left out. */
  half?: 'morning' | 'afternoon'
  /** Time of clocking out on that day; left out if the person didn't. */
  left?: string
  remark: string
  approver: SamplePersonKey
}

/** Leave, overtime and the like. Applications for future days are still undecided. */
const applications: readonly SampleApplication[] = [
  { who: 'wu', bukaType: '年假', workdaysAgo: 12, remark: '回老家', approver: 'lin' },
  { who: 'sun', bukaType: '补卡', workdaysAgo: 9, half: 'afternoon', remark: '送货后直接回家', approver: 'zhao' },
  {
    who: 'sun',
    bukaType: '事假',
    workdaysAgo: 6,
    half: 'afternoon',
    left: '12:05',
    remark: '家长会',
    approver: 'zhao',
  },
  { who: 'lin', bukaType: '外出', workdaysAgo: 4, remark: '看新店的铺面', approver: 'zhao' },
  { who: 'zhou', bukaType: '外出', workdaysAgo: 3, remark: '参加烘焙展', approver: 'zhao' },
  { who: 'zhao', bukaType: '加班', workdaysAgo: 2, half: 'afternoon', left: '21:10', remark: '盘点', approver: 'lin' },
  { who: 'zhao', bukaType: '调休', workdaysAgo: -1, half: 'morning', remark: '盘点后补休', approver: 'lin' },
  { who: 'sun', bukaType: '病假', workdaysAgo: -2, remark: '复查牙齿', approver: 'lin' },
]

/**
 * Adds the times at which people clocked in and out in the last seven weeks. The demo account hasn't clocked in today,
 * so that visitors can try it.
 */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  const membershipOf = async (who: SamplePersonKey) => (await findTeamAndMember(db, teamId, people[who])) as Membership
  const first = addDays(today(), -50)
  await changeSettings(db, { teamId }, times)
  const joinedAt = `${addDays(first, -1)} 09:00:00`
  await db.update(teamMember).set({ joinedAt }).where(eq(teamMember.teamId, teamId))

  const { now } = scheduleOf((await membershipOf('lin')).team)
  const dates = datesBetween(first, addDays(now.day, 20))
  const daysOff = await daysOffInYears(db, teamId, [...new Set(dates.map((date) => Number(date.slice(0, 4))))])
  const workdays = dates.filter((date) => !daysOff.has(date))
  const current = workdays.findIndex((date) => date >= now.day)

  const clocks = workdays.slice(0, current + 1).flatMap((recDate, index) =>
    staff.flatMap((who) => {
      const clocked = clocksOf(who, index, current - index).filter(
        ({ minute }) => recDate < now.day || (recDate === now.day && minute < now.minute && who !== 'lin'),
      )
      return clocked.map((clock) => ({
        ...{ teamId, userId: people[who], recDate, pointType: 'none', ...clock },
        clockedAt: `${recDate} ${timeOf(clock.minute)}:00`,
      }))
    }),
  )
  await db.insert(attendClock).values(clocks)

  for (const { who, bukaType, workdaysAgo, half, remark, approver } of applications) {
    const day = workdays[current - workdaysAgo]!
    const span = {
      startDate: day,
      startPlace: half === 'afternoon' ? 2 : 0,
      endDate: day,
      endPlace: half === 'morning' ? 1 : 3,
    }
    const [created] = await db
      .insert(attendBuka)
      .values({ teamId, bukaType, remark, ...span })
      .returning()
    const { bukaId } = created!
    await saveOrSubmitFlow(db, await membershipOf(who), bukaId, {
      approvers: [{ userId: people[approver] }],
      copyTo: [],
    })
    if (workdaysAgo > 0) await decide(db, await membershipOf(approver), bukaId, 'allow', { remark: '' })
    await backdateApproval(db, bukaId, Math.max(dates.indexOf(now.day) - dates.indexOf(day), 0))
  }
  await addSampleVisits(db, teamId, people)
}

/** Returns when a person clocked in and out on a day: mostly on time. */
function clocksOf(who: SamplePersonKey, index: number, workdaysAgo: number) {
  const person = staff.indexOf(who)
  const [comes, leaves] = [minuteOfDay(times.inTime), minuteOfDay(times.outTime)]
  const isLate = (index * 5 + person * 3) % 13 === 0
  const isEarly = (index * 3 + person * 4) % 29 === 0
  const came = comes + (isLate ? 3 + (index % 17) : -2 - ((index * 7 + person * 5) % 23))
  const left = leaves + (isEarly ? -15 : (index * 11 + person * 7) % 37)

  const application = applications.find((each) => each.who === who && each.workdaysAgo === workdaysAgo)
  if (application && !application.half) return []
  // On one evening, the owner has forgotten to clock out and hasn't applied for a correction yet.
  const hasForgotten = (application && !application.left) || (who === 'lin' && workdaysAgo === 5)
  return [
    { place: 0, minute: came, due: comes },
    ...(hasForgotten
      ? []
      : [{ place: 3, minute: application?.left ? minuteOfDay(application.left) : left, due: leaves }]),
  ]
}
