import { and, asc, desc, eq, inArray, max } from 'drizzle-orm'
import * as v from 'valibot'
import { findRenamings } from '../../../rules/definedFields'
import { fieldsForPublic, formFieldTypes, problemWithFields } from '../../../rules/form'
import { command, deleted, type Guard, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, signedIn, supervisor, type Member, type Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { isWithinDemoLimits } from '../../calls/samplePeople'
import type { Database } from '../../database'
import { randomSharedRecordId } from '../../randomIds'
import { calculateAddedFormulas } from '../../domain/form/addedFormulas'
import { formAdministrator, formVisitor, rightsOn, type CustomForm, type Visitor } from '../../domain/form/records'
import { fieldDefinitionsSchema, replacedOptions, withId } from '../../domain/definedFields'
import { requirePastOrPresentMembers } from '../../domain/flow/steps'
import { formTemplates } from '../../domain/form/templates'
import { applyRenamings, nameAnswers } from '../../domain/replacedNames'
import { comment } from '../../tables/comments'
import { customForm, formRecord } from '../../tables/form'
import { team as teams, teamMember } from '../../tables/teams'

const row = {
  formId: customForm.formId,
  formName: customForm.formName,
  teamId: customForm.teamId,
  ifValue: customForm.ifValue,
}

export const getList = query(
  anyMember,
  { ifValue: fields.yesNoOrBoth, ...fields.paging },
  async ({ db, team }, { ifValue, page, rows }) => {
    const wanted = and(eq(customForm.teamId, team.teamId), ifValue ? eq(customForm.ifValue, ifValue) : undefined)
    const list = await db
      .select(row)
      .from(customForm)
      .where(wanted)
      // Oldest first, so that each form keeps its icon: the app picks it by the position in the list.
      .orderBy(asc(customForm.createdAt), asc(customForm.formId))
      .limit(rows)
      .offset((page - 1) * rows)
    return { list, total: await db.$count(customForm, wanted) }
  },
)

/** The forms that the caller has filled in, in whatever team, the latest first. */
export const getMyPostFormList = query(signedIn, fields.paging, async ({ db, userId }, { page, rows }) => {
  const list = await db
    .select(row)
    .from(formRecord)
    .innerJoin(customForm, eq(customForm.formId, formRecord.formId))
    .innerJoin(teams, eq(teams.teamId, customForm.teamId))
    .where(
      and(
        eq(formRecord.creatorUserId, userId),
        eq(customForm.ifValue, 'Y'),
        eq(teams.ifValue, 'Y'),
        isWithinDemoLimits(formRecord.creatorUserId, teams.adminId),
      ),
    )
    .groupBy(customForm.formId)
    .orderBy(desc(max(formRecord.createDate)), asc(customForm.formId))
    .limit(rows)
    .offset((page - 1) * rows)
  return { list }
})

/**
 * The form and the caller's rights, for everybody who has its link. Only people who may change the form get its whole
 * design.
 */
export const getInfo = query(formVisitor, {}, async ({ db, record, userId, member }) =>
  designOf(db, record, { userId, member }),
)

async function designOf(db: Database, form: CustomForm, visitor: Visitor) {
  const { createdAt: _, ...design } = form
  const rights = rightsOn(form, visitor)
  /** Ids that this visitor may see in a list of people: without the right to change the form, only their own. */
  const shownIds = (ids: string | null) =>
    (ids ?? '').split(',').filter((userId) => userId && (rights.administers || userId === visitor.userId))
  const dataAdminers = shownIds(form.dataAdminerId)
  const [creators, readers] = [shownIds(form.createUserIds), shownIds(form.readUserIds)]
  const userIds = [form.ownerUserId, ...dataAdminers, ...creators, ...readers]
  const people = await db
    .select({ userId: teamMember.userId, userName: teamMember.userName })
    .from(teamMember)
    .where(and(eq(teamMember.teamId, form.teamId), inArray(teamMember.userId, userIds)))
  const named = (userIds: string[]) => people.filter(({ userId }) => userIds.includes(userId))
  const nameOf = (userIds: string[]) => named(userIds)[0]?.userName ?? ''
  return {
    ...design,
    fieldList: rights.seesPrivate ? form.fieldList : fieldsForPublic(form.fieldList),
    createUserIds: creators.join(),
    readUserIds: readers.join(),
    dataAdminerId: dataAdminers.join(),
    ownerUserName: nameOf([form.ownerUserId]),
    dataAdminerName: nameOf(dataAdminers),
    permitCreateUserList: named(creators),
    permitReadUserList: named(readers),
    rights,
  }
}

export const getTemplateList = query(anyMember, fields.paging, async (_, { page, rows }) => ({
  list: formTemplates
    .slice((page - 1) * rows, page * rows)
    .map(({ formId, formName, ifValue }) => ({ formId, formName, ifValue })),
  total: formTemplates.length,
}))

const ofTeam = recordGuard(customForm, 'formId')
/** The templates that come with the system are open to everybody, a team's own forms to its members. */
const templateReader: Guard<typeof ofTeam.fields, { record: CustomForm; member: Member | null }> = {
  ...ofTeam,
  async admit(db, call, body) {
    const template = formTemplates.find(({ formId }) => formId === body.formId)
    return template ? { record: template, member: null } : ofTeam.admit(db, call, body)
  },
}

export const getTemplateInfo = query(templateReader, {}, async ({ db, record, member, call }) =>
  designOf(db, record, { userId: call.userId!, member }),
)

const formSwitch = v.optional(fields.yesNo, 'N')
const memberIds = v.optional(fields.ids, '')

const design = {
  formName: fields.requiredText('今日名称', 100),
  remark: fields.text('今日说明', 2000),
  /** Whether the records have statuses at all. */
  ifStatus: v.optional(v.boolean('状态开关不正确'), true),
  recStatus: fields.text('状态', 2000),
  /** Former name of each status, in the same order; "" for a new one. */
  formerRecStatus: v.optional(fields.text('状态', 2000)),
  fieldList: fieldDefinitionsSchema(formFieldTypes, { ifPrivate: formSwitch, remark: fields.text('内容项说明', 500) }),
  ownerUserId: fields.chosenId('请选择今日管理员'),
  dataAdminerId: fields.optionalId,
  ifAllowPublicCreate: formSwitch,
  ifAllowAllMemberCreate: formSwitch,
  createUserIds: memberIds,
  ifAllowPublicRead: formSwitch,
  ifAllowAllMemberRead: formSwitch,
  readUserIds: memberIds,
  ifEnableCreatorEdit: formSwitch,
  ifPostOnlyOne: formSwitch,
}
type Design = v.InferOutput<v.ObjectSchema<typeof design, undefined>>

export const create = command(supervisor, design, async ({ db, team }, body) => {
  const formId = randomSharedRecordId()
  await db.insert(customForm).values({ formId, teamId: team.teamId, ...(await check(db, team, body)) })
  return saved({ formId })
})

/** Before saving, asks whether a replaced status or option was renamed. Records get the new name only if it was. */
export const update = overwrite(
  formAdministrator,
  { ...design, nameAnswers },
  async ({ db, team, record }, { nameAnswers, ...body }) => {
    const changed = await check(db, team, body)
    const options = replacedOptions(record.fieldList, changed.fieldList)
    const question = await applyRenamings(
      db,
      eq(formRecord.formId, record.formId),
      [
        { title: '状态', renamings: renamedStatuses(record, body), column: formRecord.recStatus },
        ...options.map((list) => ({ ...list, column: formRecord.fieldValues })),
      ],
      nameAnswers,
    )
    if (question) return question
    await db.update(customForm).set(changed).where(eq(customForm.formId, record.formId))
    await calculateAddedFormulas(db, record, changed.fieldList)
    return saved()
  },
)

function renamedStatuses(before: CustomForm, { recStatus, formerRecStatus }: Design) {
  const [former, statuses] = [before.recStatus, recStatus].map(namesIn) as [string[], string[]]
  const calledBefore = formerRecStatus?.split(',').map((name) => name.trim())
  // If the page missed the reply to an earlier call that renamed statuses, it sends outdated former names. Find the
  // renamings by comparing the old and new list instead.
  if (!calledBefore?.every((name) => !name || former.includes(name))) return findRenamings(former, statuses)
  return recStatus
    .split(',')
    .map((status, index) => [calledBefore[index] ?? '', status.trim()] as const)
    .filter(([name, newName]) => name && newName && name !== newName)
}

const namesIn = (joined: string) => [...new Set(joined.split(',').map((name) => name.trim()))].filter(Boolean)

/** Returns the design as it is stored. Refuses a form that nobody could fill in. */
async function check(db: Database, { teamId }: Team, { formerRecStatus: _, ifStatus, ...body }: Design) {
  const { ownerUserId, dataAdminerId = null, createUserIds, readUserIds } = body
  const fieldList = body.fieldList.map(withId)
  if (!fieldList.length) refuse('请添加内容项', 'fieldList')
  if (new Set(fieldList.map(({ fieldId }) => fieldId)).size < fieldList.length) refuse('内容项重复，请删除后重新添加')
  const problem = problemWithFields(fieldList)
  if (problem) refuse(problem)
  await requirePastOrPresentMembers(db, teamId, [
    ownerUserId,
    ...(dataAdminerId ? [dataAdminerId] : []),
    ...createUserIds,
    ...readUserIds,
  ])
  return {
    ...body,
    fieldList,
    dataAdminerId,
    createUserIds: createUserIds.join(),
    readUserIds: readUserIds.join(),
    recStatus: ifStatus ? namesIn(body.recStatus).join() : '',
  }
}

/** Deletes a form with its records and their comments. */
const remove = command(recordGuard(customForm, 'formId', supervisor), {}, async ({ db, record: { formId } }) => {
  const isOfForm = eq(formRecord.formId, formId)
  const recIds = db.select({ recId: formRecord.recId }).from(formRecord).where(isOfForm)
  await db.delete(comment).where(inArray(comment.docId, recIds))
  await db.delete(formRecord).where(isOfForm)
  await db.delete(customForm).where(eq(customForm.formId, formId))
  return deleted()
})
export { remove as delete }

const switchTo = (ifValue: 'Y' | 'N', msg: string) =>
  command(recordGuard(customForm, 'formId', supervisor), {}, async ({ db, record }) => {
    await db.update(customForm).set({ ifValue }).where(eq(customForm.formId, record.formId))
    return saved(null, msg)
  })
export const setValue = switchTo('Y', '已启用')
export const setUnValue = switchTo('N', '已禁用')
