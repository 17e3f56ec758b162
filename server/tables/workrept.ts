import { index, integer, jsonb, pgTable, text, unique } from 'drizzle-orm/pg-core'
import type { PushChoice, ReportType } from '../../rules/workrept'
import { day, id, primaryId, insertTime, yesNo } from '../database/columns'

export const workReport = pgTable(
  'work_report',
  {
    recId: primaryId(),
    teamId: id().notNull(),
    creatorId: id().notNull(),
    reptType: text().$type<ReportType>().notNull(),
    /** Name of the period, such as "2024年3月"; `endDate` is its last day. */
    reptDate: text().notNull(),
    endDate: day().notNull(),
    detail: text().notNull(),
    /** Numbers that were entered with the report, by the ids of their `workReportItem`. */
    dataList: jsonb().$type<{ fieldId: string; value: string }[]>().notNull(),
    toUserId: id(),
    /** Ids of the members who get a copy, joined by commas; "all" for the whole team. */
    copyToUserIds: text().notNull(),
    push: text().$type<PushChoice>().notNull(),
    /** Part of the report's link: whoever has the link may read the report without being in the team. */
    guid: text().notNull().unique(),
    createDate: insertTime(),
  },
  (table) => [
    unique('work_report_period').on(table.teamId, table.creatorId, table.reptType, table.reptDate),
    index('work_report_latest').on(table.teamId, table.reptType, table.recId),
    index('work_report_written').on(table.teamId, table.createDate),
    index('work_report_end').on(table.teamId, table.reptType, table.endDate),
  ],
)

/** A number that a team's members enter with each report. */
export const workReportItem = pgTable(
  'work_report_item',
  {
    fieldId: primaryId(),
    teamId: id().notNull(),
    fieldName: text().notNull(),
    position: integer().notNull(),
    /** "N" if new reports no longer ask for this number. The row stays: past reports need its name. */
    ifValue: yesNo('Y'),
  },
  (table) => [index('work_report_item_team').on(table.teamId)],
)
