/*
 * Lists, looks up, creates, changes and removes a team's inspection points, which people find by a
 * number that they scan or type. Lists and lookups by number cover points whose `ifValue` is 'Y'.
 * Removal sets it to 'N' and keeps the row, so `getInfo` still opens the point by its id. Create
 * and update check the same `content` and call `requireFreeNumber` before they write. Update and
 * delete go through `editor`, which narrows the record guard to supervisors and the point's
 * creator.
 */
import { and, asc, eq, ne, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { maxCodeLength } from '../../../rules/codes'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, isSupervisor, stricterGuard, recordGuard } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { contains } from '../../database/sqlText'
import { pointColumns } from '../../domain/check/inspections'
import { collectRows } from '../../domain/longLists'
import { checkPoint } from '../../tables/check'

/**
 * Given to the guard for changes, but not to that of `getInfo`, which must open deleted points
 * too.
 */
const inUse = { only: { ifValue: 'Y' } } as const

const rowsAtOnce = 50

export const getList = query(
  anyMember,
  { keyword: fields.text('搜索内容'), ...fields.paging },
  async ({ db }, { teamId, keyword, page, rows }) => {
    // Pages count from 1: page 3 of 20 rows starts at offset 40.
    const first = (page - 1) * rows
    const isWanted = and(
      eq(checkPoint.teamId, teamId),
      eq(checkPoint.ifValue, 'Y'),
      contains(keyword, checkPoint.pointNo, checkPoint.pointName),
    )
    /**
     * Reads the list in parts, so that `collectRows` can stop when it gets too long: a single inspection point may be
     * as long as a book.
     */
    async function* readParts() {
      // For 120 rows, the limits are 50, 50 and 20.
      for (let read = 0; read < rows; read += rowsAtOnce) {
        // The order ends with `pointId` because numbers may be empty or equal. Without it, rows
        // could be repeated or skipped between two parts, as each part is a separate query.
        const part = await db
          // Pages read the creator's id as `salesId`, and let creators edit their inspection points.
          .select({ ...pointColumns, salesId: checkPoint.creatorId })
          .from(checkPoint)
          .where(isWanted)
          .orderBy(asc(checkPoint.pointNo), asc(checkPoint.pointId))
          .limit(Math.min(rowsAtOnce, rows - read))
          .offset(first + read)
        yield part
        // A part that isn't full means that no rows follow, which saves a query.
        if (part.length < rowsAtOnce) return
      }
    }
    return { list: await collectRows(readParts(), (point) => [JSON.stringify(point)]) }
  },
)

/** An inspection point, even a deleted one: its inspections still link to it. */
export const getInfo = query(recordGuard(checkPoint, 'pointId'), {}, async ({ record }) => record)

/** Finds an inspection point by its number, scanned or typed. Ignores letter case if only one number matches. */
export const getInfoByNo = query(
  anyMember,
  { pointNo: fields.requiredText('编号', 1000) },
  async ({ db }, { teamId, pointNo }) => {
    const isMeant = sql`lower(${checkPoint.pointNo}) = lower(${pointNo})`
    const found = await db
      .select(pointColumns)
      .from(checkPoint)
      .where(and(eq(checkPoint.teamId, teamId), ne(checkPoint.pointNo, ''), isMeant, eq(checkPoint.ifValue, 'Y')))
    // Numbers that differ only in case can exist side by side. With 'AB-1' and 'ab-1' in use,
    // 'AB-1' finds its exact match, while 'Ab-1' matches two points and is refused.
    const exact = found.find((point) => point.pointNo === pointNo)
    return exact ?? (found.length === 1 ? found[0]! : refuse('这个码不是本团队的巡检点'))
  },
)

/**
 * A missing value counts as 0. The transform changes nothing at run time; it only narrows the type
 * to the range already checked.
 */
const requirement = v.pipe(
  v.optional(fields.wholeNumber('填写要求', 0, 2), 0),
  v.transform((flag) => flag as 0 | 1 | 2),
)
const content = {
  pointNo: fields.text('编号', maxCodeLength),
  pointName: fields.requiredText('名称'),
  detail: fields.text('备注', 2000),
  remarkFlag: requirement,
  imgFlag: requirement,
  videoFlag: requirement,
  billList: v.optional(
    v.pipe(
      v.array(v.object({ name: fields.requiredText('项目名称', 500) }), '巡检项目不正确'),
      v.maxLength(100, '巡检项目不能超过100个'),
    ),
    [],
  ),
}

/**
 * The creator comes from the membership, not from the form, because `editor` later grants rights
 * by it.
 */
export const create = command(anyMember, content, async ({ db, member }, { teamId, ...point }) => {
  await requireFreeNumber(db, teamId, point.pointNo)
  const [created] = await db
    .insert(checkPoint)
    .values({ teamId, creatorId: member.userId, ...point })
    .returning({ pointId: checkPoint.pointId })
  return saved(created!)
})

const editor = stricterGuard(
  recordGuard(checkPoint, 'pointId', anyMember, inUse),
  'supervisor or who added the point',
  ({ record, ...membership }) => isSupervisor(membership) || record.creatorId === membership.member.userId,
)

export const update = overwrite(editor, content, async ({ db, record }, { pointId, ...point }) => {
  // Passes the point's own id, or saving it with an unchanged number would be refused.
  await requireFreeNumber(db, record.teamId, point.pointNo, pointId)
  await db.update(checkPoint).set(point).where(eq(checkPoint.pointId, pointId))
  return saved()
})

const remove = command(editor, {}, async ({ db }, { pointId }) => {
  // Also frees the number, as `requireFreeNumber` looks only at points in use.
  await db.update(checkPoint).set({ ifValue: 'N' }).where(eq(checkPoint.pointId, pointId))
  return deleted()
})
export { remove as delete }

/** Refuses a number that another inspection point has: scanning it would open the wrong one. */
async function requireFreeNumber(db: Database, teamId: string, pointNo: string, pointId = '0') {
  // A number is optional, so several points may have none.
  if (!pointNo) return
  const [other] = await db
    .select({ pointName: checkPoint.pointName })
    .from(checkPoint)
    .where(
      and(
        eq(checkPoint.teamId, teamId),
        eq(checkPoint.pointNo, pointNo),
        eq(checkPoint.ifValue, 'Y'),
        ne(checkPoint.pointId, pointId),
      ),
    )
  if (other) refuse(`编号已用于巡检点“${other.pointName}”`, 'pointNo')
}
