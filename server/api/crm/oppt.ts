/*
 * Lets members keep sales opportunities, each tied to a customer or lead. Entering and changing
 * pass the same form through `asRow`, which fills in the owner, checks the people named and turns
 * empty values into what the table stores. The guards settle who may open an opportunity; whether
 * the caller may see the customer it is tied to is checked here.
 */
import { eq } from 'drizzle-orm'
import * as v from 'valibot'
import { noDate } from '../../../rules/crm'
import { isDate } from '../../../rules/dates'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, type Team } from '../../calls/guards'
import { refuseAccess } from '../../calls/refusal'
import type { Database } from '../../database'
import { opptReader, pageOfOppts, readOppt, removeOppt } from '../../domain/crm/opportunities'
import { chosenRecordGuard, maySeeRecord } from '../../domain/crm/records'
import { requireMember } from '../../domain/members'
import { crmOppt } from '../../tables/crmDeals'

/** Opportunities visible to the caller, who may also change them. */
export const getList = query(anyMember, fields.paging, ({ db, ...membership }, asked) =>
  pageOfOppts(db, membership, asked),
)

export const getInfo = query(opptReader, {}, ({ db, record }) => readOppt(db, record.opptId))

const content = {
  opptName: fields.requiredText('名称', 100),
  expectAmt: fields.amountOrZero('预计销售金额'),
  expectDate: v.optional(
    v.pipe(
      v.string(),
      v.transform((date) => (date === noDate ? '' : date)),
      v.check((date) => !date || isDate(date), '预计成交时间不正确'),
    ),
    '',
  ),
  opptType: fields.text('分类'),
  opptStatus: fields.text('阶段'),
  winRate: v.optional(fields.decimalFromZero('赢单率', 2, '50'), ''),
  ownerId: fields.optionalId,
  joinerIds: v.optional(fields.ids, ''),
  remark: fields.text('备注', 5000),
}
type Content = v.InferOutput<v.ObjectSchema<typeof content, undefined>>

/** Checks a form and converts it to a table row. Former members may stay owner or participant, but not become it. */
async function asRow(db: Database, team: Team, ownId: string, form: Content, before?: typeof crmOppt.$inferSelect) {
  const { opptName, expectAmt, expectDate, opptType, opptStatus, winRate, joinerIds, remark } = form
  // An owner missing from the form means no change on update, and the caller on create, where
  // there is no `before`.
  const ownerId = form.ownerId ?? before?.ownerId ?? ownId
  const former = [before?.ownerId, ...(before?.joinerIds ?? [])]
  // Checks only people who are new to the opportunity. If A owned it with B taking part, and the
  // form names A, B and C, only C must be a present member. The set keeps an owner who also takes
  // part from being checked twice.
  for (const userId of new Set([ownerId, ...joinerIds])) {
    if (!former.includes(userId)) await requireMember(db, team, userId)
  }
  // An amount of zero and an empty date are both stored as null, so a row doesn't tell an expected
  // amount of 0 from none given.
  return {
    opptName,
    opptType,
    opptStatus,
    winRate,
    joinerIds,
    remark,
    ownerId,
    expectAmt: Number(expectAmt) ? expectAmt : null,
    expectDate: expectDate || null,
  }
}

export const create = command(
  chosenRecordGuard,
  content,
  async ({ db, record: { cusId, teamId }, ...membership }, { cusId: _, ...form }) => {
    // Must come before the insert: the guard supplies the chosen record, and this decides whether
    // the caller may see it.
    if (!(await maySeeRecord(db, membership, { cusId }))) refuseAccess()
    const row = await asRow(db, membership.team, membership.member.userId, form)
    const [created] = await db
      .insert(crmOppt)
      .values({ ...row, cusId, teamId })
      .returning({ opptId: crmOppt.opptId })
    return saved(created!)
  },
)

export const update = overwrite(
  opptReader,
  { ...content, cusId: fields.optionalId },
  async ({ db, record, ...membership }, { cusId = record.cusId, opptId, ...form }) => {
    // Without a customer in the form the present one stays. Only a move to another customer is
    // checked, so someone who may change the opportunity can save it even if its present customer
    // is hidden from them.
    if (cusId !== record.cusId && !(await maySeeRecord(db, membership, { cusId }))) refuseAccess()
    const row = await asRow(db, membership.team, membership.member.userId, form, record)
    await db
      .update(crmOppt)
      .set({ ...row, cusId })
      .where(eq(crmOppt.opptId, opptId))
    return saved()
  },
)

const remove = command(opptReader, {}, async ({ db, record }) => {
  await removeOppt(db, record)
  return deleted()
})
export { remove as delete }
