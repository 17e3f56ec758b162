import { and, asc, desc, eq, inArray, lt, ne, type SQL } from 'drizzle-orm'
import * as v from 'valibot'
import { initialValues, withFormulas, type FormRights } from '../../../rules/form'
import { parseDecimal } from '../../../rules/decimals'
import { parsePhone } from '../../../rules/phones'
import { fieldKind } from '../../../rules/definedFields'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { refuse, refuseAccess, refuseMistakes } from '../../calls/refusal'
import type { Database } from '../../database'
import { randomSharedRecordId } from '../../randomIds'
import { commentsOn, commentPaging, removeReactions } from '../../domain/comments'
import {
  answerColumn,
  countFound,
  readableFields,
  formAdministrator,
  formManager,
  formAndRecordRights,
  formVisitor,
  recordFilterFields,
  formRecordsMatching,
  recordVisitor,
  rightsOn,
  type CustomForm,
  type FormRecord,
} from '../../domain/form/records'
import { fieldValuesSchema, problemWith, refuseLongRecord } from '../../domain/definedFields'
import { requireFiles } from '../../domain/files'
import { summarizeRecords } from '../../domain/form/report'
import { collectRows } from '../../domain/longLists'
import { isInTeam } from '../../domain/members'
import { nextRecordNumber } from '../../domain/numbering'
import { formRecord } from '../../tables/form'
import { teamMember } from '../../tables/teams'

/** Records that match the filter. Callers without the right to read all records get only their own. */
export const getList = query(
  formVisitor,
  { ...recordFilterFields, ...fields.paging },
  async ({ db, record: form, ...visitor }, { page, rows, ...filter }) => {
    const found = await formRecordsMatching(db, form, visitor, filter)
    const parts = readRecords(db, found, rows, (page - 1) * rows)
    const records = await collectRows(parts, ({ fieldValues }) => fieldValues)
    const visibleFields = readableFields(form, rightsOn(form, visitor))
    const list = records.map(({ fieldValues, ...record }) => ({
      /** Values of the form's fields, each under the field's id. */
      ...(Object.fromEntries(visibleFields.map(({ fieldId }) => [fieldId, fieldValues[fieldId] ?? ''])) as {}),
      ...record,
    }))
    return { list, total: await countFound(db, form, visitor, filter, found) }
  },
)

const rowsAtOnce = 50

/**
 * Reads a list in parts, so that `collectRows` can stop when it gets too long: a single record may be as long as a
 * book.
 */
async function* readRecords(db: Database, found: SQL, rows: number, offset: number) {
  let last: FormRecord | undefined
  for (let left = rows; left > 0; left -= rowsAtOnce) {
    const wanted = Math.min(rowsAtOnce, left)
    const part: FormRecord[] = await db
      .select()
      .from(formRecord)
      .where(and(found, last && lt(formRecord.recNo, last.recNo)))
      .orderBy(desc(formRecord.recNo))
      .limit(wanted)
      .offset(last ? 0 : offset)
    yield part
    if (part.length < wanted) return
    last = part.at(-1)
  }
}

/** Pages for people outside the team use this name. */
export { getList as getPublicList }

/** Without the right to read the record, the reply only names its form, so that the page can explain this. */
export const getInfo = query(recordVisitor, commentPaging, async ({ db, record, ...visitor }, { beforeReplyId }) => {
  const { form, rights } = await formAndRecordRights(db, record, visitor)
  const { fieldValues, ...rest } = record
  if (!rights.mayRead) {
    const nothing = { recNo: 0, recStatus: '', creatorUserId: '', creatorUserName: '', createDate: '' }
    return { ...rest, ...nothing, valueList: [], replyList: [], rights }
  }
  return {
    ...rest,
    valueList: readableFields(form, rights).map(({ fieldId }) => ({ fieldId, value: fieldValues[fieldId] ?? '' })),
    replyList: await commentsOn(db, [record.recId], beforeReplyId),
    rights,
  }
})

const creatorUserName = fields.requiredText('提交人', 50)

/** The guard locks the form: otherwise, somebody could send two records at once to a form that takes one per person. */
export const create = command(
  formVisitor,
  { creatorUserName, valueList: fieldValuesSchema },
  async ({ db, record: form, ...visitor }, { creatorUserName, valueList }) => {
    const { formId, teamId, ifPostOnlyOne, recStatus } = form
    const rights = rightsOn(form, visitor)
    if (form.ifValue === 'N') refuse('今日已禁用，不能提交')
    if (!rights.mayCreate) refuse('您无权提交')
    if (ifPostOnlyOne === 'Y' && (await countOwn(db, formId, visitor.userId))) refuse('该今日只能提交一次')
    const recId = randomSharedRecordId()
    await db.insert(formRecord).values({
      recId,
      teamId,
      formId,
      recNo: await nextRecordNumber(db, form),
      creatorUserName,
      creatorUserId: visitor.userId,
      recStatus: recStatus.split(',')[0],
      fieldValues: await valuesFrom(db, form, rights, valueList),
    })
    return saved({ recId }, '提交成功')
  },
)

const countOwn = (db: Database, formId: string, userId: string) =>
  db.$count(formRecord, and(eq(formRecord.formId, formId), eq(formRecord.creatorUserId, userId)))

/** How many records of the form the caller has handed in. */
export const getRecQtyByUserId = query(formVisitor, {}, ({ db, record, userId }) => countOwn(db, record.formId, userId))

/** Which of these fields are filled in in any record of the form. */
export const getFilledFields = query(
  formAdministrator,
  { fieldIds: v.pipe(v.array(v.pipe(v.string(), v.maxLength(64))), v.maxLength(100, '内容项不能超过100个')) },
  async ({ db, record: { formId } }, { fieldIds }) => {
    const filled: string[] = []
    for (const fieldId of fieldIds) {
      const isFilled = and(eq(formRecord.formId, formId), ne(answerColumn({ fieldId }), ''))
      if ((await db.select({ recId: formRecord.recId }).from(formRecord).where(isFilled).limit(1)).length)
        filled.push(fieldId)
    }
    return filled
  },
)

/** Fields that are left out keep their values, so that a new status doesn't undo somebody else's edit. */
export const update = overwrite(
  recordVisitor,
  {
    recStatus: v.optional(fields.text('状态')),
    creatorUserName: v.optional(creatorUserName),
    valueList: v.optional(fieldValuesSchema),
    /** Sent by pages, but not needed: the record knows its form. */
    formId: fields.optionalId,
  },
  async ({ db, record, ...visitor }, { recStatus, creatorUserName, valueList }) => {
    const { form, rights } = await formAndRecordRights(db, record, visitor)
    const isOnlyStatus = !valueList && !creatorUserName
    if (isOnlyStatus ? !rights.manages : !rights.mayEdit) refuseAccess()
    const changed: Partial<FormRecord> = {}
    if (creatorUserName) changed.creatorUserName = creatorUserName
    if (valueList) {
      if (form.ifValue === 'N') refuse('今日已禁用，不能提交')
      changed.fieldValues = await valuesFrom(db, form, rights, valueList, record)
    }
    if (rights.manages && recStatus && recStatus !== record.recStatus) {
      if (!form.recStatus.split(',').includes(recStatus)) refuse('状态不存在，请重新选择')
      changed.recStatus = recStatus
    }
    if (Object.keys(changed).length) {
      await db.update(formRecord).set(changed).where(eq(formRecord.recId, record.recId))
    }
    return saved()
  },
)

/**
 * The record's new values; refuses missing and invalid ones. Ignores sent results of formulas and, unless the caller
 * manages the form, private fields.
 */
async function valuesFrom(
  db: Database,
  { teamId, fieldList }: CustomForm,
  { manages }: Pick<FormRights, 'manages'>,
  valueList: v.InferOutput<typeof fieldValuesSchema>,
  before?: FormRecord,
) {
  const values = { ...(before?.fieldValues ?? initialValues(fieldList)) }
  const files: string[] = []
  const mistakes: Record<string, string> = {}
  for (const field of fieldList) {
    const { fieldId } = field
    const kind = fieldKind(field)
    if (kind === 'formula' || (field.ifPrivate === 'Y' && !manages)) continue
    const sent = valueList.find((one) => one.fieldId === fieldId)
    if (!sent && !before && field.ifRequire === 'Y') refuse('今日的内容项刚刚修改过，请补填后再提交', 'fieldList')
    const former = before?.fieldValues[fieldId]
    const value = sent?.value ?? former ?? ''
    const problem = problemWith(field, value, { before: former })
    if (problem) mistakes[fieldId] = problem
    if (kind === 'file' && value && value !== former) files.push(value)
    values[fieldId] = kind === 'phone' ? parsePhone(value) : (kind === 'number' && parseDecimal(value, 10)) || value
  }
  refuseMistakes(mistakes)
  refuseLongRecord(values)
  await requireFiles(db, teamId, files)
  return withFormulas(fieldList, values)
}

/** Report on the records that match the filter, without private fields unless the caller may see them. */
export const getReport = query(formVisitor, recordFilterFields, async ({ db, record: form, ...visitor }, filter) =>
  summarizeRecords(
    db,
    form,
    readableFields(form, rightsOn(form, visitor)),
    await formRecordsMatching(db, form, visitor, filter),
  ),
)

/** Members who handed in the records that match the filter. */
export const getCreateUserList = query(
  formManager,
  recordFilterFields,
  async ({ db, record: form, member }, filter) => {
    const found = await formRecordsMatching(db, form, { userId: member.userId, member }, filter)
    const creators = db.select({ userId: formRecord.creatorUserId }).from(formRecord).where(found)
    const list = await db
      .select({ userId: teamMember.userId, userName: teamMember.userName })
      .from(teamMember)
      .where(and(isInTeam(form.teamId), inArray(teamMember.userId, creators)))
      .orderBy(asc(teamMember.yjm), asc(teamMember.userId))
    return { list }
  },
)

const remove = command(recordVisitor, {}, async ({ db, record, ...visitor }) => {
  const { rights } = await formAndRecordRights(db, record, visitor)
  if (!rights.manages) refuseAccess()
  await db.delete(formRecord).where(eq(formRecord.recId, record.recId))
  await removeReactions(db, record.recId)
  return deleted()
})
export { remove as delete }
