import { sql } from 'drizzle-orm'
import { index, integer, jsonb, pgTable, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import type { ProjectId } from '../../products/types'
import { dateTime, id, recordId, writtenAt, yesNo } from '../database/columns'

export const company = pgTable('company', {
  coId: recordId(),
  coName: text().notNull(),
  ownerId: id().notNull(),
  createdAt: writtenAt(),
})

export interface CarouselSlide {
  imgFileId: string
  /** The goods that it leads to. */
  prodId: string
}

export interface ClockPlace {
  location: string
  /** Longitude. */
  jd: string
  /** Latitude. */
  wd: string
}

export const team = pgTable('team', {
  /** Drawn at random: an invitation carries nothing but this number. */
  teamId: id().primaryKey(),
  coId: id(),
  projectId: text().$type<ProjectId>().notNull(),
  teamName: text().notNull(),
  imgUrl: text().notNull().default(''),
  /** The one administrator; no member row says so a second time. */
  adminId: id().notNull(),
  ifValue: yesNo('Y'),
  ymPrinterId: text().notNull().default(''),
  /** The product's own switches and values, as products/ lists them. */
  settings: jsonb().$type<Record<string, string | number>>().notNull().default({}),
  /** How a store looks to those who buy online. */
  shopFront: jsonb()
    .$type<{ carouselObj?: CarouselSlide[]; prodListShowObj?: { column: '1' | '2' } }>()
    .notNull()
    .default({}),
  /** Where an attendance team clocks in, in gcj02. */
  gpsList: jsonb().$type<ClockPlace[]>().notNull().default([]),
  createdAt: writtenAt(),
})

export const teamMember = pgTable(
  'team_member',
  {
    teamId: id().notNull(),
    userId: id().notNull(),
    userName: text().notNull(),
    yjm: text().notNull().default(''),
    /** Never "管理员": that is who the team names. */
    role: text().notNull(),
    groupName: text().notNull().default(''),
    supervisorUserId: id(),
    /** Single permissions, where the product has them. */
    permitActs: jsonb().$type<string[]>().notNull().default([]),
    /** Members whose customers this one sees. */
    permitUserIds: jsonb().$type<string[]>().notNull().default([]),
    ifSubscribeReport: yesNo('N'),
    ifValue: yesNo('Y'),
    /** Whether the member left or was disabled: the disabled don't come back on their own. */
    outBy: text().$type<'self' | 'administrator'>(),
    /** The days on which the member left and came back, by turns. */
    leftAndBack: jsonb().$type<string[]>().notNull().default([]),
    /** The person's own order and hiding on the home page. */
    ifHidden: yesNo('N'),
    sort: integer().notNull().default(0),
    joinedAt: writtenAt(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.userId] }), index('team_member_user').on(table.userId)],
)

/**
 * Those who get daily reports: whole teams, or single members. Each row says how far the last report reached, at first
 * when the reports were switched on. It stands apart from team and member, whom somebody may be editing meanwhile.
 */
export const reportReader = pgTable(
  'report_reader',
  {
    teamId: id().notNull(),
    /** 0 for the whole team. */
    userId: id().notNull().default('0'),
    reportedUntil: writtenAt(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.userId] })],
)

export const teamApply = pgTable(
  'team_apply',
  {
    applyId: recordId(),
    teamId: id().notNull(),
    userId: id().notNull(),
    userName: text().notNull(),
    mobile: text().notNull().default(''),
    remark: text().notNull().default(''),
    status: text().$type<'pending' | 'approved' | 'rejected'>().notNull().default('pending'),
    decidedBy: id(),
    decidedAt: dateTime(),
    appliedAt: writtenAt(),
  },
  (table) => [
    uniqueIndex('team_apply_pending')
      .on(table.teamId, table.userId)
      .where(sql`${table.status} = 'pending'`),
    index('team_apply_user').on(table.userId),
  ],
)
