import { sql } from 'drizzle-orm'
import { index, integer, jsonb, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import type { CustomFieldType } from '../../rules/crm'
import { dateTime, day, degrees, id, primaryId, insertTime, yesNo } from '../database/columns'

/**
 * Leads and customers. Both are in one table, so that contacts, comments and follow-ups stay in place when a lead
 * becomes a customer.
 */
export const crmRecord = pgTable(
  'crm_record',
  {
    cusId: primaryId(),
    teamId: id().notNull(),
    ifCus: yesNo('N'),
    /** "Y" while the record is in the public pool, without a salesperson. */
    ifPublic: yesNo('N'),
    salesId: id(),
    cusNo: text().notNull().default(''),
    cusName: text().notNull(),
    /** `cusStatus`, `tags` and `level` contain names from the team's lists, and change when an entry is renamed. */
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
    /** Longitude, then latitude, in the coordinates of Chinese maps (gcj02). */
    gpsJd: degrees(),
    gpsWd: degrees(),
    comeFrom: text().notNull().default(''),
    remark: text().notNull().default(''),
    /** Values of the team's own fields, by field id. */
    customValues: jsonb().$type<Record<string, string>>().notNull().default({}),
    agentId: id(),
    companyKey: text().notNull().default(''),
    /** Id of the same customer in the inventory team that is linked to this team. */
    jxcCusId: id(),
    creatorId: id().notNull(),
    /**
     * For a lead that somebody outside the team has entered: the member who invited them or, if there is none, the
     * administrator.
     */
    inviterId: id(),
    /** When the record was created or, for a former lead, when it became a customer. */
    createDate: insertTime(),
    /**
     * For a customer that was a lead before: when the lead was created, and by whom (`leadCreatorId`) or, for a lead
     * from outside the team, by whose invitation. Null for all other records.
     */
    leadDate: dateTime(),
    leadCreatorId: id(),
    /**
     * All texts that searches look through, joined in one column for speed: a search may read a hundred thousand rows.
     */
    searchText: text().generatedAlwaysAs(
      sql`lower(cus_no || ' ' || cus_name || ' ' || man_name || ' ' || mobile || ' ' || tel)`,
    ),
    statusSince: day()
      .notNull()
      .default(sql`current_date`),
    /** Day on which the current salesperson got the record. */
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
    // Used to find duplicates before a record is saved.
    index('crm_record_number').on(table.teamId, table.cusNo),
    index('crm_record_name').on(table.teamId, table.cusName),
    index('crm_record_mobile').on(table.teamId, table.mobile),
    index('crm_record_tel').on(table.teamId, table.tel),
    index('crm_record_place').on(table.teamId, table.gpsWd),
    index('crm_record_agent').on(table.agentId),
  ],
)

export type CrmRecord = typeof crmRecord.$inferSelect

/** Fields that a team has defined itself, for its customers and leads. */
export const crmField = pgTable(
  'crm_field',
  {
    fieldId: primaryId(),
    teamId: id().notNull(),
    fieldName: text().notNull(),
    fieldType: text().$type<CustomFieldType>().notNull(),
    /** Options, joined by commas. */
    fieldData: text().notNull().default(''),
    ifRequire: yesNo('N'),
    ifCus: yesNo('N'),
    ifLead: yesNo('N'),
    sort: integer().notNull(),
    /** "N" if the field was removed. Records keep their values for it. */
    ifValue: yesNo('Y'),
  },
  (table) => [index('crm_field_team').on(table.teamId, table.sort)],
)

/** Leads and customers that a member has marked as favourites ("关注"). */
export const crmFocus = pgTable(
  'crm_focus',
  { userId: id().notNull(), cusId: id().notNull(), teamId: id().notNull() },
  (table) => [primaryKey({ columns: [table.userId, table.cusId] }), index('crm_focus_record').on(table.cusId)],
)

/** History of who was responsible for a record, and why that ended. */
export const crmClaim = pgTable(
  'crm_claim',
  {
    claimId: primaryId(),
    teamId: id().notNull(),
    cusId: id().notNull(),
    salesId: id().notNull(),
    claimDate: insertTime(),
    /** How the salesperson lost the record, such as "丢公海"; empty for the current salesperson. */
    finishStatus: text().notNull().default(''),
    finishReason: text().notNull().default(''),
    finishDate: dateTime(),
  },
  (table) => [index('crm_claim_record').on(table.cusId)],
)

/** Contact persons of a customer or lead. */
export const crmContact = pgTable(
  'crm_contact',
  {
    manId: primaryId(),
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
    /** Member who added the contact and may change it, as supervisors may. */
    editorId: id().notNull(),
  },
  (table) => [index('crm_contact_record').on(table.cusId), index('crm_contact_team').on(table.teamId, table.manId)],
)
