import { eq, getTableColumns, sql, TransactionRollbackError } from 'drizzle-orm'
import { getTableConfig, type PgColumn, type PgTable, type PgUpdateSetSource } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import { allPermitsOf, newTeamSettings, products } from '../../products'
import type { ProductId } from '../../products/types'
import { articles, helpPosts } from '../content'
import type { Database } from '../database'
import { settings } from '../settings'
import { acctAccount, acctLine, acctOpening, acctVoucher } from '../tables/acct'
import { apprForm } from '../tables/appr'
import { cabinetItem, cabinetRoot } from '../tables/filing'
import { cashRecord } from '../tables/cash'
import { crmRecord } from '../tables/crm'
import { dictionaryEntry } from '../tables/dictionary'
import { storedFile } from '../tables/files'
import { flow, flowStep } from '../tables/flow'
import { goods, goodsCategory } from '../tables/goods'
import { quotation } from '../tables/jxc'
import { lend } from '../tables/lend'
import { lastNumber } from '../tables/numbering'
import { checkPoint } from '../tables/check'
import { payslip } from '../tables/salary'
import { account, smsCode } from '../tables/people'
import { projectTask } from '../tables/proj'
import { crmAgent } from '../tables/crmDeals'
import { sale, saleLine } from '../tables/vip'
import { company, team as teams, teamApply, teamMember } from '../tables/teams'
import { workReport } from '../tables/workrept'
import { teamTables } from '../database/teamTables'
import type { Endpoint } from '../calls/endpoint'
import { allEndpoints, routePatternOf, type FoundEndpoint } from '../calls/endpoints'
import { inventoryKeyOf } from '../calls/guards'
import { Refusal } from '../calls/refusal'

/**
 * For tests that go through all endpoints: sample teams with records in every table, and for each endpoint a body that
 * succeeds. A new endpoint needs nothing here unless it refuses the usual body; then say under `special` what it needs.
 */

/**
 * A team in which the administrator and one record of every table have the same `id`, so that ids in a body always fit
 * together.
 */
export interface SampleTeam {
  projectId: ProductId
  id: string
  /**
   * Id of a second record in every table, for calls that delete one. A second member, who has no part in any record,
   * has the same id.
   */
  other: string
  /** Value of all texts whose content doesn't matter. */
  text: string
  /** If set, each text field of a body gets a text of its own. Maps these texts to the names of their fields. */
  written?: Map<string, string>
}

/** Ids in other people's teams begin with these digits, and no other id does. */
export const foreignIdPrefix = '90000000000'

export function sampleTeam(projectId: ProductId, isForeign = false): SampleTeam {
  const digits = (isForeign ? foreignIdPrefix : '10000000000') + (Object.keys(products).indexOf(projectId) + 10)
  return { projectId, id: `${digits}01`, other: `${digits}02`, text: isForeign ? '别的团队的机密' : 'a' }
}

const day = '2026-01-14'
const time = `${day} 09:30:00`
/** The sample bodies and records are only valid at this time: tests must set the clock to it. */
export const sampleTime = new Date(`${day} 09:00`)

/** Adds two teams of every product, the caller's own and a foreign one, with a record or two in each table. */
export async function addSampleTeams(db: Database) {
  settings.inventoryKey = 'a long random key'
  const teams = Object.keys(products).flatMap((projectId) => [sampleTeam(projectId), sampleTeam(projectId, true)])
  for (const table of [account, company, ...teamTables.map(({ table }) => table)]) {
    await db.insert(table).values(teams.flatMap((team) => rowsOf(table, team)))
  }
}

/**
 * Runs `step` for each wanted endpoint, one after the other within a product. Products run in parallel, since each has
 * its own teams.
 */
export async function forEachEndpoint(
  isWanted: (one: FoundEndpoint) => boolean,
  step: (one: FoundEndpoint, team: SampleTeam) => Promise<unknown>,
) {
  // Leaves out the shared endpoints for comments and likes if the product has no documents that can get any.
  const wanted = allEndpoints().filter(
    (one) => one.endpoint.guard.records?.(one.projectId).length !== 0 && isWanted(one),
  )
  const projectOf = ({ projectId = 'cash' }: FoundEndpoint) => projectId
  await Promise.all(
    Object.keys(products).map(async (projectId) => {
      for (const one of wanted) if (projectOf(one) === projectId) await step(one, sampleTeam(projectId))
    }),
  )
}

/** Filter for `forEachEndpoint`: takes an endpoint that several products share only the first time. */
export function eachEndpointOnce() {
  const seen = new Set<Endpoint>()
  return ({ endpoint }: FoundEndpoint) => seen.size < seen.add(endpoint).size
}

/** Runs `step` in a transaction and rolls it back. Returns the step's result, or the refusal that it threw. */
export async function runAndRollBack<Result>(db: Database, step: (db: Database) => Promise<Result>) {
  let result: Result | undefined
  try {
    await db.transaction(async (open) => {
      result = await step(open as unknown as Database)
      open.rollback()
    })
  } catch (error) {
    if (error instanceof Refusal) return error
    if (!(error instanceof TransactionRollbackError)) throw error
  }
  return result as Result
}

/**
 * Prepares the team for a call by its administrator, and returns the body. All ids in it belong to this team, except
 * those of linked teams in other products.
 */
export async function prepareCall(
  db: Database,
  one: FoundEndpoint,
  team: SampleTeam,
  record = one.endpoint.guard.records?.(one.projectId)[0],
): Promise<Record<string, unknown>> {
  const id = one.path.endsWith('/delete') && record && keyOf(record.table) ? team.other : team.id
  if (record?.only) await db.update(record.table).set(record.only).where(eq(record.column, id))
  const { body, steps = [] } = special[routePatternOf(one)]?.(team) ?? {}
  for (const step of steps) await step(db, team)
  return {
    ...sampleBody({ ...one.endpoint.guard.fields, ...one.endpoint.fields }, team),
    ...record?.body(id),
    ...body,
  }
}

export const sampleBody = (entries: v.ObjectEntries, team: SampleTeam) =>
  Object.fromEntries(Object.entries(entries).map(([name, field]) => [name, sampleValue(name, field, team)]))

const samples = ['a', 1, '1', 'Y', day, `${day} 09:30`, '2026-01', '202601', '2026年1月', 2026]
const otherSamples = ['13900000001', '/a', '01', '08:00', 'cash']

/**
 * Optional fields that tests always send. `platform` makes the server return printed documents as HTML, not PDF, so
 * that tests can search them. `key` is the inventory program's, which opens the teams of one administrator. `rows` lets
 * lists reach the last records, which would otherwise hide on a later page.
 */
const alwaysSent: Record<string, (team: SampleTeam) => string> = {
  platform: () => 'a',
  key: ({ id }) => inventoryKeyOf(id),
  rows: () => '1000',
}

/** True for text fields that hold a record's id. `fieldId` and the like aren't ids of records. */
const namesId = (name: string) => /(Ids?|guid)$/i.test(name) && !/^(fieldId|wifi.*)$/i.test(name)

/** True for text fields that must contain an entry of one of the team's lists, such as a role or a tag. */
const namesEntry = (name: string) => /^(coName|cusStatus|groupName|level|recStatus|role|tag)$/.test(name)

/** Returns a value that the field accepts: an id if possible, otherwise undefined if the field is optional. */
export function sampleValue(name: string, field: any, team: SampleTeam): unknown {
  if (alwaysSent[name]) return alwaysSent[name](team)
  const takes = (value: unknown) => v.is(field, value)
  const { id, written } = team
  if (takes(id) && (!takes('a') || namesId(name))) return id
  if (written && takes('任何文字') && !namesEntry(name)) {
    const text = `第${written.size}段`
    written.set(text, name)
    return text
  }
  const parts = (field.pipe ?? [field]).flatMap((part: unknown) => within(name, part, team))
  const wanted = [id, ...(written?.keys() ?? [])]
  const telling = parts.filter((part: unknown) => wanted.some((text) => JSON.stringify(part)?.includes(text)))
  return [...telling, undefined, ...samples, ...otherSamples, ...parts].find(takes)
}

/** Possible values of a field, found from its type. */
function within(name: string, part: any, team: SampleTeam): unknown[] {
  if (typeof part !== 'object') return [part]
  if (part.type === 'object') return [sampleBody(part.entries, team)]
  if (part.type === 'array') return [[sampleValue(name, part.item, team)]]
  if (part.type === 'literal') return [part.literal]
  return (part.wrapped ? [part.wrapped] : (part.options ?? [])).flatMap((each: unknown) => within(name, each, team))
}

/** Name of the column that identifies a row within the team. Undefined if that takes several columns. */
function keyOf(table: PgTable) {
  const [composite] = getTableConfig(table).primaryKeys
  const columns: PgColumn[] =
    composite?.columns ?? Object.values(getTableColumns(table)).filter(({ primary }) => primary)
  const keys = columns.filter(({ name }) => !composite || name !== 'teamId')
  return keys.length === 1 ? keys[0]!.name : undefined
}

const rowsOf = (table: PgTable, team: SampleTeam) => [
  rowOf(table, team, team.id),
  ...(keyOf(table) ? [rowOf(table, team, team.other)] : []),
]

function rowOf(table: PgTable, team: SampleTeam, ownId: string) {
  const number = ownId === team.id ? 1 : 2
  const values: Record<string, unknown> = {
    text: team.text + (number === 1 ? '' : number),
    integer: number,
    jsonb: [],
    json: {},
    date: day,
    timestamp: time,
  }
  const row = Object.entries(getTableColumns(table)).flatMap(([name, column]) => {
    const kind = /^[a-z]+/.exec(column.getSQLType())![0]
    if (kind === 'bigint' || (kind === 'text' && namesId(name))) {
      return [[name, name === keyOf(table) || /guid$/i.test(name) ? ownId : team.id]]
    }
    return column.notNull && !column.hasDefault ? [[name, values[kind] ?? 1]] : []
  })
  return { ...Object.fromEntries(row), ...meaningful.get(table)?.(team, ownId) }
}

/** Values for columns that don't accept just any text or id. */
const meaningful = new Map<PgTable, (team: SampleTeam, ownId: string) => object>()
const holds = <T extends PgTable>(table: T, values: (team: SampleTeam, ownId: string) => Partial<T['$inferInsert']>) =>
  meaningful.set(table, values)

/** A new team's settings, with every switch on. */
const settingsOf = ({ projectId, id }: SampleTeam) => ({
  ...Object.fromEntries(
    Object.entries(newTeamSettings(products[projectId]!)).map(([name, value]) => [name, value === 'N' ? 'Y' : value]),
  ),
  ...(projectId === 'acct' && { startPeriod: '202512', nowPeriod: '202601' }),
  // CRM settings refer to teams of other products. Here they refer to the CRM team itself, which has rows in all
  // tables.
  ...(projectId === 'crm' && { jxcTeamId: id, workreptTeamId: id }),
})

holds(account, ({ id }) => ({ mobile: id.startsWith(foreignIdPrefix) ? '13900000009' : '13900000001' }))
holds(teams, (team) => ({ projectId: team.projectId, adminId: team.id, settings: settingsOf(team) }))
holds(teamMember, ({ projectId }) => ({ role: '主管', permitActs: [...allPermitsOf(products[projectId]!)] }))
holds(teamApply, (_, ownId) => ({ userId: ownId }))
holds(storedFile, () => ({ storedAt: time }))
holds(flow, ({ id }) => ({ applyStatus: '审批中' as const, stepId: id }))
holds(flowStep, () => ({ openedAt: time }))
holds(acctAccount, (_, ownId) => ({ pId: '', path: `0-${ownId}` }))
holds(acctVoucher, () => ({ period: '202601', approverId: null }))
holds(acctLine, () => ({ period: '202601' }))
holds(cabinetRoot, () => ({ rootType: 'share' as const }))
holds(cabinetItem, ({ other }) => ({ rootId: other, parentId: other }))
holds(cashRecord, () => ({ isInOut: 'in' as const }))
holds(checkPoint, (_, ownId) => ({ pointNo: ownId }))
holds(crmAgent, () => ({ pAgentId: null }))
holds(goods, (_, ownId) => ({ code: ownId, initQty: '100' }))
holds(goodsCategory, () => ({ pId: null }))
holds(lastNumber, (_, ownId) => ({ start: ownId, counter: 2 }))
holds(workReport, ({ id }) => ({ copyToUserIds: id }))
holds(dictionaryEntry, ({ projectId, id }, ownId): Partial<typeof dictionaryEntry.$inferInsert> => {
  const isFirst = ownId === id
  if (projectId === 'acct') return { list: 'acct/assit', details: { entryType: isFirst ? '项目' : '部门' } }
  if (projectId === 'cash') return isFirst ? { list: 'cash/ac' } : { list: 'cash/type', details: { inOut: 'in' } }
  return { list: 'appr/formgroup' }
})

type Step = (db: Database, team: SampleTeam) => Promise<unknown>
interface Needs {
  /** Fields that replace those of the usual body. */
  body?: Record<string, unknown>
  /** Changes to the team's records before the call. */
  steps?: Step[]
}

const isOf = (table: PgTable, { id }: SampleTeam) =>
  eq((getTableColumns(table) as Record<string, PgColumn>).teamId!, id)
/** Changes the team's rows in a table. */
const set =
  <T extends PgTable>(table: T, values: PgUpdateSetSource<T>): Step =>
  (db, team) =>
    db.update(table).set(values).where(isOf(table, team))
const empty =
  (table: PgTable): Step =>
  (db, team) =>
    db.delete(table).where(isOf(table, team))
const add =
  <T extends PgTable>(table: T, values: T['$inferInsert']): Step =>
  (db) =>
    db.insert(table).values(values)

const inDraft = (): Needs => ({ steps: [set(flow, { applyStatus: '草稿' })] })
const inPool = (): Needs => ({ steps: [set(crmRecord, { ifPublic: 'Y', salesId: null })] })
const sentPayslips = (): Needs => ({ steps: [set(payslip, { ifSend: 'Y' })] })
const atWifi = (team: SampleTeam): Needs => ({
  body: { wifiSSID: 'a' },
  steps: [set(teams, { settings: { ...settingsOf(team), pointType: 'WIFI', wifiSSID: 'a' } })],
})
const inventory = (): Needs => ({ body: { jxcTeamId: sampleTeam('jxc').id } })
const reports = (): Needs => ({ body: { workreptTeamId: sampleTeam('workrept').id } })
const priced = ({ id }: SampleTeam): Needs => ({ body: { itemList: [{ prodId: id, qty: 1, stdPrice: 1 }] } })
const application = { subject: 'a', mainList: [], itemList: [] }
const balanced = ({ id, other }: SampleTeam): Needs => ({
  body: {
    itemList: [
      { acId: id, debit: 1, projectId: id },
      { acId: other, credit: 1, deptId: other },
    ],
  },
})

/** For endpoints that refuse the usual body: what they need, by their path in endpoints.txt. */
const special: Record<string, (team: SampleTeam) => Needs> = {
  '/[goods]/prod/getInfoByBarcode': ({ id }) => ({ body: { barcode: id } }),
  '/[goods]/prod/getInfoByProdNo': ({ id }) => ({ body: { prodNo: id } }),
  '/[projectId]/print/printToYmPrinter': ({ id }) => ({
    body: { url: `/acct/voucher/printNote?platform=a&vId=${id}` },
  }),
  '/[projectId]/team/addYmPrinter': () => ({ body: { ymPrinterId: 'b' } }),
  '/[projectId]/team/changeAdmin': ({ other }) => ({ body: { adminId: other } }),
  '/[projectId]/user/apply': () => ({ steps: [empty(teamMember)] }),
  '/[projectId]/user/exit': ({ other }) => ({ steps: [set(teams, { adminId: other })] }),
  '/[projectId]/user/importFromOtherTeam': ({ id, other }) => ({
    body: { userId: other },
    steps: [id, other].map((userId) => add(teamMember, { teamId: other, userId, userName: 'a', role: '主管' })),
  }),
  '/[projectId]/user/setUnValue': ({ other }) => ({ body: { userId: other } }),
  '/acct/ac/addMainAc': () => ({ body: { acId: '1001' } }),
  '/acct/ac/create': () => ({ body: { selfId: '01' }, steps: [empty(acctLine)] }),
  '/acct/ac/delete': ({ other }) => ({ body: { acId: other }, steps: [empty(acctOpening)] }),
  '/acct/ac/updateAcName': ({ id }) => ({ steps: [set(acctAccount, { pId: id })] }),
  '/acct/acinit/update': (own) => ({ steps: [set(teams, { settings: { ...settingsOf(own), nowPeriod: '202512' } })] }),
  '/acct/assit/create': () => ({ body: { entryName: 'b' } }),
  '/acct/settle/settle': ({ id }) => ({ steps: [set(acctVoucher, { approverId: id })] }),
  '/acct/settle/settleProfitLoss': () => ({
    steps: [
      set(acctAccount, { type: '损益', path: sql`'0-3103-' || ${acctAccount.acId}` }),
      set(acctOpening, { debit: '1' }),
    ],
  }),
  '/acct/voucher/create': balanced,
  '/acct/voucher/update': balanced,
  '/appr/apply/create': () => ({ body: application }),
  '/appr/apply/delete': inDraft,
  '/appr/apply/submit': inDraft,
  '/appr/apply/update': () => ({ body: application, ...inDraft() }),
  '/appr/applyApprove/forward': ({ other }) => ({ body: { forwardUserId: other } }),
  '/appr/applyApprove/update': () => ({ body: application }),
  '/appr/form/create': () => ({ body: { ruleList: [] } }),
  '/appr/form/update': () => ({ body: { ruleList: [] } }),
  '/appr/formgroup/create': () => ({ body: { groupName: 'b' } }),
  '/appr/formgroup/delete': () => ({ body: { groupName: 'a' }, steps: [empty(apprForm)] }),
  '/appr/formgroup/updateGroupName': () => ({ body: { oldName: 'a', newName: 'b' } }),
  '/appr/user/updateSupervisorUserId': ({ other }) => ({ body: { supervisorUserId: other } }),
  '/attend/buka/delete': inDraft,
  '/attend/buka/submit': inDraft,
  '/attend/buka/update': inDraft,
  '/attend/buka/updateTime': () => ({ steps: [set(flow, { applyStatus: '已通过' })] }),
  '/attend/leaveday/update': () => ({ body: { day: '01-14' } }),
  '/attend/rec/attendInByWifi': atWifi,
  '/attend/rec/attendOutByWifi': atWifi,
  '/attend/team/updateInOutTime': () => ({ body: { inTime: '08:00', outTime: '12:00' } }),
  '/attend/team/updateInOutTime2': () => ({
    body: { inTime: '08:00', outTime: '12:00', inTime2: '13:00', outTime2: '17:00' },
  }),
  '/cash/ac/create': () => ({ body: { acName: 'b' } }),
  '/cash/rec/create': ({ other }) => ({ body: { typeId: other } }),
  '/cash/rec/update': ({ other }) => ({ body: { typeId: other } }),
  '/center/my/updateMobile': ({ id }) => ({
    steps: [add(smsCode, { userId: id, mobile: '13900000001', codeHash: '', provenAt: time })],
  }),
  '/check/point/getInfoByNo': ({ id }) => ({ body: { pointNo: id } }),
  '/crm/agent/update': ({ other }) => ({ body: { pAgentId: other } }),
  '/crm/bindJxc/sendSmsForBind': inventory,
  '/crm/bindJxc/updateJxc': inventory,
  '/crm/bindWorkrept/sendSmsForBind': reports,
  '/crm/bindWorkrept/updateWorkrept': reports,
  '/crm/cus/claim': inPool,
  '/crm/cus/copyToJxc': () => ({ steps: [set(crmRecord, { jxcCusId: null })], body: { cusNo: 'b' } }),
  '/crm/cus/create': () => ({ body: { cusNo: 'b', cusName: 'b' } }),
  '/crm/cus/updateCusStatus': () => ({ steps: [set(crmRecord, { cusStatus: 'b' })] }),
  '/crm/cus/updateSales': ({ other }) => ({ body: { salesId: other } }),
  '/crm/lead/claim': inPool,
  '/crm/lead/create': () => ({ body: { cusName: 'b' } }),
  '/crm/lead/createFromExternal': () => ({ body: { cusName: 'b' } }),
  '/crm/marketActCus/create': ({ other }) => ({ body: { cusId: other } }),
  '/crm/marketActCus/delete': ({ id }) => ({ body: { actId: id } }),
  '/crm/remind/create': () => ({ body: { detail: 'b' } }),
  '/crm/remind/update': () => ({ body: { detail: 'b' } }),
  '/filing/file/create': () => ({ steps: [empty(cabinetItem)] }),
  '/filing/folder/updatePFolder': ({ other }) => ({ body: { pFolderId: other } }),
  '/forum/rec/getInfo': () => ({ body: { recId: helpPosts[0]!.recId } }),
  '/form/rec/update': () => ({ body: { creatorUserName: 'b' } }),
  '/jxc/quo/getInfoByGuid': () => ({ steps: [set(quotation, { ifApprove: 'Y' })] }),
  '/lend/lend/still': () => ({ steps: [set(lend, { lendStatus: '待归还' })] }),
  '/lend/lend/take': () => ({ steps: [set(lend, { lendStatus: '待出库' })] }),
  '/proj/task/setUnFinish': () => ({ steps: [set(projectTask, { ifFinish: 'Y' })] }),
  '/proj/taskFile/delete': ({ id }) => ({ body: { taskId: id } }),
  '/salary/mySalary/getItemInfo': sentPayslips,
  '/salary/teamSalary/create': ({ id }) => ({
    body: { userNameField: 'a', payAmtField: 'b', titles: ['a', 'b'], lines: [{ userId: id, cells: ['a', '1'] }] },
  }),
  '/salary/teamSalary/noticeAllNoRead': sentPayslips,
  '/salary/teamSalary/recallSendAll': sentPayslips,
  '/star/star/send': ({ other }) => ({ body: { receiverId: other } }),
  '/vip/charge/create': () => ({ body: { chargeAmt: 1 } }),
  '/vip/sale/addRecAmt': () => ({ steps: [set(sale, { totalAmt: '10' })] }),
  '/vip/sale/create': priced,
  '/vip/sale/update': priced,
  '/vip/sd/create': () => ({ steps: [set(sale, { ifSo: 'Y' }), set(saleLine, { ifSo: 'Y', sdId: null })] }),
  '/vip/team/updateCarousel': ({ id }) => ({ body: { carousel: JSON.stringify([{ imgFileId: id, prodId: id }]) } }),
  '/vip/team/updateProdListShow': () => ({ body: { prodListShow: '{"column":"1"}' } }),
  '/website/page/getInfo': () => ({ body: { pageId: articles[0]!.pageId } }),
  '/workrept/rept/create': () => ({ body: { reptDate: '2026年1月13日' } }),
}
