import { overwrite, query } from '../../calls/endpoint'
import { anyMember, supervisor } from '../../calls/guards'
import { customFields, fieldSettingSchemas, saveFields, builtInFieldsWithSettings } from '../../domain/crm/fields'

/** All fields that customers can have, for the page on which supervisors choose which of them to show. */
export const getList = query(anyMember, {}, async ({ db, team }) => ({
  sysFieldList: builtInFieldsWithSettings(team, 'cus'),
  cusFieldList: await customFields(db, team.teamId),
}))

/** Fields for the forms and details of customers. Hidden built-in fields are included, with `ifShow` "N". */
export const getCustom = query(anyMember, {}, async ({ db, team }) => ({
  sysFieldList: builtInFieldsWithSettings(team, 'cus'),
  cusFieldList: await customFields(db, team.teamId, 'cus'),
}))

export const save = overwrite(
  supervisor,
  {
    showCusSysField: fieldSettingSchemas.shown,
    requireCusSysField: fieldSettingSchemas.required,
    cusFieldList: fieldSettingSchemas.definitions,
    loadedFieldIds: fieldSettingSchemas.loaded,
    nameAnswers: fieldSettingSchemas.nameAnswers,
  },
  ({ db, team }, { showCusSysField, requireCusSysField, cusFieldList, loadedFieldIds, nameAnswers }) =>
    saveFields(db, team, 'cus', {
      shown: showCusSysField,
      required: requireCusSysField,
      definitions: cusFieldList,
      loaded: loadedFieldIds,
      nameAnswers,
    }),
)
