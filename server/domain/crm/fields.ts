import { and, asc, eq, inArray, or } from 'drizzle-orm'
import * as v from 'valibot'
import {
  customFieldTypes,
  builtInFieldSettingNames,
  builtInFieldsOf,
  type CustomFieldType,
  type RecordKind,
} from '../../../rules/crm'
import { saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import type { Team } from '../../calls/guards'
import type { YesNo } from '../../database/columns'
import type { Database } from '../../database'
import { crmField, crmRecord } from '../../tables/crm'
import { asInserted, lastPerKey } from '../../database/sqlText'
import { replacedOptions } from '../definedFields'
import { applyRenamings, nameAnswers } from '../replacedNames'
import { changeSettings, settingsOf } from '../teamRecord'

const yesNoOf = (isSo: boolean): YesNo => (isSo ? 'Y' : 'N')

/** The built-in fields, each with the team's settings for it. */
export function builtInFieldsWithSettings(team: Pick<Team, 'projectId' | 'settings'>, kind: RecordKind) {
  const settings = settingsOf(team)
  const [shown, required] = (['shown', 'required'] as const).map((name) =>
    String(settings[builtInFieldSettingNames[kind][name]]).split(','),
  )
  return builtInFieldsOf(kind).map(({ fieldId, name, isFixed }) => ({
    fieldId,
    fieldName: name,
    ifShow: yesNoOf(isFixed || shown!.includes(fieldId)),
    ifRequire: yesNoOf(isFixed || required!.includes(fieldId)),
    ifMust: yesNoOf(isFixed),
    ifSys: 'N' as YesNo,
  }))
}

const flags = { cus: crmField.ifCus, lead: crmField.ifLead }

/** The team's own fields in their order: all of them, or those that are switched on for leads or for customers. */
export const customFields = (db: Database, teamId: string, kind?: RecordKind) =>
  db
    .select({
      fieldId: crmField.fieldId,
      fieldName: crmField.fieldName,
      fieldType: crmField.fieldType,
      fieldData: crmField.fieldData,
      ifRequire: crmField.ifRequire,
      ifCus: crmField.ifCus,
      ifLead: crmField.ifLead,
    })
    .from(crmField)
    .where(and(eq(crmField.teamId, teamId), eq(crmField.ifValue, 'Y'), kind && eq(flags[kind], 'Y')))
    .orderBy(asc(crmField.sort), asc(crmField.fieldId))

const joinedNames = (label: string) =>
  v.pipe(
    v.string(`请选择${label}`),
    v.transform((names) => names.split(',')),
  )

const customField = v.object({
  fieldId: fields.optionalId,
  fieldName: fields.requiredText('字段名称', 50),
  fieldType: v.picklist(Object.keys(customFieldTypes) as CustomFieldType[], '请选择字段类型'),
  fieldData: fields.text('数据项', 5000),
  ifRequire: v.optional(fields.yesNo, 'N'),
  ifCus: fields.yesNoOrBoth,
  ifLead: fields.yesNoOrBoth,
})

/** Requests must contain `shown` and `required`: a page that failed to load the settings would otherwise empty both. */
export const fieldSettingSchemas = {
  shown: joinedNames('要开启的字段'),
  required: joinedNames('必填的字段'),
  /** Pages send an empty list as `[null]`. */
  definitions: v.pipe(
    v.array(v.nullable(customField), '自定义字段不正确'),
    v.maxLength(200, '最多200个自定义字段'),
    v.transform((sent) => sent.filter((definition) => definition !== null)),
  ),
  /** Fields that the page had loaded, by default all: only these are removed if they are missing in `definitions`. */
  loaded: v.optional(fields.ids),
  nameAnswers,
}
type FieldChoice = { [Name in keyof typeof fieldSettingSchemas]: v.InferOutput<(typeof fieldSettingSchemas)[Name]> }

/**
 * Saves which fields leads or customers have. If the person must first say whether options were renamed or replaced,
 * saves nothing and returns that question.
 */
export async function saveFields(
  db: Database,
  { teamId }: Team,
  kind: RecordKind,
  { shown, required, definitions, loaded, nameAnswers }: FieldChoice,
) {
  // If a colleague has removed a field that this page had `loaded`, the field stays removed, even if the page still
  // sends it. If the page sends a field that it hadn't `loaded`, the field is restored: the page was reloaded after the
  // removal, and the person has kept their own changes to the field.
  const isUnknown = ({ fieldId }: { fieldId?: string }) => !!fieldId && !!loaded && !loaded.includes(fieldId)
  const wantedBack = definitions.filter(isUnknown).map(({ fieldId }) => fieldId!)
  const isThere = or(eq(crmField.ifValue, 'Y'), inArray(crmField.fieldId, wantedBack))
  const there = await db
    .select()
    .from(crmField)
    .where(and(eq(crmField.teamId, teamId), isThere))
    .for('update')
  const thereIds = new Set(there.map(({ fieldId }) => fieldId))
  const rows = definitions
    .map((definition, sort) => ({
      ...definition,
      teamId,
      sort,
      ifValue: 'Y' as const,
      ifCus: definition.ifCus || ('N' as const),
      ifLead: definition.ifLead || ('N' as const),
    }))
    .filter(({ fieldId }) => !fieldId || thereIds.has(fieldId))
  const replaced = replacedOptions(
    there,
    rows.map((row) => ({ ...row, fieldId: row.fieldId ?? '' })),
  )
  const question = await applyRenamings(
    db,
    eq(crmRecord.teamId, teamId),
    replaced.map((list) => ({ ...list, column: crmRecord.customValues })),
    nameAnswers,
  )
  if (question) return question

  const known = builtInFieldsOf(kind)
  const chosen = (names: string[]) =>
    known.filter(({ fieldId, isFixed }) => isFixed || names.includes(fieldId)).map(({ fieldId }) => fieldId)
  await changeSettings(
    db,
    { teamId },
    {
      [builtInFieldSettingNames[kind].shown]: chosen(shown).join(),
      [builtInFieldSettingNames[kind].required]: chosen(required.filter((name) => shown.includes(name))).join(),
    },
  )

  const ofTeam = and(eq(crmField.teamId, teamId), eq(crmField.ifValue, 'Y'))
  const kept = new Set(definitions.map(({ fieldId }) => fieldId))
  const removed = (loaded ?? [...thereIds]).filter((fieldId) => !kept.has(fieldId))
  if (removed.length) {
    await db
      .update(crmField)
      .set({ ifValue: 'N' })
      .where(and(ofTeam, inArray(crmField.fieldId, removed)))
  }
  if (!rows.length) return saved({ fieldIds: [] as string[] }, '设置成功')
  const { fieldName, fieldType, fieldData, ifRequire, ifCus, ifLead, sort, ifValue } = crmField
  const written = await db
    .insert(crmField)
    .values(lastPerKey(rows, ({ fieldId, sort }) => fieldId ?? sort))
    .onConflictDoUpdate({
      target: crmField.fieldId,
      set: asInserted(fieldName, fieldType, fieldData, ifRequire, ifCus, ifLead, sort, ifValue),
    })
    .returning({ fieldId: crmField.fieldId })
  return saved({ fieldIds: written.map(({ fieldId }) => fieldId) }, '设置成功')
}
