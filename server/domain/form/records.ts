import { and, eq, sql, type SQL } from 'drizzle-orm'
import * as v from 'valibot'
import { formRights, type FormField, type FormRights } from '../../../rules/form'
import { parseDecimal } from '../../../rules/decimals'
import { fieldKind } from '../../../rules/definedFields'
import * as fields from '../../calls/fields'
import { anyoneWithLinkTo, stricterGuard, recordGuard, type Member } from '../../calls/guards'
import { refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { searchLongTexts } from '../../database/longTexts'
import { contains } from '../../database/sqlText'
import { customForm, formRecord } from '../../tables/form'
import { documentTotal } from '../../tables/totals'
import { fieldFiltersSchema } from '../definedFields'
import { totalOfDocuments } from '../documentTotals'

export type CustomForm = typeof customForm.$inferSelect
export type FormRecord = typeof formRecord.$inferSelect

/** A person who opened a link, with their membership if they are or were in the team. */
export interface Visitor {
  userId: string
  member: Member | null
}

export const rightsOn = (form: CustomForm, { userId, member }: Visitor) =>
  formRights(
    { ...form, dataAdminerId: form.dataAdminerId ?? '' },
    { userId, role: member?.ifValue === 'Y' ? member.role : undefined },
  )

/**
 * Guard that lets in anyone with a link to the form, member or not. The endpoint must check the visitor's rights
 * (`rightsOn`).
 */
export const formVisitor = anyoneWithLinkTo(customForm, 'formId')
/**
 * Guard that lets in anyone with a link to the record, member or not. The endpoint must check the visitor's rights
 * (`formAndRecordRights`).
 */
export const recordVisitor = anyoneWithLinkTo(formRecord, 'recId')

/** Guard that admits members who may change the form itself. */
export const formAdministrator = stricterGuard(
  recordGuard(customForm, 'formId'),
  'administrator of the form',
  ({ record, member }) => rightsOn(record, { userId: member.userId, member }).administers,
)
/**
 * Guard that admits members who may change and delete all records of the form, even if they may not change the form
 * itself.
 */
export const formManager = stricterGuard(
  recordGuard(customForm, 'formId'),
  'manager of the form',
  ({ record, member }) => rightsOn(record, { userId: member.userId, member }).manages,
)

/** The form of a record, and what the visitor may do with the record. */
export async function formAndRecordRights(db: Database, record: FormRecord, visitor: Visitor) {
  const [form] = await db.select().from(customForm).where(eq(customForm.formId, record.formId))
  if (!form) refuseGone()
  const rights = rightsOn(form, visitor)
  const isOwn = record.creatorUserId === visitor.userId
  return {
    form,
    rights: {
      ...rights,
      mayRead: rights.mayRead || isOwn,
      mayEdit: rights.manages || (isOwn && rights.mayCreate && form.ifEnableCreatorEdit === 'Y'),
    },
  }
}

/** The fields whose values this visitor may see. */
export const readableFields = ({ fieldList }: CustomForm, { seesPrivate }: Pick<FormRights, 'seesPrivate'>) =>
  fieldList.filter(({ ifPrivate }) => seesPrivate || ifPrivate === 'N')

const searched = fields.text('搜索内容')

/** Filter for the records of a form, for lists, reports and notices. */
export const recordFilterFields = {
  creatorUserId: fields.optionalId,
  /** Part of the name of the person who filled in the form. */
  creatorUserName: searched,
  recStatus: searched,
  customFieldFilter: fieldFiltersSchema(v.pipe(v.string(), v.maxLength(64))),
}
type Filter = v.InferOutput<v.ObjectSchema<typeof recordFilterFields, undefined>>

/** Condition for the records that match the filter and that the visitor may read. */
export async function formRecordsMatching(
  db: Database,
  form: CustomForm,
  visitor: Visitor,
  filter: Filter,
): Promise<SQL> {
  const records = and(eq(formRecord.formId, form.formId), narrowedTo(form, visitor, filter))!
  const matches = answersMatching(form, visitor, filter)
  return matches ? searchLongTexts(db, formRecord.recId, records, matches) : records
}

/**
 * Counts the records that match `filterCondition`, the condition from `formRecordsMatching`. Without a filter, the
 * stored total is enough.
 */
export const countFound = async (
  db: Database,
  form: CustomForm,
  visitor: Visitor,
  filter: Filter,
  filterCondition: SQL,
) =>
  narrowedTo(form, visitor, filter) || answersMatching(form, visitor, filter)
    ? db.$count(formRecord, filterCondition)
    : (await totalOfDocuments(db, form, 'form_record', eq(documentTotal.ownerId, form.formId))).qty

const narrowedTo = (
  form: CustomForm,
  visitor: Visitor,
  { creatorUserId, creatorUserName, recStatus }: Omit<Filter, 'customFieldFilter'>,
) =>
  and(
    rightsOn(form, visitor).mayRead ? undefined : eq(formRecord.creatorUserId, visitor.userId),
    creatorUserId ? eq(formRecord.creatorUserId, creatorUserId) : undefined,
    contains(creatorUserName, formRecord.creatorUserName),
    recStatus ? eq(formRecord.recStatus, recStatus) : undefined,
  )

function answersMatching(form: CustomForm, visitor: Visitor, { customFieldFilter }: Pick<Filter, 'customFieldFilter'>) {
  const seen = readableFields(form, rightsOn(form, visitor))
  return and(
    ...customFieldFilter.map(({ fieldId, value }) => {
      const field = seen.find((one) => one.fieldId === fieldId)
      // Finds nothing if a colleague has removed the field since this page was opened.
      return value ? (field ? holds(field, value) : sql`false`) : undefined
    }),
  )
}

export const answerColumn = ({ fieldId }: Pick<FormField, 'fieldId'>) =>
  sql<string>`coalesce(${formRecord.fieldValues} ->> ${fieldId}::text, '')`

function holds(field: FormField, value: string) {
  const kind = fieldKind(field)
  if (kind === 'choices') return sql`${value} = any(string_to_array(${answerColumn(field)}, ','))`
  if (kind === 'choice' || kind === 'date') return sql`${answerColumn(field)} = ${value}`
  // Numbers are stored in one format, however they were typed.
  if (kind === 'number') return sql`${answerColumn(field)} = ${parseDecimal(value, 10) ?? value}`
  return contains(value, answerColumn(field))
}
