/*
 * Keeps a team's suppliers and customers, with separate permissions for reading, adding, changing
 * and deleting. Requests for a single entry go through `recordGuard`, which hands the record to
 * the handler, so the statements after it select by `refId` alone.
 */
import { and, desc, eq } from 'drizzle-orm'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { recordGuard, permit } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { contains } from '../../database/sqlText'
import { partner, stockNote } from '../../tables/goods'

/**
 * Members who record incoming or outgoing goods may also read suppliers and customers, since they choose one for each
 * record.
 */
const reader = permit('refer_read', 'stockin_add', 'stockin_edit', 'stockout_add', 'stockout_edit')

/**
 * The highest `refId` comes first. Pages count from 1: page 3 with 20 rows skips 40.
 */
export const getList = query(
  reader,
  { refName: fields.text('名称'), ...fields.paging },
  ({ db, team }, { refName, page, rows }) =>
    db
      .select()
      .from(partner)
      .where(and(eq(partner.teamId, team.teamId), contains(refName, partner.refName)))
      .orderBy(desc(partner.refId))
      .limit(rows)
      .offset((page - 1) * rows),
)

export const getInfo = query(recordGuard(partner, 'refId', reader), {}, async ({ record }) => record)

/**
 * Shared by `create` and `update`, so both apply the same limits.
 */
const content = {
  refName: fields.requiredText('名称', 100),
  mobile: fields.phone('手机', 30),
  tel: fields.phone('座机', 30),
  remark: fields.text('备注', 5000),
}

export const create = command(permit('refer_add'), content, async ({ db, team }, { refName, mobile, tel, remark }) => {
  // The team comes from the guard and not from the request's content.
  const values = { teamId: team.teamId, refName, mobile, tel, remark }
  const [created] = await db.insert(partner).values(values).returning({ refId: partner.refId })
  return saved(created!)
})

export const update = overwrite(
  recordGuard(partner, 'refId', permit('refer_edit')),
  content,
  async ({ db, record }, { refName, mobile, tel, remark }) => {
    // All four fields are replaced together; `teamId` stays as it is.
    await db.update(partner).set({ refName, mobile, tel, remark }).where(eq(partner.refId, record.refId))
    return saved()
  },
)

const remove = command(recordGuard(partner, 'refId', permit('refer_del')), {}, async ({ db, record: { refId } }) => {
  // One stock note is enough to refuse, hence the limit of 1. Deleting the entry anyway would
  // leave that note with a `refId` that leads nowhere.
  const [named] = await db
    .select({ noteId: stockNote.noteId })
    .from(stockNote)
    .where(eq(stockNote.refId, refId))
    .limit(1)
  if (named) refuse('该往来单位已有出入库单，不能删除')
  await db.delete(partner).where(eq(partner.refId, refId))
  return deleted()
})
export { remove as delete }
