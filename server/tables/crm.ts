import { sql } from 'drizzle-orm'
import { index, integer, jsonb, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import type { CustomFieldType } from '../../rules/crm'
import { dateTime, day, degrees, id, recordId, writtenAt, yesNo } from '../database/columns'

/**
 * Leads and customers. They are one thing with a flag, so that contacts, comments and all that was noted about a lead
 * stay where they are when it becomes a customer.
 */
export const crmRecord = pgTable(
  'crm_record',
  {
    cusId: recordId(),
    teamId: id().notNull(),
    ifCus: yesNo('N'),
    /** "Y" while it lies in the public pool and has no salesperson. */
    ifPublic: yesNo('N'),
    salesId: id(),
    cusNo: text().notNull().default(''),
    cusName: text().notNull(),
    /** Names out of the team's lists. */
    cusStatus: text().notNull().default(''),
    tags: text()
      .array()
      .notNull()
      .default(sql`'{}'`),
    level: text().notNull().default(''),
    manName: text().notNull().default(''),
    mobile: text().notNull().default(''),
    tel: text().notNull().default(''),
    sex: text().$type<'' | '男' | '女'>().notNull().default(''),
    birthdate: day(),
    /** Month and day in one number: 1225. */
    birthday: integer().generatedAlwaysAs(
      sql`(extract(month from birthdate) * 100 + extract(day from birthdate))::integer`,
    ),
    idCardNo: text().notNull().default(''),
    /** Province, city and district, joined by commas. */
    region: text().notNull().default(''),
    address: text().notNull().default(''),
    /** Longitude and latitude as Chinese maps count them (gcj02). */
    gpsJd: degrees(),
    gpsWd: degrees(),
    comeFrom: text().notNull().default(''),
    remark: text().notNull().default(''),
    /** What the team's own fields hold, by their ids. */
    customValues: jsonb().$type<Record<string, string>>().notNull().default({}),
    agentId: id(),
    companyKey: text().notNull().default(''),
    /** The customer of the bound inventory team that this one is. */
    jxcCusId: id(),
    creatorId: id().notNull(),
    /** The member by whose invitation somebody outside the team has filled it in. */
    inviterId: id(),
    /** For a lead that became a customer, when it did. */
    createDate: writtenAt(),
    /** When it came in as a lead, if it did, and by which member. */
    leadDate: dateTime(),
    leadCreatorId: id(),
    /** All by which one looks for a record, in one text: a hundred thousand are read through for each search. */
    searchText: text().generatedAlwaysAs(
      sql`lower(cus_no || ' ' || cus_name || ' ' || man_name || ' ' || mobile || ' ' || tel)`,
    ),
    statusSince: day()
      .notNull()
      .default(sql`current_date`),
    /** When its salesperson got it. */
    ownedSince: day()
      .notNull()
      .default(sql`current_date`),
  },
  (table) => [
    index('crm_record_created').on(table.teamId, table.ifCus, table.ifPublic, table.createDate, table.cusId),
    index('crm_record_entered').on(table.teamId, table.createDate),
    index('crm_record_entered_as_lead')
      .on(table.teamId, table.leadDate)
      .where(sql`${table.leadDate} is not null`),
    index('crm_record_of_sales').on(table.teamId, table.salesId, table.ifCus, table.createDate, table.cusId),
    index('crm_record_status').on(table.teamId, table.cusStatus, table.statusSince),
    index('crm_record_birthday').on(table.teamId, table.birthday),
    // What is looked for in another record before one is saved.
    index('crm_record_number').on(table.teamId, table.cusNo),
    index('crm_record_name').on(table.teamId, table.cusName),
    index('crm_record_mobile').on(table.teamId, table.mobile),
    index('crm_record_tel').on(table.teamId, table.tel),
    index('crm_record_place').on(table.teamId, table.gpsWd),
    index('crm_record_agent').on(table.agentId),
  ],
)

/** Fields that a team has thought of itself, for its customers and leads together. */
export const crmField = pgTable(
  'crm_field',
  {
    fieldId: recordId(),
    teamId: id().notNull(),
    fieldName: text().notNull(),
    fieldType: text().$type<CustomFieldType>().notNull(),
    /** The choices, joined by commas. */
    fieldData: text().notNull().default(''),
    ifRequire: yesNo('N'),
    ifCus: yesNo('N'),
    ifLead: yesNo('N'),
    sort: integer().notNull(),
    /** "N" once it was removed. Records keep what it held. */
    ifValue: yesNo('Y'),
  },
  (table) => [index('crm_field_team').on(table.teamId, table.sort)],
)

/** Whose eye is on which record. */
export const crmFocus = pgTable(
  'crm_focus',
  { userId: id().notNull(), cusId: id().notNull(), teamId: id().notNull() },
  (table) => [primaryKey({ columns: [table.userId, table.cusId] }), index('crm_focus_record').on(table.cusId)],
)

/** Who had a record since when, and how that ended. */
export const crmClaim = pgTable(
  'crm_claim',
  {
    claimId: recordId(),
    teamId: id().notNull(),
    cusId: id().notNull(),
    salesId: id().notNull(),
    claimDate: writtenAt(),
    /** Empty while it lasts. */
    finishStatus: text().notNull().default(''),
    finishReason: text().notNull().default(''),
    finishDate: dateTime(),
  },
  (table) => [index('crm_claim_record').on(table.cusId)],
)

/** People at a customer or lead. */
export const crmContact = pgTable(
  'crm_contact',
  {
    manId: recordId(),
    teamId: id().notNull(),
    cusId: id(),
    manName: text().notNull(),
    sex: text().$type<'男' | '女'>().notNull().default('男'),
    department: text().notNull().default(''),
    post: text().notNull().default(''),
    mobile: text().notNull().default(''),
    tel: text().notNull().default(''),
    fax: text().notNull().default(''),
    email: text().notNull().default(''),
    remark: text().notNull().default(''),
    /** Who wrote it first, and may change it beside supervisors. */
    editorId: id().notNull(),
  },
  (table) => [index('crm_contact_record').on(table.cusId), index('crm_contact_team').on(table.teamId, table.manId)],
)
