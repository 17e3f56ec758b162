import { index, jsonb, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import type { ApprovalField, ApprovalRule, StepApprover } from '../../rules/appr'
import type { RenamedOptions } from '../../rules/definedFields'
import { dateTime, id, primaryId, insertTime, yesNo } from '../database/columns'

/** A form by which members apply for something, such as leave or a payment. */
export const apprForm = pgTable(
  'appr_form',
  {
    formId: primaryId(),
    teamId: id().notNull(),
    formName: text().notNull(),
    /** Group under which the form is listed: a name from the team's list of form groups. */
    groupName: text().notNull(),
    remark: text().notNull().default(''),
    /** Current version of the fields. */
    versionId: id().notNull(),
    /** Approvers of applications to which no rule in `ruleList` applies. The members in `ccerIds` get a copy. */
    approvers: jsonb().$type<StepApprover[]>().notNull(),
    ccerIds: jsonb().$type<string[]>().notNull(),
    ruleList: jsonb().$type<ApprovalRule[]>().notNull(),
    ifFixApprover: yesNo('N'),
    ifFixCcer: yesNo('N'),
    ifNeedSign: yesNo('N'),
    ifValue: yesNo('Y'),
    /** Set instead of deleting the row, because applications still need their form. */
    deletedAt: dateTime(),
    createdAt: insertTime(),
  },
  (table) => [index('appr_form_team').on(table.teamId, table.groupName)],
)

/** A version of a form's fields: an application keeps the version with which it was begun. */
export const apprFormVersion = pgTable(
  'appr_form_version',
  {
    versionId: primaryId(),
    teamId: id().notNull(),
    formId: id().notNull(),
    mainList: jsonb().$type<ApprovalField[]>().notNull(),
    itemList: jsonb().$type<ApprovalField[]>().notNull(),
    /** Options renamed since the previous version. */
    renamedOptions: jsonb().$type<RenamedOptions[]>().notNull().default([]),
  },
  (table) => [index('appr_form_version_team').on(table.teamId)],
)

/** Forms that a member has marked as favourites. */
export const apprFavorForm = pgTable(
  'appr_favor_form',
  { userId: id().notNull(), formId: id().notNull(), teamId: id().notNull() },
  (table) => [primaryKey({ columns: [table.userId, table.formId] }), index('appr_favor_form_team').on(table.teamId)],
)

/** Content of an application. Its status is in `flow`. */
export const apprApply = pgTable(
  'appr_apply',
  {
    applyId: primaryId(),
    teamId: id().notNull(),
    formId: id().notNull(),
    versionId: id().notNull(),
    /**
     * Later version of the form from which the application takes renamed options and added fields; null if it uses only
     * `versionId`.
     */
    optionVersionId: id(),
    subject: text().notNull(),
    /** Values by the ids of their fields. */
    main: jsonb().$type<Record<string, string>>().notNull(),
    items: jsonb().$type<Record<string, string>[]>().notNull(),
  },
  (table) => [index('appr_apply_team').on(table.teamId), index('appr_apply_form').on(table.formId)],
)
