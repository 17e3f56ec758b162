import { sql } from 'drizzle-orm'
import { index, integer, jsonb, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core'
import type { FormField } from '../../rules/form'
import { id, primaryId, insertTime, yesNo } from '../database/columns'

/** A form that a team has designed itself. */
export const customForm = pgTable(
  'custom_form',
  {
    /** Random, as are the ids of records: people outside the team open both by a link that nobody must guess. */
    formId: id().primaryKey(),
    teamId: id().notNull(),
    formName: text().notNull(),
    remark: text().notNull().default(''),
    /** The statuses that its records go through, joined by commas. */
    recStatus: text().notNull().default(''),
    fieldList: jsonb().$type<FormField[]>().notNull(),
    ownerUserId: id().notNull(),
    dataAdminerId: id(),
    ifValue: yesNo('Y'),
    ifAllowPublicCreate: yesNo('N'),
    ifAllowAllMemberCreate: yesNo('N'),
    createUserIds: text().notNull().default(''),
    ifAllowPublicRead: yesNo('N'),
    ifAllowAllMemberRead: yesNo('N'),
    readUserIds: text().notNull().default(''),
    ifEnableCreatorEdit: yesNo('N'),
    ifPostOnlyOne: yesNo('N'),
    createdAt: insertTime(),
  },
  (table) => [index('custom_form_team').on(table.teamId, table.createdAt)],
)

/** A filled-in form. */
export const formRecord = pgTable(
  'form_record',
  {
    recId: id().primaryKey(),
    teamId: id().notNull(),
    formId: id().notNull(),
    recNo: integer().notNull(),
    recStatus: text().notNull().default(''),
    /** Values by field id. */
    fieldValues: jsonb()
      .$type<Record<string, string>>()
      .notNull()
      .default(sql`'{}'`),
    creatorUserId: id().notNull(),
    /** Name of the person who filled in the form, as they typed it. */
    creatorUserName: text().notNull(),
    createDate: insertTime(),
  },
  (table) => [
    index('form_record_team').on(table.teamId),
    uniqueIndex('form_record_number').on(table.formId, table.recNo),
    index('form_record_creator').on(table.creatorUserId, table.formId),
  ],
)

/**
 * Formulas that were added to a form with records, until all of these have the results; see
 * server/domain/form/addedFormulas.ts.
 */
export const addedFormula = pgTable('added_formula', {
  taskId: primaryId(),
  formId: id().notNull(),
  fieldIds: jsonb().$type<string[]>().notNull(),
  /** The newest record that is still to be calculated; records are taken from the newest to the oldest. */
  recNo: integer().notNull(),
})

/** A message to people who have filled in a form. */
export const formNotice = pgTable(
  'form_notice',
  {
    noticeId: primaryId(),
    teamId: id().notNull(),
    formId: id().notNull(),
    senderId: id().notNull(),
    detail: text().notNull(),
    userIds: jsonb().$type<string[]>().notNull(),
    sentAt: insertTime(),
  },
  (table) => [index('form_notice_team').on(table.teamId)],
)
