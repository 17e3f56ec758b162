/*
 * Lists, shows, records, changes and removes deals with customers. A deal is a row of `crmDeal`,
 * and `writeLines` stores its lines under the deal's id. Create and update share `content` and
 * check the customer and the salesperson before they write, update only if these change. The list
 * and `getInfo` both read through `readDeals`.
 */
import { eq } from 'drizzle-orm'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, supervisor } from '../../calls/guards'
import { refuseAccess } from '../../calls/refusal'
import {
  dealEditor,
  dealLinesSchema,
  dealReader,
  dealsMatching,
  dealTotals,
  readDeals,
  removeDeal,
  writeLines,
} from '../../domain/crm/deals'
import { chosenRecordGuard, maySeeRecord } from '../../domain/crm/records'
import { documentPaging } from '../../domain/documentLines'
import { requireMember } from '../../domain/members'
import { crmDeal } from '../../tables/crmDeals'

export const getList = query(
  anyMember,
  {
    keyword: fields.text('搜索内容'),
    startDate: fields.optionalDate('开始日期'),
    endDate: fields.optionalDate('结束日期'),
    cusId: fields.optionalId,
    salesId: fields.optionalId,
    ...documentPaging,
  },
  async ({ db, ...membership }, { page, rows, lines, ...wanted }) => {
    // The totals get the same filters but no paging, so they don't depend on the page shown.
    const list = await readDeals(db, dealsMatching(membership, wanted), { page, rows, lines })
    return { list, ...(await dealTotals(db, membership, wanted)) }
  },
)
export { getList as getListWithItem }

export const getInfo = query(
  dealReader,
  {},
  async ({ db, record }) => (await readDeals(db, eq(crmDeal.recId, record.recId)))[0]!,
)

const content = {
  salesId: fields.chosenId('请选择业务员'),
  recDate: fields.date('日期'),
  amount: fields.amount('签单金额'),
  detail: fields.text('业务详情', 5000),
  itemList: dealLinesSchema,
}

export const create = command(
  chosenRecordGuard,
  content,
  async ({ db, record: { cusId, teamId }, ...membership }, { salesId, recDate, amount, detail, itemList }) => {
    // The guard supplies the chosen record; whether the caller may see it is decided here.
    if (!(await maySeeRecord(db, membership, { cusId }))) refuseAccess()
    await requireMember(db, membership.team, salesId)
    const [created] = await db
      .insert(crmDeal)
      .values({ teamId, cusId, salesId, recDate, amount, detail })
      .returning({ recId: crmDeal.recId })
    // Needs the new deal's id.
    await writeLines(db, membership.team, created!.recId, itemList)
    return saved(created!)
  },
)

export const update = overwrite(
  dealEditor,
  { ...content, cusId: chosenRecordGuard.fields.cusId },
  async ({ db, record, ...membership }, { cusId, salesId, recDate, amount, detail, itemList }) => {
    // Only a change of customer is checked, so an editor can save a deal without access to its
    // present customer, but can't move it to one that they may not see.
    if (cusId !== record.cusId && !(await maySeeRecord(db, membership, { cusId }))) refuseAccess()
    // An unchanged salesperson isn't checked again, so that a deal can still be saved after that
    // person has left the team.
    if (salesId !== record.salesId) await requireMember(db, membership.team, salesId)
    await db.update(crmDeal).set({ cusId, salesId, recDate, amount, detail }).where(eq(crmDeal.recId, record.recId))
    await writeLines(db, membership.team, record.recId, itemList)
    return saved()
  },
)

const remove = command(recordGuard(crmDeal, 'recId', supervisor), {}, async ({ db, record }) => {
  await removeDeal(db, record)
  return deleted()
})
export { remove as delete }
