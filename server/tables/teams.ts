import { sql } from 'drizzle-orm'
import { index, integer, jsonb, pgTable, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import type { ProductId } from '../../products/types'
import { dateTime, id, primaryId, insertTime, yesNo } from '../database/columns'

export const company = pgTable('company', {
  coId: primaryId(),
  coName: text().notNull(),
  ownerId: id().notNull(),
  createdAt: insertTime(),
})

export interface CarouselSlide {
  imgFileId: string
  /** Id of the goods that a tap on the slide opens. */
  prodId: string
}

export interface GpsPoint {
  location: string
  /** Longitude. */
  jd: string
  /** Latitude. */
  wd: string
}

export const team = pgTable('team', {
  /** Random, because an invitation contains only this number: nobody must guess it. */
  teamId: id().primaryKey(),
  coId: id(),
  projectId: text().$type<ProductId>().notNull(),
  teamName: text().notNull(),
  imgUrl: text().notNull().default(''),
  /** The only administrator; `teamMember.role` doesn't repeat it. */
  adminId: id().notNull(),
  ifValue: yesNo('Y'),
  ymPrinterId: text().notNull().default(''),
  /** Settings of the product, as listed in products/. */
  settings: jsonb().$type<Record<string, string | number>>().notNull().default({}),
  /** Appearance of a store's online shop. */
  shopFront: jsonb()
    .$type<{ carouselObj?: CarouselSlide[]; prodListShowObj?: { column: '1' | '2' } }>()
    .notNull()
    .default({}),
  /** Places where members of an attendance team clock in. Coordinates are gcj02, as on Chinese maps. */
  gpsList: jsonb().$type<GpsPoint[]>().notNull().default([]),
  createdAt: insertTime(),
})

export const teamMember = pgTable(
  'team_member',
  {
    teamId: id().notNull(),
    userId: id().notNull(),
    userName: text().notNull(),
    yjm: text().notNull().default(''),
    /** Never "管理员": the administrator is `team.adminId`. */
    role: text().notNull(),
    groupName: text().notNull().default(''),
    supervisorUserId: id(),
    /** Permissions such as "prod_edit", in products that have them. */
    permitActs: jsonb().$type<string[]>().notNull().default([]),
    /** Members whose customers this one sees. */
    permitUserIds: jsonb().$type<string[]>().notNull().default([]),
    ifSubscribeReport: yesNo('N'),
    ifValue: yesNo('Y'),
    /** "administrator" for members who were disabled: they can't rejoin by themselves. */
    outBy: text().$type<'self' | 'administrator'>(),
    /** Dates on which the member left and came back, alternately. */
    leftAndBack: jsonb().$type<string[]>().notNull().default([]),
    /** "Y" if the person hides the team on their home page. */
    ifHidden: yesNo('N'),
    /** Position of the team on the person's home page. */
    sort: integer().notNull().default(0),
    joinedAt: insertTime(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.userId] }), index('team_member_user').on(table.userId)],
)

/**
 * Recipients of daily reports: whole teams, or single members. `reportedUntil` isn't a column of `team` or
 * `teamMember`, because each report would then cause a conflict for people who are editing the team or member
 * (optimistic locking).
 */
export const reportReader = pgTable(
  'report_reader',
  {
    teamId: id().notNull(),
    /** 0 for the whole team. */
    userId: id().notNull().default('0'),
    reportedUntil: insertTime(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.userId] })],
)

export const teamApply = pgTable(
  'team_apply',
  {
    applyId: primaryId(),
    teamId: id().notNull(),
    userId: id().notNull(),
    userName: text().notNull(),
    mobile: text().notNull().default(''),
    remark: text().notNull().default(''),
    status: text().$type<'pending' | 'approved' | 'rejected'>().notNull().default('pending'),
    decidedBy: id(),
    decidedAt: dateTime(),
    appliedAt: insertTime(),
  },
  (table) => [
    uniqueIndex('team_apply_pending')
      .on(table.teamId, table.userId)
      .where(sql`${table.status} = 'pending'`),
    index('team_apply_user').on(table.userId),
  ],
)
