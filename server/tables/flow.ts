import { index, integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import type { ApplyStatus } from '../../rules/flow'
import { dateTime, id, primaryId, insertTime, yesNo } from '../database/columns'

/** Status of an application, in every product that has approvals. */
export const flow = pgTable(
  'flow',
  {
    /** Id of the application in its product's own table, such as `apprApply`. */
    docId: id().primaryKey(),
    teamId: id().notNull(),
    applicantId: id().notNull(),
    applyStatus: text().$type<ApplyStatus>().notNull().default('草稿'),
    /** Step whose approver has to decide now. */
    stepId: id(),
    /** When the application was last handed in or, for a draft, begun. */
    appliedAt: insertTime(),
  },
  (table) => [
    index('flow_team').on(table.teamId, table.appliedAt),
    index('flow_applicant').on(table.applicantId, table.appliedAt),
    index('flow_step_open').on(table.stepId),
  ],
)

export const flowStep = pgTable(
  'flow_step',
  {
    stepId: primaryId(),
    docId: id().notNull(),
    teamId: id().notNull(),
    position: integer().notNull(),
    /** 0 is the applicant's supervisor, who is looked up when the application is handed in. */
    approverId: id().notNull(),
    stepName: text().notNull(),
    /** The approver's decision; null until then. */
    result: text().$type<'同意' | '拒绝' | '退回' | '转交'>(),
    remark: text().notNull().default(''),
    signFileId: text().notNull().default(''),
    openedAt: dateTime(),
    actedAt: dateTime(),
    /**
     * "Y" for steps from before the application was handed in again. They are kept for reports, and because their
     * approvers may still read the application.
     */
    ifFormer: yesNo('N'),
  },
  (table) => [
    index('flow_step_doc').on(table.docId, table.position),
    index('flow_step_approver').on(table.approverId, table.actedAt),
    index('flow_step_team').on(table.teamId, table.actedAt),
  ],
)

export const flowCopy = pgTable(
  'flow_copy',
  { docId: id().notNull(), userId: id().notNull(), teamId: id().notNull(), position: integer().notNull() },
  (table) => [
    primaryKey({ columns: [table.docId, table.userId] }),
    index('flow_copy_user').on(table.userId),
    index('flow_copy_team').on(table.teamId),
  ],
)
