/*
 * Lists, shows, records, changes and removes follow-ups on customers and leads, and finds
 * customers near a position. Create and update check the same `content`, turn it into columns with
 * `asRow`, and then store the files under the follow-up's id. Create gets the customer or lead
 * from `chosenRecordGuard` and checks the caller's access itself. Update is for the writer or a
 * supervisor, and delete for supervisors. `getCusList` doesn't touch follow-ups: it searches the
 * customers by their coordinates.
 */
import { and, eq } from 'drizzle-orm'
import * as v from 'valibot'
import { toActType, actTypes, quickActTypes } from '../../../rules/crm'
import { isDateTime } from '../../../rules/dates'
import { metresBetween } from '../../../rules/places'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, stricterGuard, recordGuard, supervisor } from '../../calls/guards'
import { refuse, refuseAccess } from '../../calls/refusal'
import { actReader, pageOfActs, removeAct, selectActs } from '../../domain/crm/acts'
import { isWriterOrSupervisor } from '../../domain/crm/marketing'
import { maySeeOppt } from '../../domain/crm/opportunities'
import { chosenRecordGuard, isAround, visibleTo, maySeeRecord } from '../../domain/crm/records'
import { replaceFiles, fileList, withFiles } from '../../domain/files'
import { crmRecord } from '../../tables/crm'
import { crmAct, crmOppt } from '../../tables/crmDeals'

/**
 * Used by both the search and the form, so that a name goes through `toActType` in the same way
 * when it is searched for and when it is saved. A missing type counts as ''.
 */
const actType = v.optional(
  v.pipe(
    v.picklist(['', ...actTypes, ...quickActTypes], '请选择跟进类型'),
    v.transform((name) => toActType(name)),
  ),
  '',
)

/**
 * Follow-ups of the caller and of colleagues whose work they may see. With `cusId` or `opptId`, all follow-ups on that
 * record, if the caller may see it.
 */
export const getList = query(
  anyMember,
  {
    detail: fields.text('搜索内容'),
    startDate: fields.optionalDate('开始日期'),
    endDate: fields.optionalDate('结束日期'),
    actType,
    salesId: fields.optionalId,
    cusId: fields.optionalId,
    opptId: fields.optionalId,
    sort: v.optional(v.picklist(['', 'createDate', 'actDate'], '排序不正确'), ''),
    order: v.optional(v.picklist(['', 'asc', 'desc'], '排序不正确'), ''),
    ...fields.paging,
  },
  ({ db, ...membership }, asked) => pageOfActs(db, membership, asked),
)

export const getInfo = query(actReader, {}, async ({ db, record }) => {
  const found = await selectActs(db, eq(crmAct.actId, record.actId))
  return (await withFiles(db, found, 'actId'))[0]!
})

/**
 * Gives text, whether the position is filled in or not: 120.15 becomes '120.15', and a missing one
 * ''. `asRow` relies on this.
 */
const coordinate = (label: string, most: 90 | 180) =>
  v.optional(v.union([v.literal(''), v.pipe(fields.degrees(label, most), v.transform(String))], `${label}不正确`), '')

const content = {
  actDate: fields.date('跟进日期'),
  actType,
  detail: fields.requiredText('跟进内容', 5000),
  outsign_location: fields.text('位置', 500),
  outsign_gpsJd: coordinate('经度', 180),
  outsign_gpsWd: coordinate('纬度', 90),
  remindDate: v.optional(
    v.pipe(
      v.string(),
      v.check((time) => !time || isDateTime(time), '提醒时间不正确'),
    ),
    '',
  ),
  fileList,
}
type Content = v.InferOutput<v.ObjectSchema<typeof content, undefined>>

/**
 * Turns an empty coordinate or reminder into null. A coordinate of 0 survives, because it arrives
 * as the text '0', which isn't falsy. The files are left out, as `replaceFiles` stores them
 * separately.
 */
const asRow = ({ actDate, actType, detail, remindDate, ...place }: Content) => ({
  actDate,
  actType,
  detail,
  location: place.outsign_location,
  gpsJd: place.outsign_gpsJd || null,
  gpsWd: place.outsign_gpsWd || null,
  remindDate: remindDate || null,
})

export const create = command(
  chosenRecordGuard,
  { ...content, opptId: fields.optionalId },
  async ({ db, record: { cusId, teamId }, ...membership }, { opptId, ...act }) => {
    // Without `opptId` this is falsy, and the check is skipped. Otherwise the opportunity must
    // belong to this very customer, or the follow-up would link two unrelated records.
    const isItsOppt = opptId && and(eq(crmOppt.opptId, opptId), eq(crmOppt.cusId, cusId))
    if (isItsOppt && !(await db.$count(crmOppt, isItsOppt))) refuse('商机不存在或已被删除')
    // Access to either the opportunity or the record is enough. The record is checked only if the
    // opportunity hasn't settled it.
    const maySee =
      (opptId && (await maySeeOppt(db, membership, { opptId }))) || (await maySeeRecord(db, membership, { cusId }))
    if (!maySee) refuseAccess()
    const [created] = await db
      .insert(crmAct)
      .values({ ...asRow(act), cusId, teamId, opptId, editorId: membership.member.userId })
      .returning({ actId: crmAct.actId })
    // Needs the id of the new row, so it can't come before the insert.
    await replaceFiles(db, teamId, created!.actId, act.fileList)
    return saved(created!)
  },
)

const actEditor = stricterGuard(recordGuard(crmAct, 'actId'), 'writer of the follow-up', ({ record, ...membership }) =>
  isWriterOrSupervisor(membership, record),
)

/** Changes a follow-up, but not the customer or lead that it is about. */
export const update = overwrite(actEditor, content, async ({ db, record: { actId, teamId } }, act) => {
  await db.update(crmAct).set(asRow(act)).where(eq(crmAct.actId, actId))
  await replaceFiles(db, teamId, actId, act.fileList)
  return saved()
})

/**
 * Stricter than `actEditor`: a writer who isn't a supervisor can change a follow-up but not remove
 * it.
 */
const remove = command(recordGuard(crmAct, 'actId', supervisor), {}, async ({ db, record }) => {
  await removeAct(db, record)
  return deleted()
})
export { remove as delete }

/** Customers further away don't count as nearby. */
const maxMetres = 1000

/** Customers near this position, nearest first. */
export const getCusList = query(
  anyMember,
  { gpsJd: fields.degrees('经度', 180), gpsWd: fields.degrees('纬度', 90) },
  async ({ db, ...membership }, { gpsJd, gpsWd }) => {
    // Narrows the customers down in the database, before the exact distances are worked out below.
    const around = await db
      .select({
        cusId: crmRecord.cusId,
        cusName: crmRecord.cusName,
        gpsJd: crmRecord.gpsJd,
        gpsWd: crmRecord.gpsWd,
      })
      .from(crmRecord)
      .where(and(visibleTo(membership), eq(crmRecord.ifCus, 'Y'), isAround({ gpsJd, gpsWd, metres: maxMetres })))
    const here = { longitude: gpsJd, latitude: gpsWd }
    // Distances are rounded before they are compared: 1000.4 metres passes the filter as 1000, and
    // 1000.6 fails as 1001. The customers' own coordinates aren't sent back.
    return around
      .map(({ gpsJd, gpsWd, ...customer }) => ({
        ...customer,
        metres: Math.round(metresBetween(here, { longitude: Number(gpsJd), latitude: Number(gpsWd) })),
      }))
      .filter(({ metres }) => metres <= maxMetres)
      .sort((one, other) => one.metres - other.metres)
  },
)
