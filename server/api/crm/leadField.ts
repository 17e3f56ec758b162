import { overwrite, query } from '../../calls/endpoint'
import { anyMember, anyoneWithTeamLink, supervisor } from '../../calls/guards'
import { customFields, fieldSettingSchemas, saveFields, builtInFieldsWithSettings } from '../../domain/crm/fields'

/** All fields that leads can have, for the page on which supervisors choose which of them to show. */
export const getList = query(anyMember, {}, async ({ db, team }) => ({
  sysFieldList: builtInFieldsWithSettings(team, 'lead'),
  leadFieldList: await customFields(db, team.teamId),
}))

/**
 * Fields that the forms and details of leads show. Open to people outside the team, too: members invite them to enter a
 * lead.
 */
export const getCustom = query(anyoneWithTeamLink, {}, async ({ db, team }) => ({
  sysFieldList: builtInFieldsWithSettings(team, 'lead'),
  leadFieldList: await customFields(db, team.teamId, 'lead'),
}))

export const save = overwrite(
  supervisor,
  {
    showLeadSysField: fieldSettingSchemas.shown,
    requireLeadSysField: fieldSettingSchemas.required,
    leadFieldList: fieldSettingSchemas.definitions,
    loadedFieldIds: fieldSettingSchemas.loaded,
    nameAnswers: fieldSettingSchemas.nameAnswers,
  },
  ({ db, team }, { showLeadSysField, requireLeadSysField, leadFieldList, loadedFieldIds, nameAnswers }) =>
    saveFields(db, team, 'lead', {
      shown: showLeadSysField,
      required: requireLeadSysField,
      definitions: leadFieldList,
      loaded: loadedFieldIds,
      nameAnswers,
    }),
)
