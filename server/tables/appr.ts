import { index, jsonb, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import type { ApprovalField, ApprovalRule, RuledApprover } from '../../rules/appr'
import type { RenamedOptions } from '../../rules/definedFields'
import { dateTime, id, recordId, writtenAt, yesNo } from '../database/columns'

/** What members of a team apply with. */
export const apprForm = pgTable(
  'appr_form',
  {
    formId: recordId(),
    teamId: id().notNull(),
    formName: text().notNull(),
    /** The entry's name in the dictionary of groups. */
    groupName: text().notNull(),
    remark: text().notNull().default(''),
    /** The fields as they are now. */
    versionId: id().notNull(),
    /** Who decides, and who gets a copy, when none of the rules is met. */
    approvers: jsonb().$type<RuledApprover[]>().notNull(),
    ccerIds: jsonb().$type<string[]>().notNull(),
    ruleList: jsonb().$type<ApprovalRule[]>().notNull(),
    ifFixApprover: yesNo('N'),
    ifFixCcer: yesNo('N'),
    ifNeedSign: yesNo('N'),
    ifValue: yesNo('Y'),
    /** Applications outlive their form, which nobody finds any more. */
    deletedAt: dateTime(),
    createdAt: writtenAt(),
  },
  (table) => [index('appr_form_team').on(table.teamId, table.groupName)],
)

/** The fields of a form as they were at some time: an application keeps those with which it was begun. */
export const apprFormVersion = pgTable(
  'appr_form_version',
  {
    versionId: recordId(),
    teamId: id().notNull(),
    formId: id().notNull(),
    mainList: jsonb().$type<ApprovalField[]>().notNull(),
    itemList: jsonb().$type<ApprovalField[]>().notNull(),
    /** What has got another name since the version before. */
    renamedOptions: jsonb().$type<RenamedOptions[]>().notNull().default([]),
  },
  (table) => [index('appr_form_version_team').on(table.teamId)],
)

/** The forms that a member uses often. */
export const apprFavorForm = pgTable(
  'appr_favor_form',
  { userId: id().notNull(), formId: id().notNull(), teamId: id().notNull() },
  (table) => [primaryKey({ columns: [table.userId, table.formId] }), index('appr_favor_form_team').on(table.teamId)],
)

/** What is applied for. How it stands is in its `flow`. */
export const apprApply = pgTable(
  'appr_apply',
  {
    applyId: recordId(),
    teamId: id().notNull(),
    formId: id().notNull(),
    versionId: id().notNull(),
    /**
     * The version of the form by whose names its options are called, and from which it has later fields; that with which it
     * was begun where there is none.
     */
    optionVersionId: id(),
    subject: text().notNull(),
    /** Values by the ids of their fields. */
    main: jsonb().$type<Record<string, string>>().notNull(),
    items: jsonb().$type<Record<string, string>[]>().notNull(),
  },
  (table) => [index('appr_apply_team').on(table.teamId), index('appr_apply_form').on(table.formId)],
)
