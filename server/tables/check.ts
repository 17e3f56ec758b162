import { index, integer, jsonb, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { sql } from 'drizzle-orm'
import type { ItemResult, Requirement } from '../../rules/check'
import { id, primaryId, insertTime, yesNo } from '../database/columns'

const requirement = () => integer().$type<Requirement>().notNull()

/** A place that members inspect. */
export const checkPoint = pgTable(
  'check_point',
  {
    pointId: primaryId(),
    teamId: id().notNull(),
    /** Number of the inspection point, which its barcode or QR code contains. */
    pointNo: text().notNull(),
    pointName: text().notNull(),
    detail: text().notNull(),
    remarkFlag: requirement(),
    imgFlag: requirement(),
    videoFlag: requirement(),
    billList: jsonb().$type<{ name: string }[]>().notNull(),
    creatorId: id().notNull(),
    /** "N" if deleted: past inspections still need the point. */
    ifValue: yesNo('Y'),
  },
  (table) => [
    index('check_point_team').on(table.teamId),
    uniqueIndex('check_point_no')
      .on(table.teamId, table.pointNo)
      .where(sql`${table.ifValue} = 'Y' and ${table.pointNo} <> ''`),
  ],
)

/** A group of inspection points, with the members who inspect them. */
export const checkGroup = pgTable(
  'check_group',
  {
    groupId: primaryId(),
    teamId: id().notNull(),
    groupName: text().notNull(),
    pointIds: jsonb().$type<string[]>().notNull(),
    userIds: jsonb().$type<string[]>().notNull(),
  },
  (table) => [index('check_group_team').on(table.teamId)],
)

/** A member's inspection of one inspection point. */
export const checkRecord = pgTable(
  'check_record',
  {
    checkId: primaryId(),
    teamId: id().notNull(),
    pointId: id().notNull(),
    userId: id().notNull(),
    /** "Y" if everything was in order. */
    checkResult: yesNo('Y'),
    remark: text().notNull(),
    billResultList: jsonb().$type<ItemResult[]>().notNull(),
    checkDate: insertTime(),
  },
  (table) => [
    index('check_record_date').on(table.teamId, table.checkDate),
    index('check_record_user').on(table.teamId, table.userId, table.checkDate),
    index('check_record_point').on(table.pointId, table.checkDate),
  ],
)
