/*
 * Answers a member's questions about the CRM's figures: today's numbers, rankings, yearly tables
 * and a work report in words. Each endpoint splits the database handle from the rest of its
 * context and hands that rest on as the membership, so the functions in the domain folder do the
 * counting. Left to do here are choosing the period, checking the requested fields and cutting
 * rankings into pages.
 */
import * as v from 'valibot'
import { isDate, period, type PeriodName } from '../../../rules/dates'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import type { Paging } from '../../database/paging'
import { actsMatching } from '../../domain/crm/acts'
import { countCreatedRecords } from '../../domain/crm/counts'
import { dealTotals } from '../../domain/crm/deals'
import {
  actsByMemberAndType,
  countByStatus,
  dealAmountsByMemberAndMonth,
  createdRecordsByMemberAndMonth,
  rankByDealAmount,
  rankByCreatedRecords,
  rankByRecords,
  rankCustomers,
  countWork,
} from '../../domain/crm/reports'
import { settingsOf } from '../../domain/teamRecord'
import { crmAct } from '../../tables/crmDeals'

/**
 * Numbers of today's new customers, new leads and follow-ups, and the amount of today's deals. A tap on a figure opens
 * a list, which must contain exactly the records counted here.
 */
export const getSummary = query(anyMember, {}, async ({ db, ...membership }) => {
  // Taken once, so that the four figures cover the same day even if midnight passes between the
  // awaited counts.
  const today = period('今日')
  return {
    cusQty: await countCreatedRecords(db, membership, 'Y', today),
    leadQty: await countCreatedRecords(db, membership, 'N', today),
    recAmt: (await dealTotals(db, membership, today)).amt,
    actQty: await db.$count(crmAct, actsMatching(membership, today)),
  }
})

/**
 * No user ID is passed to `countWork` here, unlike in `getInfoByReptType`, which counts for the
 * caller alone.
 */
export const getInfo = query(anyMember, {}, async ({ db, ...membership }) => {
  const { acts, customers, leads } = await countWork(db, membership, period('今日'))
  return { todayAct: acts, todayCus: customers, todayLead: leads }
})

export const getList = query(anyMember, {}, async ({ db, ...membership }) => ({
  cusList: await countByStatus(db, membership, 'Y'),
  leadList: await countByStatus(db, membership, 'N'),
}))

const days = { startDate: fields.optionalDate('开始日期'), endDate: fields.optionalDate('结束日期') }
const ranked = { ...days, ...fields.pagingOrAll }
const year = { year: fields.wholeNumber('年份', 1900, 2200) }

/** Returns a page of a ranking, which is always computed as a whole. */
const onPage = <Row>(ranking: readonly Row[], { page, rows }: Paging) => ranking.slice((page - 1) * rows, page * rows)

/**
 * Page 2 with 20 rows takes positions 20 to 39 of the ranking; a page beyond its end is an empty
 * list, not an error.
 */
export const getCusQtyList = query(anyMember, ranked, async ({ db, ...membership }, asked) =>
  onPage(await rankByCreatedRecords(db, membership, asked), asked),
)
/**
 * Accepts no dates, unlike the ranking by created records above.
 */
export const getSalesCusQtyList = query(anyMember, fields.pagingOrAll, async ({ db, ...membership }, asked) =>
  onPage(await rankByRecords(db, membership, 'Y'), asked),
)
export const getLeadQtyList = query(anyMember, fields.pagingOrAll, async ({ db, ...membership }, asked) =>
  onPage(await rankByRecords(db, membership, 'N'), asked),
)
export const getAmtList = query(anyMember, ranked, async ({ db, ...membership }, asked) =>
  onPage(await rankByDealAmount(db, membership, asked), asked),
)
/**
 * The paging goes to `rankCustomers` along with the dates, so `onPage` must not be applied as
 * well: it would cut a second time, and page 2 would come out empty.
 */
export const getCusAmtList = query(anyMember, ranked, ({ db, ...membership }, asked) =>
  rankCustomers(db, membership, asked),
)
export const getCusQtyListByYear = query(anyMember, year, ({ db, ...membership }, { year }) =>
  createdRecordsByMemberAndMonth(db, membership, year),
)
export const getAmtListByYear = query(anyMember, year, ({ db, ...membership }, { year }) =>
  dealAmountsByMemberAndMonth(db, membership, year),
)

/**
 * Adding the first day lets the date check judge a month: "2020-01" is tested as "2020-01-01". The
 * value handed on is still the month without a day.
 */
const month = v.pipe(
  v.string('请选择月份'),
  v.check((month) => isDate(`${month}-01`), '月份不正确'),
)

/**
 * Despite its name, `actDate` carries a month here.
 */
export const getActList = query(anyMember, { actDate: month }, ({ db, ...membership }, { actDate }) =>
  actsByMemberAndType(db, membership, actDate),
)

/**
 * `satisfies` checks that each value is a known period name, while `as const` keeps the exact keys
 * for the type of `reportTypes`.
 */
const periodOf = { 日报: '今日', 周报: '本周', 月报: '本月', 年报: '本年' } as const satisfies Record<
  string,
  PeriodName
>
/**
 * `Object.keys` is typed as plain strings; the cast restores the keys, so that a picked type can
 * index `periodOf`. A report type added there is accepted without a change here.
 */
const reportTypes = Object.keys(periodOf) as (keyof typeof periodOf)[]

/** The caller's work in a period, in words for their work report. */
export const getInfoByReptType = query(
  anyMember,
  { reptType: v.picklist(reportTypes, '报告类型不正确') },
  async ({ db, ...membership }, { reptType }) => {
    const days = period(periodOf[reptType])
    const { customers, leads, acts, deals } = await countWork(db, membership, days, membership.member.userId)
    const { cusLabel, jxcTeamId } = settingsOf(membership.team)
    // The amount is spread in as a list of one or no lines, so leaving it out leaves no blank line
    // in the text.
    return [
      `新增${cusLabel}：${customers}个`,
      `新增线索：${leads}个`,
      `跟进：${acts}次`,
      // If an inventory team is bound to this CRM team, deals are recorded there, not in the CRM.
      ...(jxcTeamId ? [] : [`签单金额：${deals.amt}元`]),
    ].join('\n')
  },
)
