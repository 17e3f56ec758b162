import { and, asc, between, desc, eq, getTableColumns, inArray, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { alias, type PgColumn } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import { contains, lowerCaseContains, orEmpty } from '../../database/sqlText'
import { isOnPage } from '../../database/paging'
import { hasPublicPool } from './owners'
import { fieldFiltersSchema } from '../definedFields'
import * as fields from '../../calls/fields'
import { anyMember, isSupervisor, stricterGuard, recordGuard, recordsGuard, type Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { rowsContaining, searchLongTexts } from '../../database/longTexts'
import { crmFocus, crmRecord, type CrmRecord } from '../../tables/crm'
import { dictionaryEntry } from '../../tables/dictionary'
import { crmAgent } from '../../tables/crmDeals'
import { account } from '../../tables/people'
import { teamMember } from '../../tables/teams'
import { crmLatestAct, crmTotal } from '../../tables/totals'

/** Leads and customers either belong to a salesperson who has claimed them, or are in the public pool. */
type RecordScope = 'claim' | 'public'

/**
 * Condition for the records and the work of people whom a member may see: supervisors see everybody's, others their own
 * and those of colleagues to whom the administrator has given them access. Callers must also limit the query to the
 * team.
 */
export const isOfVisibleMember = (membership: Membership, person: SQLWrapper): SQL =>
  isSupervisor(membership) ? sql`true` : inArray(person, visibleUserIds(membership))
export const maySeeWorkOf = (membership: Membership, userId: string) =>
  isSupervisor(membership) || visibleUserIds(membership).includes(userId)
const visibleUserIds = ({ member }: Membership) => [member.userId, ...member.permitUserIds]

/** A table that `visibleTo` can filter: the records themselves, or their totals. */
type Placed = Record<'teamId' | 'salesId' | 'ifCus' | 'ifPublic', PgColumn>

/**
 * Condition for the leads and customers that a member may see. They belong to salespeople whose work the member may see
 * ("claim"), or are in a public pool that the team has switched on ("public"). `scope` selects one of these groups.
 * Every list, count, search and single record uses this.
 */
export function visibleTo({ team, member }: Membership, scope?: RecordScope | '', table: Placed = crmRecord): SQL {
  const openPools = [
    ...(hasPublicPool(team, 'cus') ? ['Y' as const] : []),
    ...(hasPublicPool(team, 'lead') ? ['N' as const] : []),
  ]
  const claimed = and(eq(table.ifPublic, 'N'), isOfVisibleMember({ team, member }, table.salesId))
  const pooled = and(eq(table.ifPublic, 'Y'), openPools.length ? inArray(table.ifCus, openPools) : sql`false`)
  const seen = scope === 'claim' ? claimed : scope === 'public' ? pooled : or(claimed, pooled)
  return and(eq(table.teamId, team.teamId), seen)!
}

const mayEdit = (membership: Membership, { salesId }: Pick<CrmRecord, 'salesId'>) =>
  isSupervisor(membership) || salesId === membership.member.userId

export const maySeeRecord = async (db: Database, membership: Membership, { cusId }: Pick<CrmRecord, 'cusId'>) =>
  (await db.$count(crmRecord, and(eq(crmRecord.cusId, cusId), visibleTo(membership)))) > 0

/** Admits members who see the lead or customer. */
export const recordReader = stricterGuard(
  recordGuard(crmRecord, 'cusId'),
  'member who sees the record',
  ({ record, ...membership }, db) => maySeeRecord(db, membership, record),
)

/** Admits supervisors and the record's salesperson, but not a former one who still has the form open. */
export const recordEditor = stricterGuard(
  recordGuard(crmRecord, 'cusId'),
  'salesperson of the record',
  ({ record, ...membership }) => mayEdit(membership, record),
)

/** Admits supervisors, and members who are the salesperson of all these records. */
export const recordsEditor = stricterGuard(
  recordsGuard(crmRecord, 'cusIds', anyMember, { column: crmRecord.cusId }),
  'salesperson of the records',
  ({ records, ...membership }) => records.every((record) => mayEdit(membership, record)),
)

/**
 * Guard for forms in which people choose a lead or customer: if none is chosen, the message asks for it. Admits all
 * members of the team: callers must check whether they see the record.
 */
export const chosenRecordGuard = {
  ...recordGuard(crmRecord, 'cusId'),
  fields: { cusId: fields.chosenId('请选择客户') },
}

const creatorAccount = alias(account, 'creator_account')
const creatorMember = alias(teamMember, 'creator_member')

const selectRecords = (db: Database, { member }: Pick<Membership, 'member'>) => {
  const { tags, customValues, statusSince, ownedSince, birthday, searchText, inviterId, leadCreatorId, ...columns } =
    getTableColumns(crmRecord)
  return db
    .select({
      ...columns,
      salesId: orEmpty(columns.salesId),
      agentId: orEmpty(columns.agentId),
      jxcCusId: orEmpty(columns.jxcCusId),
      birthdate: orEmpty(columns.birthdate),
      gpsJd: orEmpty(columns.gpsJd),
      gpsWd: orEmpty(columns.gpsWd),
      lastActType: crmLatestAct.lastActType,
      lastActDate: orEmpty(crmLatestAct.lastActDate),
      lastActDetail: crmLatestAct.lastActDetail,
      tag: sql<string>`array_to_string(${tags}, ',')`,
      salesName: orEmpty(teamMember.userName),
      agentName: orEmpty(crmAgent.agentName),
      // The creator may be somebody from outside the team who filled in an invitation: they only have the name of their
      // account.
      creatorName: sql<string>`coalesce(${creatorMember.userName}, ${creatorAccount.userName}, '')`,
      ifFocus: sql<'Y' | 'N'>`case when ${crmFocus.userId} is null then 'N' else 'Y' end`,
    })
    .from(crmRecord)
    .innerJoin(crmLatestAct, and(eq(crmLatestAct.cusId, crmRecord.cusId), eq(crmLatestAct.teamId, crmRecord.teamId)))
    .leftJoin(teamMember, and(eq(teamMember.teamId, crmRecord.teamId), eq(teamMember.userId, crmRecord.salesId)))
    .leftJoin(
      creatorMember,
      and(eq(creatorMember.teamId, crmRecord.teamId), eq(creatorMember.userId, crmRecord.creatorId)),
    )
    .leftJoin(creatorAccount, eq(creatorAccount.userId, crmRecord.creatorId))
    .leftJoin(crmAgent, eq(crmAgent.agentId, crmRecord.agentId))
    .leftJoin(crmFocus, and(eq(crmFocus.cusId, crmRecord.cusId), eq(crmFocus.userId, member.userId)))
    .$dynamic()
}

export async function readRecord(
  db: Database,
  membership: Membership,
  { cusId, teamId, cusStatus, customValues }: CrmRecord,
) {
  const [record] = await selectRecords(db, membership).where(eq(crmRecord.cusId, cusId))
  const isItsStatus = and(
    eq(dictionaryEntry.teamId, teamId),
    eq(dictionaryEntry.list, 'crm/cusstatus'),
    eq(dictionaryEntry.name, cusStatus),
  )
  const [status] = await db.select({ details: dictionaryEntry.details }).from(dictionaryEntry).where(isItsStatus)
  return {
    ...record!,
    /** The same as `birthdate`, under the name that forms use. */
    birthDate: record!.birthdate,
    sysStatus: status?.details.sysStatus ?? '',
    valueList: Object.entries(customValues).map(([fieldId, value]) => ({ fieldId, value })),
    ifEdit: mayEdit(membership, record!) ? ('Y' as const) : ('N' as const),
  }
}

/** Filters that search for a part of the text in the field of the same name. */
const textFilters = {
  cusName: crmRecord.cusName,
  manName: crmRecord.manName,
  mobile: crmRecord.mobile,
  tel: crmRecord.tel,
  sex: crmRecord.sex,
  idCardNo: crmRecord.idCardNo,
  region: sql`replace(${crmRecord.region}, ',', '')`,
  address: crmRecord.address,
  comeFrom: crmRecord.comeFrom,
  agentName: sql`(select ${crmAgent.agentName} from ${crmAgent} where ${crmAgent.agentId} = ${crmRecord.agentId})`,
}
type TextFilter = keyof typeof textFilters

const searched = fields.text('搜索内容')

export const recordFilters = {
  ifPublic: v.optional(v.picklist(['', 'claim', 'public'], '公海条件不正确'), ''),
  keyword: searched,
  startDate: fields.optionalDate('开始日期'),
  endDate: fields.optionalDate('结束日期'),
  ifFocus: fields.yesNoOrBoth,
  /** Only records without a follow-up for this many days. */
  noActDay: v.optional(v.union([v.literal(''), fields.wholeNumber('天数', 1, 3650)]), ''),
  salesId: fields.optionalId,
  agentId: fields.optionalId,
  cusStatus: searched,
  tag: searched,
  level: searched,
  remark: searched,
  customFieldFilter: fieldFiltersSchema(fields.id),
  /** "Y" finds only records with a position on the map. */
  ifLocated: fields.yesNoOrBoth,
  /** Only records near a position, in a square that reaches `metres` to each side. */
  around: v.optional(
    v.object({
      gpsJd: fields.degrees('经度', 180),
      gpsWd: fields.degrees('纬度', 90),
      metres: fields.wholeNumber('距离', 1),
    }),
  ),
  ...(Object.fromEntries(Object.keys(textFilters).map((name) => [name, searched])) as Record<
    TextFilter,
    typeof searched
  >),
  /** Blanks and commas are ignored: pages put blanks between the parts of a region, records commas. */
  region: v.pipe(
    searched,
    v.transform((typed) => typed.replace(/[\s,，]/g, '')),
  ),
}
type RecordFilters = { [Name in keyof typeof recordFilters]?: v.InferOutput<(typeof recordFilters)[Name]> }
/** Filters by columns without long texts. */
type QuickFilters = Omit<RecordFilters, 'remark' | 'customFieldFilter'>

export const recordSortParams = {
  sort: v.optional(v.picklist(['', 'createDate', 'lastActDate'], '排序不正确'), ''),
  order: v.optional(v.picklist(['', 'asc', 'desc'], '排序不正确'), ''),
}

/**
 * Condition for the records that match the filters and that the member sees: customers (`ifCus` "Y"), leads ("N"), or
 * both.
 */
export const recordsMatching = (membership: Membership, ifCus: 'Y' | 'N' | undefined, asked: QuickFilters) =>
  and(visibleTo(membership, asked.ifPublic), ifCus && eq(crmRecord.ifCus, ifCus), narrowedTo(membership, asked))

function narrowedTo(membership: Membership, asked: QuickFilters) {
  const { keyword, startDate, endDate, noActDay, salesId, agentId, cusStatus, tag, level } = asked
  const { createDate, searchText, cusNo, cusName, manName, mobile, tel } = crmRecord
  return and(
    // `searchText` quickly excludes most records. But it also matches digits that begin in one field and end in the next.
    lowerCaseContains(keyword, searchText),
    contains(keyword, cusNo, cusName, manName, mobile, tel),
    startDate ? sql`${createDate} >= ${startDate}::date` : undefined,
    endDate ? sql`${createDate} < ${endDate}::date + 1` : undefined,
    asked.ifFocus === 'Y'
      ? sql`exists (select from ${crmFocus} where ${crmFocus.cusId} = ${crmRecord.cusId}
          and ${crmFocus.userId} = ${membership.member.userId})`
      : undefined,
    noActDay
      ? sql`exists (select from ${crmLatestAct} where ${crmLatestAct.cusId} = ${crmRecord.cusId}
          and coalesce(${crmLatestAct.lastActDate}, ${createDate}::date) <= current_date - ${Number(noActDay)}::int)`
      : undefined,
    salesId ? eq(crmRecord.salesId, salesId) : undefined,
    agentId ? eq(crmRecord.agentId, agentId) : undefined,
    cusStatus ? eq(crmRecord.cusStatus, cusStatus) : undefined,
    tag ? sql`${tag} = any(${crmRecord.tags})` : undefined,
    level ? eq(crmRecord.level, level) : undefined,
    asked.ifLocated === 'Y' ? sql`${crmRecord.gpsJd} is not null` : undefined,
    asked.around && isAround(asked.around),
    ...Object.entries(textFilters).map(([name, column]) => {
      const part = asked[name as TextFilter]
      return contains(part, column)
    }),
  )
}

const customValuesMatching = (customFieldFilter: RecordFilters['customFieldFilter'] = []) =>
  and(
    ...customFieldFilter.map(({ fieldId, value }) =>
      contains(value, sql`${crmRecord.customValues} ->> ${fieldId}::text`),
    ),
  )

/** Metres in one degree of latitude, rounded down: a search area may be slightly too large, but never too small. */
const metresOfDegree = 111_000

/** Condition for the leads and customers near a position, in a square that reaches `metres` to each side. */
export function isAround({ gpsJd, gpsWd, metres }: { gpsJd: number; gpsWd: number; metres: number }) {
  const [north, east] = [metres / metresOfDegree, metres / metresOfDegree / Math.cos((gpsWd * Math.PI) / 180)]
  return and(
    between(crmRecord.gpsWd, String(gpsWd - north), String(gpsWd + north)),
    between(crmRecord.gpsJd, String(gpsJd - east), String(gpsJd + east)),
  )
}

/** Order of leads and customers. When sorted by last follow-up, records without a follow-up count as the oldest. */
const sorted = (sort: string, order: string) => {
  const towards = order === 'asc' ? asc : desc
  if (sort !== 'lastActDate') return [towards(crmRecord.createDate), towards(crmRecord.cusId)]
  const { lastActDate } = crmLatestAct
  return [
    order === 'asc' ? sql`${lastActDate} asc nulls first` : sql`${lastActDate} desc nulls last`,
    towards(crmRecord.cusId),
  ]
}

type Asked = RecordFilters & { sort?: string; order?: string; page: number; rows: number }

/** A page of the records that match, by default the newest first, with the number of all. */
export async function pageOfRecords(
  db: Database,
  membership: Membership,
  ifCus: 'Y' | 'N' | undefined,
  { sort = '', order = '', page, rows, remark, customFieldFilter, ...wanted }: Asked,
) {
  const among = recordsMatching(membership, ifCus, wanted)!
  const records = await rowsContaining(db, crmRecord.cusId, among, remark, crmRecord.remark)
  const inOwnFields = customValuesMatching(customFieldFilter)
  const matches = inOwnFields ? await searchLongTexts(db, crmRecord.cusId, records, inOwnFields) : records
  const inOrder = sorted(sort, order)
  const selected = selectRecords(db, membership).orderBy(...inOrder)
  // `isOnPage` can't sort by the date of the last follow-up, because that is in a joined table.
  const list = await (sort === 'lastActDate'
    ? selected
        .where(matches)
        .limit(rows)
        .offset((page - 1) * rows)
    : selected.where(isOnPage(db, crmRecord.cusId, matches, inOrder, { page, rows })))
  const total =
    remark || inOwnFields || narrowedTo(membership, wanted)
      ? await db.$count(crmRecord, matches)
      : await countAll(db, membership, ifCus, wanted.ifPublic)
  return { list, total }
}

async function countAll(db: Database, membership: Membership, ifCus?: 'Y' | 'N', place?: RecordScope | '') {
  const isOfKind = and(eq(crmTotal.list, ''), ifCus && eq(crmTotal.ifCus, ifCus))
  const [counted] = await db
    .select({ qty: sql<number>`coalesce(sum(${crmTotal.qty}), 0)::int` })
    .from(crmTotal)
    .where(and(visibleTo(membership, place, crmTotal), isOfKind))
  return counted!.qty
}
