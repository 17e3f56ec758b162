import { sql } from 'drizzle-orm'
import { index, integer, jsonb, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { dateTime, day, degrees, id, money, primaryId, insertTime, yesNo } from '../database/columns'

/** Follow-ups of leads and customers, such as calls and visits. */
export const crmAct = pgTable(
  'crm_act',
  {
    actId: primaryId(),
    teamId: id().notNull(),
    cusId: id().notNull(),
    opptId: id(),
    actDate: day().notNull(),
    actType: text().notNull(),
    detail: text().notNull(),
    /**
     * Name of the place, with its longitude and latitude in gcj02, the coordinates of Chinese maps. All three fields
     * are empty if no place was given.
     */
    location: text().notNull().default(''),
    gpsJd: degrees(),
    gpsWd: degrees(),
    remindDate: dateTime(),
    editorId: id().notNull(),
    createDate: insertTime(),
  },
  (table) => [
    index('crm_act_record').on(table.cusId, table.actDate),
    index('crm_act_opportunity').on(table.opptId),
    index('crm_act_created').on(table.teamId, table.createDate, table.actId),
    index('crm_act_happened').on(table.teamId, table.actDate, table.actId),
    index('crm_act_editor').on(table.teamId, table.editorId, table.createDate),
  ],
)

/** A reminder that a member has set for themselves, or has taken over from a former member. */
export const reminder = pgTable(
  'reminder',
  {
    remindId: primaryId(),
    teamId: id().notNull(),
    userId: id().notNull(),
    /** "cus" for customers and leads, since a lead may become a customer; "" if the reminder isn't about a record. */
    docType: text().$type<'' | 'cus' | 'oppt'>().notNull().default(''),
    docId: id(),
    subject: text().notNull(),
    remindDate: dateTime().notNull(),
    detail: text().notNull(),
    ifFinish: yesNo('N'),
    ifNoticed: yesNo('N'),
  },
  (table) => [
    index('reminder_of_person').on(table.teamId, table.userId, table.remindDate),
    index('reminder_of_record').on(table.docId),
    index('reminder_due')
      .on(table.remindDate)
      .where(sql`${table.ifNoticed} = 'N'`),
  ],
)

/** An opportunity: a sale that may come about. */
export const crmOppt = pgTable(
  'crm_oppt',
  {
    opptId: primaryId(),
    teamId: id().notNull(),
    cusId: id().notNull(),
    opptName: text().notNull(),
    expectAmt: money(),
    expectDate: day(),
    /**
     * `opptType`, `opptStatus` and `winRate` (in percent) are copied from the team's lists. Editing the lists later
     * doesn't change them.
     */
    opptType: text().notNull().default(''),
    opptStatus: text().notNull().default(''),
    winRate: text().notNull().default(''),
    ownerId: id().notNull(),
    joinerIds: jsonb().$type<string[]>().notNull().default([]),
    remark: text().notNull().default(''),
  },
  (table) => [index('crm_oppt_team').on(table.teamId, table.opptId), index('crm_oppt_record').on(table.cusId)],
)

/** A deal that a customer has signed. */
export const crmDeal = pgTable(
  'crm_deal',
  {
    recId: primaryId(),
    teamId: id().notNull(),
    cusId: id().notNull(),
    salesId: id().notNull(),
    recDate: day().notNull(),
    /** The agreed amount, which may differ from the sum of the lines. */
    amount: money().notNull(),
    detail: text().notNull().default(''),
    createDate: insertTime(),
  },
  (table) => [
    index('crm_deal_date').on(table.teamId, table.recDate, table.recId),
    index('crm_deal_record').on(table.cusId),
    index('crm_deal_sales').on(table.teamId, table.salesId, table.recDate),
  ],
)

export const crmDealLine = pgTable(
  'crm_deal_line',
  {
    recId: id().notNull(),
    position: integer().notNull(),
    teamId: id().notNull(),
    prodId: id().notNull(),
    // Only two decimals, as people see them: the amount must match the quantity and price on screen.
    qty: money().notNull(),
    price: money().notNull(),
    remark: text().notNull().default(''),
  },
  (table) => [primaryKey({ columns: [table.recId, table.position] }), index('crm_deal_line_goods').on(table.prodId)],
)

/** A marketing event, such as a tasting. */
export const crmMarketAct = pgTable(
  'crm_market_act',
  {
    actId: primaryId(),
    teamId: id().notNull(),
    actName: text().notNull(),
    startDate: day().notNull(),
    endDate: day().notNull(),
    detail: text().notNull().default(''),
    editorId: id().notNull(),
  },
  (table) => [index('crm_market_act_team').on(table.teamId, table.startDate)],
)

export const crmMarketCus = pgTable(
  'crm_market_cus',
  {
    actId: id().notNull(),
    cusId: id().notNull(),
    teamId: id().notNull(),
    remark: text().notNull().default(''),
    editorId: id().notNull(),
    createDate: insertTime(),
  },
  (table) => [primaryKey({ columns: [table.actId, table.cusId] }), index('crm_market_cus_record').on(table.cusId)],
)

/** Sales agents, some of whom work for other agents. */
export const crmAgent = pgTable(
  'crm_agent',
  {
    agentId: primaryId(),
    teamId: id().notNull(),
    agentNo: text().notNull(),
    agentName: text().notNull(),
    mobile: text().notNull().default(''),
    /** The agent for whom this one works. */
    pAgentId: id(),
  },
  (table) => [index('crm_agent_team').on(table.teamId, table.agentId), index('crm_agent_above').on(table.pAgentId)],
)
