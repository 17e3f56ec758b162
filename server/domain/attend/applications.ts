/*
 * Translates the period of an attendance application between the slot codes of requests and the
 * comparable places in its record, and lists a team's applications page by page. `parseSpan` turns
 * a validated request into a span or refuses it; `listAttendanceApplications` reads records and
 * turns their spans back with `toSpanReply`. Both directions depend on whether the team has a
 * second shift, so replies follow the settings of the team that is passed in.
 */
import { and, desc, eq, inArray, sql, type SQL } from 'drizzle-orm'
import * as v from 'valibot'
import {
  attendanceApplicationTypes,
  slotCodeAt,
  leaveTypes,
  withoutFuture,
  slotPlaceOf,
  slotCodes,
  type AttendanceApplicationType,
  type ApplicationSpan,
} from '../../../rules/attend'
import { formatDate, today } from '../../../rules/dates'
import * as fields from '../../calls/fields'
import type { Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { rowsContaining } from '../../database/longTexts'
import { attendBuka } from '../../tables/attend'
import { flowSubquery } from '../flow/reading'
import { scheduleOf } from './attendance'

const slot = v.pipe(v.string('请选择时段'), v.picklist(slotCodes, '请选择时段'))

/** The period of an application, such as a leave: its first and last day, each with a part of the day such as "am". */
export const spanRequestFields = {
  startDate: fields.date('开始日期'),
  startAmPm: slot,
  endDate: fields.date('结束日期'),
  endAmPm: slot,
}
type SentSpan = v.InferOutput<v.ObjectSchema<typeof spanRequestFields, undefined>>

/**
 * Without a second clock-in time, the same code can mean another place, so both directions of the
 * translation must ask this.
 */
const hasOnlyTwoSlots = ({ settings }: Team) => !settings.inTime2

export function parseSpan(
  team: Team,
  bukaType: AttendanceApplicationType,
  { startDate, startAmPm, endDate, endAmPm }: SentSpan,
): ApplicationSpan {
  const startPlace = slotPlaceOf(startAmPm, 'start', hasOnlyTwoSlots(team))
  const endPlace = slotPlaceOf(endAmPm, 'end', hasOnlyTwoSlots(team))
  // Places only matter within one day: from afternoon to morning is refused on the same day, but
  // fine if the morning is the next day's. Equal places pass, as a period of a single slot.
  if (endDate < startDate || (endDate === startDate && endPlace < startPlace))
    refuse('结束时间不能早于开始时间', 'endDate')
  const span = { startDate, startPlace, endDate, endPlace }
  // Other types, such as leave, may lie in the future and are done here.
  if (bukaType !== '补卡') return span
  const { slots, now } = scheduleOf(team)
  // Names the day, because a night shift belongs to the day on which it began.
  const refusal = `${formatDate(startDate, 'M月D日')}的这个时段还没到打卡时间，不能补卡`
  // What `withoutFuture` returns replaces the requested span. The refusal is for when it returns
  // nothing.
  return withoutFuture(span, slots, now) ?? refuse(refusal, 'startDate')
}

export const toSpanReply = (team: Team, { startDate, startPlace, endDate, endPlace }: ApplicationSpan) => ({
  startDate,
  startAmPm: slotCodeAt(startPlace, hasOnlyTwoSlots(team)),
  endDate,
  endAmPm: slotCodeAt(endPlace, hasOnlyTwoSlots(team)),
})

export const applicationFilterFields = {
  applierId: fields.optionalId,
  /** "请假" finds every kind of leave. */
  bukaType: v.optional(
    v.pipe(v.string(), v.picklist(['', '请假', ...attendanceApplicationTypes], '审批类型不正确')),
    '',
  ),
  keyword: fields.text('关键字'),
  ...fields.paging,
}
type Filter = v.InferOutput<v.ObjectSchema<typeof applicationFilterFields, undefined>>

/**
 * A page of the team's applications that match `condition`: first those that wait for this user's decision, then the
 * latest.
 */
export async function listAttendanceApplications(
  db: Database,
  team: Team,
  sortForUserId: string,
  { applierId, bukaType, keyword, page, rows }: Filter,
  condition?: SQL,
) {
  const flow = flowSubquery(db)
  const waitsForCaller = sql<boolean>`${flow.approverId} = ${sortForUserId}`
  // `and` skips undefined parts, so an empty `bukaType` means all types. The team's condition is
  // always there, hence the `!`.
  const among = and(
    eq(attendBuka.teamId, team.teamId),
    condition,
    bukaType ? inArray(attendBuka.bukaType, bukaType === '请假' ? [...leaveTypes] : [bukaType]) : undefined,
  )!
  // The keyword is looked up in the remarks. `applierId` can't be part of `among`, because the
  // applicant is a column of the flow, which is joined below.
  const matches = await rowsContaining(db, attendBuka.bukaId, among, keyword, attendBuka.remark)
  const found = await db
    .select({
      record: attendBuka,
      applierName: flow.applicantName,
      appliedAt: flow.appliedAt,
      applyStatus: flow.applyStatus,
      approverName: flow.approverName,
      waitsForCaller,
    })
    .from(attendBuka)
    .innerJoin(flow, eq(flow.docId, attendBuka.bukaId))
    .where(and(matches, applierId ? eq(flow.applicantId, applierId) : undefined))
    .orderBy(desc(waitsForCaller), desc(flow.appliedAt), desc(attendBuka.bukaId))
    .limit(rows)
    .offset((page - 1) * rows)
  // This inner `flow` is the rest of the row: the names and the status, which go into the reply
  // unchanged.
  const list = found.map(({ record, appliedAt, waitsForCaller, ...flow }) => ({
    bukaId: record.bukaId,
    bukaType: record.bukaType,
    ...toSpanReply(team, record),
    ...flow,
    shortApplyDate: shortDate(appliedAt),
    ifCurrentApprover: waitsForCaller ? ('Y' as const) : ('N' as const),
  }))
  return { list }
}

const shortDate = (date: string) =>
  formatDate(date, date.slice(0, 4) === today().slice(0, 4) ? 'M月D日 HH:mm' : 'YYYY年M月D日')
