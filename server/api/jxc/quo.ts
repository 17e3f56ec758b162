/*
 * Serves quotations: members list, read and print them, holders of a permit approve or delete
 * them, and a link opens an approved one for its customer. The guards load the records named in
 * the call, and the handlers use only the ids of these records to read the details again or to
 * write. Approval is a single Y/N column, which also decides whether the link works and whether a
 * quotation may be deleted.
 */
import { and, eq, inArray } from 'drizzle-orm'
import { command, deleted, query, saved, view } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, recordsGuard, permit, signedIn } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { YesNo } from '../../database/columns'
import type { Database } from '../../database'
import { noteResponse, printFields } from '../../printing/note'
import {
  findQuotation,
  listQuotations,
  removeQuotations,
  shownToCustomer,
  toPrintedQuotation,
} from '../../domain/jxc/quotations'
import { quotation } from '../../tables/jxc'
import { settingsOf } from '../../domain/teamRecord'

export const getList = query(
  anyMember,
  {
    keyword: fields.text('报价单号'),
    startDate: fields.optionalDate('开始日期'),
    endDate: fields.optionalDate('结束日期'),
    ifApprove: fields.yesNoOrBoth,
    cusId: fields.optionalId,
    salesId: fields.optionalId,
    branchId: fields.optionalId,
    ...fields.paging,
  },
  ({ db, team }, filters) => listQuotations(db, team, filters),
)

const reader = recordGuard(quotation, 'quoId')
const ofRecord = ({ quoId }: { quoId: string }) => eq(quotation.quoId, quoId)

/**
 * The guard has already loaded this quotation by the same id, so the `!` relies on the second read
 * finding it.
 */
export const getInfo = query(reader, {}, async ({ db, record }) => (await findQuotation(db, ofRecord(record)))!)

/** Opens an approved quotation by its link, for people outside the team, too. */
export const getInfoByGuid = query(
  signedIn,
  { teamId: fields.id, guid: fields.requiredText('报价单') },
  async ({ db }, { teamId, guid }) => {
    // All three conditions must hold. An unapproved quotation gets the same refusal as an unknown
    // one, and after `unApprove` the same link stops working until the next approval.
    const isSent = and(eq(quotation.teamId, teamId), eq(quotation.guid, guid), eq(quotation.ifApprove, 'Y'))
    const found = (await findQuotation(db, isSent)) ?? refuse('报价单不存在或已撤回')
    return shownToCustomer(found)
  },
)

export const printNote = view(reader, printFields, async ({ db, team, record }, asked) =>
  noteResponse(toPrintedQuotation(team, (await findQuotation(db, ofRecord(record)))!), asked),
)

const approvable = recordsGuard(quotation, 'quoIds', permit('quo_approve'), { column: quotation.quoId })

const setApproved = (db: Database, records: readonly { quoId: string }[], ifApprove: YesNo) =>
  db
    .update(quotation)
    .set({ ifApprove })
    .where(
      inArray(
        quotation.quoId,
        records.map(({ quoId }) => quoId),
      ),
    )

export const approve = command(approvable, {}, async ({ db, records }) => {
  await setApproved(db, records, 'Y')
  return saved(null, '审批成功')
})

export const unApprove = command(approvable, {}, async ({ db, records }) => {
  await setApproved(db, records, 'N')
  return saved(null, '已取消审批')
})

const remove = command(recordGuard(quotation, 'quoId', permit('quo_del')), {}, async ({ db, team, record }) => {
  // Approval blocks deletion only if the team has switched this on. With the setting at "N", an
  // approved quotation can be deleted directly.
  const isClosed = settingsOf(team).ifEnableApproveDoc === 'Y' && record.ifApprove === 'Y'
  if (isClosed) refuse('该报价单已审批，请先取消审批')
  await removeQuotations(db, team.teamId, [record.quoId])
  return deleted()
})
/**
 * `delete` is a reserved word and can't name a constant, so the endpoint gets its name on export.
 */
export { remove as delete }
