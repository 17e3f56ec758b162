/*
 * Plays out weeks of clock-ins and applications against a sample team by turning a fake clock,
 * then compares the figures that the endpoints return with figures worked out by hand. sun is the
 * member whose month is irregular, zhou is late on Mondays, zhao decides applications, and lin
 * sets up the team. The tests share one team, one database and one clock, so they depend on their
 * order: a test starts at the time that the last one set, and has to undo changes to names or the
 * time zone that would disturb those after it.
 */
import { and, eq } from 'drizzle-orm'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { sentMessages } from '../../external/standIns'
import { teamMember } from '../../tables/teams'
import { openSampleTeam, type Caller } from '../../testing/server'

const { testServer, lin, zhao, sun, zhou, teamId } = await openSampleTeam('attend')

beforeAll(async () => {
  // A day has two times to clock, 09:00 and 18:00, since this endpoint also empties the second
  // shift. The figures below rest on this: a working day without any clock-in or clock-out counts
  // as two missing times.
  await lin('/attend/team/updateInOutTime', { teamId, inTime: '09:00', outTime: '18:00' })
  await lin('/attend/team/updatePointTypeToNone', { teamId })
})
afterAll(() => void vi.useRealTimers())

/**
 * The offset fixes the time to China's, whatever the zone of the machine: 09:12 on the 3rd is
 * 01:12 UTC. Only `Date` is faked, because code that waits for real timers, such as a database
 * driver, would hang if those stood still too.
 */
const turnClock = (day: string, time: string) =>
  vi.useFakeTimers({ now: new Date(`${day}T${time}:00+08:00`), toFake: ['Date'] })

async function clock(person: Caller, way: 'In' | 'Out', day: string, time?: string) {
  // Without a time, the person forgot to clock, and the fake clock stays where it was.
  if (!time) return
  turnClock(day, time)
  await person(`/attend/rec/attend${way}ByGPS`, { teamId, gpsJd: 121.4737, gpsWd: 31.2304 })
}

/**
 * sun applies for leave, overtime or the like, and zhao approves or rejects it. It lasts the whole day unless `more`
 * sets other times.
 */
async function apply(bukaType: string, startDate: string, more: object = {}, decision = 'approve') {
  // `more` is spread after `span` and so replaces its fields: an end of `am` on the 11th turns
  // leave from the 10th into one and a half days.
  const span = { startDate, startAmPm: 'am', endDate: startDate, endAmPm: 'pm' }
  const sent = { teamId, bukaType, ...span, ...more, approverUserIds: zhao.userId }
  const { bukaId } = (await sun('/attend/buka/create', sent)).obj
  const { state } = await zhao(`/attend/bukaApprove/${decision}`, { bukaId, remark: '' })
  expect(state).toBe('success')
  return bukaId as string
}

/** A date in March 2031. That month has 21 working days, from Monday the 3rd to Monday the 31st. */
const march = (day: number) => `2031-03-${String(day).padStart(2, '0')}`
/**
 * The 1st is a Saturday, so weekends are the days that leave 1 or 2 when divided by 7: 1, 2, 8, 9,
 * 15, 16 and so on.
 */
const workingDays = Array.from({ length: 31 }, (_, index) => index + 1).filter((day) => ![1, 2].includes(day % 7))

test('a month’s figures of a small team agree with a count by hand', async () => {
  /** Times at which sun came and left. On all other days these were 08:55 and 18:05. */
  const ofSun: Record<number, [came?: string, left?: string]> = {
    3: ['09:12', '18:05'],
    5: ['08:55', '17:30'],
    8: ['10:00', '12:00'],
    10: [],
    11: ['13:05', '18:05'],
    14: ['08:55'],
    18: [undefined, '18:05'],
    20: [],
    21: [],
    22: ['10:00', '16:00'],
  }
  // The 8th and 22nd are Saturdays on which sun works. Sorting puts them between the working days,
  // so that the days are played in order.
  for (const day of [...workingDays, 8, 22].sort((one, other) => one - other)) {
    // An empty entry, as for the 10th, isn't replaced by the usual times: `??` does that just for
    // days without an entry. sun then doesn't clock at all.
    const [came, left] = ofSun[day] ?? ['08:55', '18:05']
    await clock(sun, 'In', march(day), came)
    if (workingDays.includes(day)) {
      // The remainder is 3 on Mondays. Clocking at exactly 09:00 or 18:00 counts as neither late
      // nor early, which zhou's other days check.
      await clock(zhou, 'In', march(day), day % 7 === 3 ? '09:05' : '09:00')
      await clock(zhou, 'Out', march(day), '18:00')
    }
    await clock(sun, 'Out', march(day), left)
  }
  // By now March is over, so its missing times are final and the evening of the 14th can be made
  // up for.
  turnClock('2031-04-01', '08:00')
  const april = { startDate: '2031-04-10', startAmPm: 'am', endDate: '2031-04-10', endAmPm: 'pm' }
  // Sent without `apply`, as this one must stay undecided to come first in zhao's list further
  // down.
  await sun('/attend/buka/create', { teamId, bukaType: '年假', ...april, approverUserIds: zhao.userId })
  await apply('事假', march(10), { endDate: march(11), endAmPm: 'am' })
  const makeUp = await apply('补卡', march(14), { startAmPm: 'pm' })
  const trip = await apply('外出', march(20))
  await apply('加班', march(22))
  // sun clocked as usual on the 26th. If rejected leave counted, `vacate` would be 2.5 instead of
  // 1.5.
  await apply('病假', march(26), {}, 'reject')
  // The trip took a day longer, which a supervisor enters afterwards.
  const longer = { bukaId: trip, startDate: march(20), startAmPm: 'am', endDate: march(21), endAmPm: 'pm' }
  // The applicant may not change the times of an approved application, but its approver may. The
  // longer trip also covers the 21st, on which sun didn't clock either.
  expect((await sun('/attend/buka/updateTime', longer)).state).toBe('noPermit')
  expect((await zhao('/attend/buka/updateTime', longer)).state).toBe('success')

  const { list } = (await sun('/attend/rec/getStatList', { teamId, ym: '2031-03' })).obj
  const none = { inLackCount: 0, outLackCount: 0, leaveEarlyCount: 0, bukaCount: 0, vacate: 0, outing: 0, overtime: 0 }
  const of = ({ userId }: Caller) => list.find((member: { userId: string }) => member.userId === userId)
  // Late by 12 minutes on the 3rd, early by 30 on the 5th, and no clock-in on the 18th. Coming at
  // 13:05 on the 11th isn't late, because leave covers that morning. The evening of the 14th
  // counts under `bukaCount`, not as missing. Work on Saturday the 8th changes none of the
  // figures, as nobody approved it as overtime.
  expect(of(sun)).toMatchObject({
    ...{ inLackCount: 1, outLackCount: 0, lateCount: 1, lateMinute: 12, leaveEarlyCount: 1, leaveEarlyMinute: 30 },
    ...{ bukaCount: 1, vacate: 1.5, outing: 2, overtime: 1 },
  })
  // Five Mondays (3rd, 10th, 17th, 24th and 31st) at 5 minutes each.
  expect(of(zhou)).toMatchObject({ ...none, lateCount: 5, lateMinute: 25 })
  expect(of(lin)).toMatchObject({ ...none, inLackCount: 21, outLackCount: 21, lateCount: 0 })

  const ranked = (await lin('/attend/rec/getRankByLate', { teamId, ym: '2031-03', sort: 'lateMinute' })).obj
  expect(ranked.map(({ userId }: Caller) => userId)).toEqual([zhou.userId, sun.userId])

  const lacking = (await lin('/attend/rec/getRankByLack', { teamId, ym: '2031-03' })).obj
  // Whoever never clocked lacks 21 × 2 = 42 times, and sun lacks the clock-in of the 18th. zhou
  // lacks none and is left out of the ranking.
  expect(lacking.map(({ lackCount }: { lackCount: number }) => lackCount)).toEqual([42, 42, 42, 42, 1])
  // `请假` stands for leave of any kind here: the reply has annual, sick and personal leave
  // together.
  const leave = (await zhao('/attend/bukaApprove/getMyList', { teamId, applierId: sun.userId, bukaType: '请假' })).obj
  // Applications that wait for a decision come first.
  expect(leave.list.slice(0, 3)).toMatchObject([
    { bukaType: '年假', ifCurrentApprover: 'Y' },
    { bukaType: '病假', applyStatus: '已否决' },
    { bukaType: '事假', startDate: march(10), startAmPm: 'am', endDate: march(11), endAmPm: 'am' },
  ])

  // The list has an entry for each calendar day, so the index is the day less one: `days[13]` is
  // the 14th. It shows a time made up for with its status and application, but without a time,
  // hence "00:00".
  const days = (await zhou('/attend/rec/getListByUserId', { teamId, ym: '2031-03', userId: sun.userId })).obj
  expect(days).toHaveLength(31)
  expect(days[13]).toMatchObject({ recDate: march(14), outStatus: '补卡', tempOutTime: '00:00', outBukaId: makeUp })
  expect(days[17].inStatus).toBe('缺卡')
  expect(days[7]).toMatchObject({ inStatus: '休假上班', outStatus: '休假下班', inStatus2: '' })
  expect((await zhou('/attend/buka/getInfo', { bukaId: makeUp })).obj.buka).toMatchObject({
    ...{ startDate: march(14), startAmPm: 'pm', endAmPm: 'pm', applierName: '孙芒种', applyStatus: '已通过' },
  })

  // On the 3rd, sun and zhou were late, and the four others clocked neither in nor out.
  const countsOfDays = {
    [march(3)]: { late: 2, leaveEarly: 0, vacate: 0, inLack: 4, outLack: 4 },
    // The leave began the day before.
    [march(11)]: { vacate: 1 },
    [march(14)]: { inBuka: 0, outBuka: 1 },
  }
  for (const [date, counts] of Object.entries(countsOfDays))
    expect((await lin('/attend/team/getStatByToday', { teamId, date })).obj).toMatchObject(counts)
  const late = (await lin('/attend/rec/getList', { teamId, date: march(3), kind: '迟到' })).obj.list
  // `sort` without a function compares numbers as text, which puts 12 before 5.
  expect(late.map(({ inDiff }: { inDiff: number }) => inDiff).sort()).toEqual([12, 5])
})

test('making up for a forgotten clock-in doesn’t excuse leaving early later that day', async () => {
  const day = '2031-04-02'
  const span = { startDate: day, startAmPm: 'am', endDate: day, endAmPm: 'pm' }
  // At 09:40 the clock-in of 09:00 is overdue, but the clock-out of 18:00 is still to come. An
  // application for the whole day is therefore cut down to the morning.
  turnClock(day, '09:40')
  const bukaId = await apply('补卡', day)
  const spanNow = async () => (await sun('/attend/buka/getInfo', { bukaId })).obj.buka
  expect(await spanNow()).toMatchObject({ ...span, endAmPm: 'am' })
  await clock(sun, 'Out', day, '15:00')
  const { obj } = await sun('/attend/rec/getTodayOut', { teamId })
  // 15:00 is 180 minutes before 18:00. Had the application kept the whole day, the evening would
  // count as made up for.
  expect(obj).toMatchObject({ outStatus: '早退', outDiff: 180 })
  turnClock(day, '18:00')
  // Once 18:00 has come, the same span is accepted in full.
  await zhao('/attend/buka/updateTime', { bukaId, ...span })
  expect(await spanNow()).toMatchObject(span)
})

test('a forgotten clock-in can only be made up for once its time has come in the team’s time zone', async () => {
  turnClock('2031-04-02', '09:30')
  const file = async (bukaType: string) => {
    const span = { startDate: '2031-04-02', startAmPm: 'am', endDate: '2031-04-02', endAmPm: 'pm' }
    return (await zhou('/attend/buka/create', { teamId, bukaType, ...span, approverUserIds: zhao.userId })).msg
  }
  expect(await file('补卡')).toBe('提交成功，还没到时间的请照常打卡')
  // The clock still shows 09:30 in China, which is 08:30 in this zone and so before the clock-in
  // at 09:00. The rule holds for `补卡` alone: a trip may be entered ahead of time.
  await lin('/attend/team/updateTimeZone', { teamId, timeZone: '7' })
  expect(await file('补卡')).toBe('4月2日的这个时段还没到打卡时间，不能补卡')
  expect(await file('外出')).toBe('提交成功')
  await lin('/attend/team/updateTimeZone', { teamId, timeZone: '8' })
})

test('the next application starts with the last one’s approvers who are still in the team', async () => {
  const day = { startDate: march(28), startAmPm: 'am', endDate: march(28), endAmPm: 'pm' }
  const people = {
    approverUserIds: [zhou, zhao, lin].map(({ userId }) => userId).join(),
    copyToUserIds: [zhou, lin].map(({ userId }) => userId).join(),
  }
  await sun('/attend/buka/create', { teamId, bukaType: '外出', ...day, ...people })
  const ofZhao = { approverUserIds: [zhao, zhou].map(({ userId }) => userId).join() }
  await zhao('/attend/buka/create', { teamId, bukaType: '外出', ...day, ...ofZhao })
  await lin('/attend/user/setUnValue', { teamId, userId: zhou.userId })
  const rename = (userName: string) => zhao('/attend/my/updateUserName', { teamId, userName })
  // Names are joined with commas, so a comma within a name has to come back as a full-width one,
  // or the list would seem to have three names. The old name is restored afterwards because the
  // next test looks for messages to it.
  await rename('赵立春,店长')
  const { obj } = await sun('/attend/buka/getLastInfo', { teamId })
  await rename('赵立春')
  expect(obj).toMatchObject({
    approverIds: `${zhao.userId},${lin.userId}`,
    approverNames: '赵立春，店长,林小满',
    copyToUserIds: lin.userId,
  })
  // Nobody may approve alone for themselves.
  expect((await zhao('/attend/buka/getLastInfo', { teamId })).obj.approverIds).toBe('')
})

test('an application notifies its approver and counts as waiting until the decision, which notifies the applicant', async () => {
  const needApprove = async () => (await zhao('/attend/my/getMyQty', { teamId })).obj.needApprove
  // Earlier tests leave applications waiting for zhao, such as the leave in April, so the test
  // compares with this number instead of 0.
  const before = await needApprove()
  const span = { startDate: march(3), startAmPm: 'am', endDate: march(4), endAmPm: 'pm' }
  const draft = { teamId, bukaType: '年假', ...span, approverUserIds: zhao.userId, ifDraft: 'Y' }
  const { bukaId } = (await sun('/attend/buka/create', draft)).obj
  expect(await needApprove()).toBe(before)
  await sun('/attend/buka/submit', { bukaId })
  expect(await needApprove()).toBe(before + 1)
  await sun('/attend/buka/recall', { bukaId })
  // Recalled applications can be changed, and `ifDraft: 'N'` submits this one again in the same
  // call. That is why zhao gets a second message, with the new end date.
  await sun('/attend/buka/update', { ...draft, bukaId, endDate: march(5), ifDraft: 'N' })
  await zhao('/attend/bukaApprove/reject', { bukaId })
  expect(await needApprove()).toBe(before)
  const page = `/attend/work/info?bukaId=${bukaId}&teamId=${teamId}`
  // Newest first. The array must match in length too, so neither saving the draft nor recalling it
  // may send a message.
  expect(sentMessages.filter(({ text }) => text.endsWith(`\n${page}`))).toMatchObject([
    { to: '孙芒种', text: `您的申请已否决：年假 2031-03-03~2031-03-05\n${page}` },
    { to: '赵立春', text: `孙芒种的申请等待您审批：年假 2031-03-03~2031-03-05\n${page}` },
    { to: '赵立春', text: `孙芒种的申请等待您审批：年假 2031-03-03~2031-03-04\n${page}` },
  ])
})

test('former members appear in the months in which they worked, and no clock-ins count as missing after they left', async () => {
  const row = and(eq(teamMember.teamId, teamId), eq(teamMember.userId, zhao.userId))
  // Overwrites the whole list, in which dates of leaving and of coming back alternate, starting
  // with a leaving date.
  const setDates = (...leftAndBack: string[]) => testServer.db.update(teamMember).set({ leftAndBack }).where(row)
  const lacksIn = async (ym: string) => {
    const { list } = (await lin('/attend/rec/getStatList', { teamId, ym })).obj
    return list.find(({ userId }: Caller) => userId === zhao.userId)?.lackCount
  }
  // The day on which zhao leaves depends on the team's time zone: 07:00 in China is still the day before in UTC.
  turnClock('2031-06-01', '07:00')
  await lin('/attend/team/updateTimeZone', { teamId, timeZone: '0' })
  await lin('/attend/user/setUnValue', { teamId, userId: zhao.userId })
  await lin('/attend/team/updateTimeZone', { teamId, timeZone: '8' })
  const [left] = await testServer.db.select().from(teamMember).where(row)
  expect(left!.leftAndBack).toEqual(['2031-05-31'])
  await setDates(march(17))
  // The ten working days from the 3rd to the 14th give 20 missing times. The 17th, the day of
  // leaving, no longer counts, and in April zhao isn't listed at all.
  expect([await lacksIn('2031-03'), await lacksIn('2031-04')]).toEqual([20, undefined])
  // zhao comes back on Friday the 28th, and must clock in and out again from Monday the 31st. The two times missing on
  // that day add to the 20 from before zhao left.
  await lin('/attend/user/setValue', { teamId, userId: zhao.userId })
  const [member] = await testServer.db.select().from(teamMember).where(row)
  expect(member!.leftAndBack).toEqual([march(17), expect.any(String)])
  await setDates(march(17), march(28))
  expect(await lacksIn('2031-03')).toBe(22)
})
