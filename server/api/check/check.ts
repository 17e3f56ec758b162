/*
 * Lets members record inspections of a team's inspection points, look them up and count them, and
 * lets some of them delete one. Guards settle membership and find the record before a handler
 * runs, so handlers take the team from there. Whether an inspection may be deleted is decided by
 * isDeletableBy alone, which both getInfo and the guard of the deletion ask.
 */
import { and, desc, eq, gte, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { missingEntryMessage } from '../../../rules/check'
import { command, deleted, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, stricterGuard, recordGuard } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { notify } from '../../external/notices'
import { replaceFiles, fileList, withFiles } from '../../domain/files'
import { isDeletableBy, problemsText, selectInspections } from '../../domain/check/inspections'
import { otherSupervisorIds } from '../../domain/members'
import { settingsOf } from '../../domain/teamRecord'
import { checkPoint, checkRecord } from '../../tables/check'

/**
 * Each filter may be left out; its condition is then undefined, which `and` skips.
 */
const filters = {
  userId: fields.optionalId,
  pointId: fields.optionalId,
  checkResult: fields.yesNoOrBoth,
  startDate: fields.optionalDate('开始日期'),
  endDate: fields.optionalDate('结束日期'),
}

/**
 * The end date is included in full: for 2024-02-29, everything before 2024-03-01 counts. Sorting
 * by checkId as well keeps inspections of the same second in a fixed order, so that pages neither
 * repeat nor skip them. Page 3 with 20 rows skips 40.
 */
export const getList = query(anyMember, { ...filters, ...fields.paging }, async ({ db }, asked) => ({
  list: await selectInspections(db)
    .where(
      and(
        eq(checkRecord.teamId, asked.teamId),
        asked.userId ? eq(checkRecord.userId, asked.userId) : undefined,
        asked.pointId ? eq(checkRecord.pointId, asked.pointId) : undefined,
        asked.checkResult ? eq(checkRecord.checkResult, asked.checkResult) : undefined,
        asked.startDate ? gte(checkRecord.checkDate, asked.startDate) : undefined,
        asked.endDate ? sql`${checkRecord.checkDate} < ${asked.endDate}::date + 1` : undefined,
      ),
    )
    .orderBy(desc(checkRecord.checkDate), desc(checkRecord.checkId))
    .limit(asked.rows)
    .offset((asked.page - 1) * asked.rows),
}))

/** How many inspections a member has made today. */
export const getCount = query(anyMember, { userId: fields.id }, ({ db }, { teamId, userId }) =>
  db.$count(
    checkRecord,
    and(eq(checkRecord.teamId, teamId), eq(checkRecord.userId, userId), sql`${checkRecord.checkDate} >= current_date`),
  ),
)

const checkOfTeam = recordGuard(checkRecord, 'checkId')

export const getInfo = query(checkOfTeam, {}, async ({ db, record, ...membership }) => {
  const { checkId, pointId, remark, billResultList } = record
  const ofCheck = eq(checkRecord.checkId, checkId)
  const [whole] = await withFiles(db, await selectInspections(db).where(ofCheck), 'checkId')
  // Doesn't ask whether the point is still valid, since inspections outlive their point.
  const [point] = await db
    .select({ remarkFlag: checkPoint.remarkFlag })
    .from(checkPoint)
    .where(eq(checkPoint.pointId, pointId))
  // The database applies the rule to this one row, so the count is 1 or 0.
  const isDeletable = await db.$count(checkRecord, and(ofCheck, isDeletableBy(membership)))
  return { ...whole!, ...point!, remark, billResultList, ifCanDel: isDeletable ? ('Y' as const) : ('N' as const) }
})

/**
 * The checklist may hold up to 100 items and defaults to an empty list, so later code needn't
 * handle a missing one.
 */
const inspection = {
  checkResult: fields.yesNo,
  remark: fields.text('巡检情况说明', 2000),
  billResultList: v.optional(
    v.pipe(
      v.array(
        v.object({
          name: fields.requiredText('项目名称', 500),
          value: v.picklist(['Y', 'N', ''], '巡检项目不正确'),
          detail: fields.text('巡检说明', 2000),
        }),
        '巡检项目不正确',
      ),
      v.maxLength(100, '巡检项目不能超过100个'),
    ),
    [],
  ),
  fileList,
}

/** Saves an inspection, even if its inspection point has been deleted: the form may have been open already. */
export const create = command(
  recordGuard(checkPoint, 'pointId'),
  inspection,
  async ({ db, record: point, ...membership }, { fileList, ...written }) => {
    const { team, member } = membership
    // What is compulsory depends on the point's own settings, so the field checks above can't
    // decide it.
    const missing = missingEntryMessage(point, { ...written, fileList })
    if (missing) refuse(missing)
    const { teamId } = team
    // The inspection must exist before its files, because they are attached by its new checkId.
    // The team and the inspector come from the membership, not from the caller's input.
    const [created] = await db
      .insert(checkRecord)
      .values({ teamId, userId: member.userId, ...written })
      .returning()
    await replaceFiles(db, teamId, created!.checkId, fileList)

    const isWell = written.checkResult === 'Y'
    // Problems are reported regardless of the team's setting; good results only if the team has
    // asked for them.
    if (!isWell || settingsOf(team).ifPushAllResult === 'Y') {
      const text = `${member.userName}巡检${point.pointName}：${isWell ? '正常' : problemsText(written)}`
      const page = `/check/check/info?checkId=${created!.checkId}&teamId=${teamId}`
      await notify(db, await otherSupervisorIds(db, membership), { text, page })
    }
    return saved({ checkId: created!.checkId }, '巡检成功')
  },
)

/**
 * Narrows checkOfTeam by the same condition that getInfo reports as ifCanDel. Change the rule in
 * isDeletableBy, so that the two stay in step.
 */
const deletableCheck = stricterGuard(
  checkOfTeam,
  'supervisor, or the inspector at once',
  async ({ record: { checkId }, ...membership }, db) =>
    (await db.$count(checkRecord, and(eq(checkRecord.checkId, checkId), isDeletableBy(membership)))) > 0,
)

const remove = command(deletableCheck, {}, async ({ db, team }, { checkId }) => {
  // An empty list takes all files from the inspection while its record still exists.
  await replaceFiles(db, team.teamId, checkId, [])
  await db.delete(checkRecord).where(eq(checkRecord.checkId, checkId))
  return deleted()
})
/**
 * `delete` is a reserved word and can't name a constant, but it can name an export, and callers
 * use it in the path.
 */
export { remove as delete }
