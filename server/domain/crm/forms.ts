import { and, eq, inArray, ne, or, sql } from 'drizzle-orm'
import * as v from 'valibot'
import type { RecordKind } from '../../../rules/crm'
import { bracketVariants } from '../../../rules/names'
import { withoutBlanks } from '../../../rules/searching'
import { Answer, Question, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import type { Team } from '../../calls/guards'
import { refuse, refuseMistakes } from '../../calls/refusal'
import type { Database } from '../../database'
import { equalsWithBlanks } from '../../database/sqlText'
import { crmRecord, type CrmRecord } from '../../tables/crm'
import { dictionaryEntry } from '../../tables/dictionary'
import { customFields, builtInFieldsWithSettings } from './fields'
import { assignRecords, recordKindOf, addClaims, requirePool } from './owners'
import { problemWith, refuseLongRecord } from '../definedFields'
import { requireMember } from '../members'

const mobile = v.pipe(
  fields.phone('手机'),
  v.check((typed) => !typed || /^1\d{10}$/.test(typed), '手机号只能是以1开头的11位数字'),
)
const degrees = (label: string, most: number) =>
  v.pipe(
    fields.rounded(label, 6),
    fields.decimal(label, 6, '120.1547'),
    v.check((value) => Math.abs(Number(value)) <= most, `${label}不正确`),
  )

/** Fields that identify a lead or customer. */
export const identifyingFields = {
  cusNo: fields.text('编号', 50),
  cusName: fields.text('名称', 100),
  manName: fields.text('联系人', 50),
  mobile: fields.phone('手机'),
  tel: fields.phone('座机'),
}
type Identity = Partial<Record<keyof typeof identifyingFields, string>>

/** Fields about a person or company. People outside the team may fill them in, too, when a member invites them. */
const person = {
  cusName: fields.requiredText('名称', 100),
  manName: identifyingFields.manName,
  mobile,
  tel: identifyingFields.tel,
  sex: v.optional(v.picklist(['', '男', '女'], '请选择性别'), ''),
  birthDate: fields.optionalDate('出生年月'),
  idCardNo: fields.text('身份证号', 50),
  region: fields.text('地区', 100),
  address: fields.text('地址', 500),
  gpsJd: v.optional(degrees('经度', 180), ''),
  gpsWd: v.optional(degrees('纬度', 90), ''),
  comeFrom: fields.text('来源', 200),
  remark: fields.text('备注', 5000),
}
const content = {
  ...person,
  cusStatus: fields.text('状态'),
  tag: fields.text('标签', 5000),
  level: fields.text('级别'),
  companyKey: fields.text('企业标识'),
}

/** Makes all fields optional: forms send only the fields that they show, and the others stay as they are. */
const partly = <F extends v.ObjectEntries>(entries: F) => v.partial(v.object(entries)).entries

const valueList = v.optional(
  v.pipe(
    v.array(v.object({ fieldId: fields.id, value: fields.text('自定义字段', 5000) }), '自定义字段不正确'),
    v.maxLength(200, '自定义字段太多'),
  ),
  [],
)
const answers = { valueList, ifCheckRepeat: fields.yesNoOrBoth }

/** Fields of the form in which people outside the team enter a lead. */
export const fieldsForOutsiders = { ...partly(person), ...answers }
export const recordFields = {
  ...partly(content),
  ...answers,
  cusNo: v.optional(fields.text('编号', 50).wrapped),
  salesId: fields.optionalId,
}

interface Form extends Partial<{ [Name in keyof typeof content]: v.InferOutput<(typeof content)[Name]> }> {
  cusNo?: string
  salesId?: string
  valueList: { fieldId: string; value: string }[]
  ifCheckRepeat: string
}

/**
 * Refuses names that are missing in the team's list, such as a deleted tag. A record may keep the names that it had
 * before: callers leave them out of `names`.
 */
async function requireListed(
  db: Database,
  { teamId }: Team,
  list: string,
  noun: string,
  names: string[],
  field: string,
) {
  if (!names.length) return
  const listed = and(eq(dictionaryEntry.teamId, teamId), eq(dictionaryEntry.list, list))
  const found = await db
    .select({ name: dictionaryEntry.name })
    .from(dictionaryEntry)
    .where(and(listed, inArray(dictionaryEntry.name, names)))
    .for('share')
  const missing = names.find((name) => !found.some((entry) => entry.name === name))
  if (missing) refuse(`${noun}“${missing}”已被修改或删除，请重新选择`, field)
}

const splitTags = (tag: string) => [...new Set(tag.split(',').filter(Boolean))]

/** Checks status, tags and level against the team's lists, and returns them as the table stores them. */
export async function requireListedValues(
  db: Database,
  team: Team,
  { cusStatus, tag, level }: Pick<Form, 'cusStatus' | 'tag' | 'level'>,
  before?: CrmRecord,
) {
  const tags = tag === undefined ? undefined : splitTags(tag)
  const changed = (value: string | undefined, former?: string) => (value && value !== former ? [value] : [])
  const newTags = tags?.filter((name) => !before?.tags.includes(name)) ?? []
  await requireListed(db, team, 'crm/cusstatus', '状态', changed(cusStatus, before?.cusStatus), 'cusStatus')
  await requireListed(db, team, 'crm/custag', '标签', newTags, 'tag')
  await requireListed(db, team, 'crm/cuslevel', '级别', changed(level, before?.level), 'level')
  return { cusStatus, tags, level }
}

/** Checks a form's values, and returns them as the table stores them. */
async function asRow(db: Database, team: Team, kind: RecordKind, form: Form, before?: CrmRecord) {
  const mistakes: Record<string, string> = {}
  for (const { fieldId, fieldName, ifRequire } of builtInFieldsWithSettings(team, kind)) {
    // Forms send the salesperson's id instead of the name, and no agent.
    if (fieldId === 'salesName' || fieldId === 'agentName') continue
    const name = fieldId === 'birthdate' ? 'birthDate' : fieldId
    if (ifRequire === 'Y' && form[name] === '') mistakes[name] = `请填写${fieldName}`
  }
  const definitions = await customFields(db, team.teamId, kind)
  const customValues = { ...before?.customValues }
  for (const { fieldId, value } of form.valueList) {
    const definition = definitions.find((field) => field.fieldId === fieldId)
    if (!definition) continue
    const problem = problemWith(definition, value, { before: before?.customValues[fieldId] })
    if (problem) mistakes[fieldId] = problem
    customValues[fieldId] = value
  }
  refuseMistakes(mistakes)
  refuseLongRecord(customValues)
  const {
    birthDate,
    gpsJd,
    gpsWd,
    valueList: _,
    ifCheckRepeat: __,
    salesId: ___,
    cusStatus,
    tag,
    level,
    ...rest
  } = form
  const orNull = (value?: string) => (value === undefined ? undefined : value || null)
  const hasPlace = gpsJd && gpsWd
  return {
    ...rest,
    ...(await requireListedValues(db, team, { cusStatus, tag, level }, before)),
    customValues,
    birthdate: orNull(birthDate),
    ...(gpsJd !== undefined && { gpsJd: hasPlace ? gpsJd : null, gpsWd: hasPlace ? gpsWd : null }),
  }
}

/** Fields by which duplicates are found. A contact's name isn't among them: many people share one. */
const comparedFields = ['cusNo', 'cusName', 'mobile', 'tel'] as const

/**
 * Makes names and phone numbers comparable, whatever blanks and hyphens they have. But the numbers in a name must be equal:
 * "滨江31-201" isn't "滨江3-1201".
 */
function comparable(name: keyof Identity, value: string) {
  if (name === 'cusNo') return value
  return withoutBlanks(value) + (name === 'cusName' ? value.match(/\d+/g) : '')
}

/**
 * Returns those of the sent values that another lead (or customer) already has. Never returns other values of that
 * record: otherwise, people could find out a customer's phone number by entering the name.
 */
export async function findDuplicateValues(
  db: Database,
  { teamId }: Team,
  kind: RecordKind,
  sent: Identity,
  ownId = '0',
) {
  const known = comparedFields.filter((name) => sent[name] && (name !== 'cusNo' || kind === 'cus'))
  if (!known.length) return undefined
  const found = await db
    .select({
      cusNo: crmRecord.cusNo,
      cusName: crmRecord.cusName,
      manName: crmRecord.manName,
      mobile: crmRecord.mobile,
      tel: crmRecord.tel,
    })
    .from(crmRecord)
    .where(
      and(
        eq(crmRecord.teamId, teamId),
        eq(crmRecord.ifCus, kind === 'cus' ? 'Y' : 'N'),
        ne(crmRecord.cusId, ownId),
        or(
          ...known.flatMap((name) =>
            name === 'cusNo'
              ? inArray(crmRecord.cusNo, bracketVariants(sent.cusNo!))
              : bracketVariants(withoutBlanks(sent[name]!)).map((value) => equalsWithBlanks(crmRecord[name], value)),
          ),
        ),
      ),
    )
    .limit(100)
  const isShared = (name: keyof Identity, other: Required<Identity>) =>
    !!sent[name] && bracketVariants(comparable(name, sent[name])).includes(comparable(name, other[name]))
  const duplicates = found.filter((other) => known.some((name) => isShared(name, other)))
  const names = Object.keys(identifyingFields) as (keyof Identity)[]
  const repeated = names.filter((name) => duplicates.some((other) => isShared(name, other)))
  return repeated.length ? (Object.fromEntries(repeated.map((name) => [name, sent[name]])) as Identity) : undefined
}

/** Result of saving: the record's id or, if nothing was saved, the values that another record also has. */
type Outcome = Identity & { cusId?: string }
const duplicateQuestion = (duplicate: Identity, kind: RecordKind) =>
  new Question<Outcome>(duplicate, kind === 'cus' ? '信息重复' : '线索信息重复')

/**
 * Returns a question with the sent values that another lead (or customer) already has, or an empty answer if there are
 * none.
 */
export async function askAboutDuplicate(db: Database, team: Team, kind: RecordKind, sent: Identity) {
  const duplicate = await findDuplicateValues(db, team, kind, sent)
  return duplicate ? duplicateQuestion(duplicate, kind) : new Answer<Outcome>({})
}

interface Origin {
  ifPublic: 'Y' | 'N'
  creatorId: string
  inviterId?: string
  agentId?: string
}

/**
 * Saves a new lead or customer and returns its id. If another one has the same number, name or phone, saves nothing and
 * returns a question, unless the form has `ifCheckRepeat` "N".
 */
export async function createRecord(db: Database, team: Team, kind: RecordKind, form: Form, origin: Origin) {
  if (!form.cusName) refuse('请输入名称', 'cusName')
  if (kind === 'cus' && !form.cusNo) refuse('请输入编号', 'cusNo')
  const isPublic = origin.ifPublic === 'Y'
  const salesId = isPublic ? null : (form.salesId ?? origin.creatorId)
  if (isPublic) requirePool(team, kind)
  if (salesId) await requireMember(db, team, salesId)
  const { cusName = '', ...row } = await asRow(db, team, kind, form)

  // Checks after this search would let people outside the team find out phone numbers without a limit: refused calls
  // don't count.
  const duplicate = form.ifCheckRepeat === 'N' ? undefined : await findDuplicateValues(db, team, kind, form)
  if (duplicate) return duplicateQuestion(duplicate, kind)

  const [created] = await db
    .insert(crmRecord)
    .values({ ...row, ...origin, cusName, salesId, teamId: team.teamId, ifCus: kind === 'cus' ? 'Y' : 'N' })
    .returning({ cusId: crmRecord.cusId })
  if (salesId) await addClaims(db, team, [created!.cusId], salesId)
  return saved<Outcome>(created!)
}

/**
 * Saves changes of a lead or customer. Like `createRecord`, returns a question instead if another one has the same
 * number, name or phone.
 */
export async function updateRecord(db: Database, team: Team, record: CrmRecord, form: Form) {
  const kind = recordKindOf(record)
  const changed = Object.fromEntries(
    Object.entries(form).filter(([name, value]) => value !== record[name as keyof CrmRecord]),
  ) as Identity
  const duplicate =
    form.ifCheckRepeat === 'N' ? undefined : await findDuplicateValues(db, team, kind, changed, record.cusId)
  if (duplicate) return duplicateQuestion(duplicate, kind)

  const row = await asRow(db, team, kind, form, record)
  const isMoved = row.cusStatus !== undefined && row.cusStatus !== record.cusStatus
  await db
    .update(crmRecord)
    .set({ ...row, ...(isMoved && { statusSince: sql`current_date` }) })
    .where(eq(crmRecord.cusId, record.cusId))
  // Records in the public pool get a salesperson only by being claimed or assigned, not by this form.
  if (form.salesId && record.ifPublic === 'N') await assignRecords(db, team, [record], form.salesId)
  return saved<Outcome>({ cusId: record.cusId })
}
