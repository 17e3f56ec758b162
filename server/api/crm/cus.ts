import { and, eq, inArray, sql } from 'drizzle-orm'
import { addDays, monthEnd, monthStart, today } from '../../../rules/dates'
import { command, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { isCustomerWithBirthday, pageOfBirthdays } from '../../domain/crm/birthdays'
import { countRecordsBy } from '../../domain/crm/counts'
import { askAboutDuplicate, requireListedValues, identifyingFields } from '../../domain/crm/forms'
import { assignRecords, releaseRecords } from '../../domain/crm/owners'
import { sharedRecordEndpoints } from '../../domain/crm/recordCalls'
import { pageOfRecords, recordEditor, recordFilters, recordReader, recordsEditor } from '../../domain/crm/records'
import {
  addInventoryCustomer,
  boundInventoryTeamId,
  inventoryCustomerLevels,
  pageOfInventoryCustomers,
  requireBoundInventoryTeamId,
  requireLinkableCustomer,
} from '../../domain/jxc/customers'
import { selectCurrentMembers } from '../../domain/members'
import { nextCode } from '../../domain/numbering'
import { crmFocus, crmRecord } from '../../tables/crm'
import { inventoryCustomer } from '../../tables/jxc'
import { teamMember } from '../../tables/teams'

const { getList, getInfo, create, update, remove, claim } = sharedRecordEndpoints('cus')
export { getList, getInfo, create, update, remove as delete, claim }

export const getNewCusNo = query(anyMember, {}, ({ db, team }) => nextCode(db, team.teamId, crmRecord.cusNo))

export const checkRepeat = query(anyMember, identifyingFields, ({ db, team }, sent) =>
  askAboutDuplicate(db, team, 'cus', sent),
)

// The endpoints from here on also accept the id of a lead as `cusId`: ids are unique across leads and customers.

export const focus = command(
  recordReader,
  { ifFocus: fields.yesNo },
  async ({ db, member: { userId }, record: { cusId, teamId } }, { ifFocus }) => {
    if (ifFocus === 'Y') await db.insert(crmFocus).values({ userId, cusId, teamId }).onConflictDoNothing()
    else await db.delete(crmFocus).where(and(eq(crmFocus.userId, userId), eq(crmFocus.cusId, cusId)))
    return saved(null, ifFocus === 'Y' ? '关注成功' : '取关成功')
  },
)

/** Searches leads and customers together, by keyword, status, tag or level. */
export const getListByKeyword = query(
  anyMember,
  {
    keyword: recordFilters.keyword,
    cusStatus: recordFilters.cusStatus,
    tag: recordFilters.tag,
    level: recordFilters.level,
    ...fields.paging,
  },
  ({ db, ...membership }, asked) => pageOfRecords(db, membership, undefined, asked),
)

/** Numbers of leads and customers by status; the next endpoints count them by level and by tag. */
export const getAllStatusSumList = query(anyMember, {}, async ({ db, ...membership }) =>
  (await countRecordsBy(db, membership, 'status')).map(({ name, qty }) => ({ status: name, qty })),
)
export const getAllLevelSumList = query(anyMember, {}, async ({ db, ...membership }) =>
  (await countRecordsBy(db, membership, 'level')).map(({ name, qty }) => ({ level: name, qty })),
)
export const getCusTagSumList = query(anyMember, {}, async ({ db, ...membership }) =>
  (await countRecordsBy(db, membership, 'tag')).map(({ name, qty }) => ({ tag: name, qty })),
)

/** How many customers have their birthday today. */
export const getBirthdateCount = query(anyMember, {}, ({ db, ...membership }) =>
  db.$count(crmRecord, isCustomerWithBirthday(membership)),
)

const birthdaysIn = (days: () => [startDate: string, endDate: string]) =>
  query(anyMember, fields.paging, ({ db, ...membership }, { page, rows }) => {
    const [startDate, endDate] = days()
    return pageOfBirthdays(db, membership, { startDate, endDate, page, rows })
  })
export const getTodayList = birthdaysIn(() => [today(), today()])
export const getDaysList = birthdaysIn(() => [addDays(today(), 1), addDays(today(), 7)])
export const getCurList = birthdaysIn(() => [monthStart(), monthEnd()])

const withIds = (records: readonly { cusId: string }[]) =>
  inArray(
    crmRecord.cusId,
    records.map(({ cusId }) => cusId),
  )

export const updateSales = overwrite(
  recordsEditor,
  { salesId: fields.id },
  async ({ db, team, records }, { salesId }) => {
    const pooled = records.find(({ ifPublic }) => ifPublic === 'Y')
    if (pooled) refuse(`“${pooled.cusName}”在公海中，请先分配`)
    await assignRecords(db, team, records, salesId)
    return saved()
  },
)

export const updateCusStatus = overwrite(
  recordsEditor,
  { cusStatus: fields.text('状态') },
  async ({ db, team, records }, { cusStatus }) => {
    await requireListedValues(db, team, { cusStatus })
    const changed = records.filter((record) => record.cusStatus !== cusStatus)
    await db
      .update(crmRecord)
      .set({ cusStatus, statusSince: sql`current_date` })
      .where(withIds(changed))
    return saved()
  },
)

export const updateTag = overwrite(
  recordsEditor,
  { tag: fields.text('标签', 5000) },
  async ({ db, team, records }, { tag }) => {
    const { tags } = await requireListedValues(db, team, { tag })
    await db.update(crmRecord).set({ tags }).where(withIds(records))
    return saved()
  },
)

export const updateLevel = overwrite(
  recordsEditor,
  { level: fields.text('级别') },
  async ({ db, team, records }, { level }) => {
    await requireListedValues(db, team, { level })
    await db.update(crmRecord).set({ level }).where(withIds(records))
    return saved()
  },
)

/** Puts records back into the public pool, from which members can claim them. */
export const sendBack = command(
  recordsEditor,
  { finishReason: fields.text('原因', 500) },
  async ({ db, team, records }, { finishReason }) => {
    await releaseRecords(db, team, records, finishReason)
    return saved(null, '已丢入公海')
  },
)

// The endpoints from here on concern the inventory team to which this CRM team is bound.

/** Members of the inventory team to which this CRM team is bound. Without such a team, the list is empty. */
export const getJxcSalesList = query(anyMember, {}, async ({ db, team }) => {
  const teamId = await boundInventoryTeamId(db, team)
  return teamId ? selectCurrentMembers(db, teamId).orderBy(teamMember.yjm) : []
})

export const getJxcLevelList = query(anyMember, {}, async ({ db, team }) =>
  inventoryCustomerLevels(db, await requireBoundInventoryTeamId(db, team)),
)

export const getJxcCusList = query(
  anyMember,
  { keyword: fields.text('搜索内容'), ...fields.paging },
  async ({ db, team }, asked) => ({
    list: await pageOfInventoryCustomers(db, await requireBoundInventoryTeamId(db, team), asked),
  }),
)

/**
 * Proposes a number for a copied customer. Without the prefix "CRM", the inventory program would give the same number
 * to its next new customer, and both would share their orders.
 */
export const getJxcNewCusNo = query(anyMember, {}, async ({ db, team }) =>
  nextCode(db, await requireBoundInventoryTeamId(db, team), inventoryCustomer.cusNo, 'CRM'),
)

/** Links the customer to an existing customer of the inventory team. */
export const updateJxcCus = overwrite(
  recordEditor,
  { jxcCusId: fields.id },
  async ({ db, record, ...membership }, { jxcCusId }) => {
    await requireLinkableCustomer(db, membership, jxcCusId)
    await db.update(crmRecord).set({ jxcCusId }).where(eq(crmRecord.cusId, record.cusId))
    return saved(null, '关联成功')
  },
)

/** Copies the customer to the inventory team, and links the two. */
export const copyToJxc = command(
  recordEditor,
  {
    cusNo: fields.requiredText('编号', 50),
    cusName: fields.requiredText('名称', 100),
    mobile: fields.phone('手机'),
    tel: fields.phone('座机'),
    salesId: fields.optionalId,
    levelId: fields.optionalId,
    region: fields.text('地区', 100),
    address: fields.text('地址', 500),
    remark: fields.text('备注', 5000),
  },
  async ({ db, team, record }, { cusId: _, ...customer }) => {
    // A colleague may have copied the customer meanwhile: the inventory would get it twice.
    if (record.jxcCusId) refuse('这个客户已关联进销存')
    const teamId = await requireBoundInventoryTeamId(db, team)
    const jxcCusId = await addInventoryCustomer(db, { ...customer, teamId })
    await db.update(crmRecord).set({ jxcCusId }).where(eq(crmRecord.cusId, record.cusId))
    return saved(null, '添加成功')
  },
)
