import * as v from 'valibot'
import { period, type PeriodName } from '../../../rules/dates'
import { query } from '../../calls/endpoint'
import { anyMember } from '../../calls/guards'
import { countCreated } from '../../subjects/crmCounts'
import { settingsOf } from '../../subjects/teamRecord'

/** What has come in today, as the lists show it that open from the numbers. */
export const getSummary = query(anyMember, {}, async ({ db, ...membership }) => ({
  cusQty: await countCreated(db, membership, 'Y', period('今日')),
  leadQty: await countCreated(db, membership, 'N', period('今日')),
}))

const periodOf = { 日报: '今日', 周报: '本周', 月报: '本月', 年报: '本年' } as const satisfies Record<
  string,
  PeriodName
>
const reportTypes = Object.keys(periodOf) as (keyof typeof periodOf)[]

/** What the caller has got in a period, in words for their work report. */
export const getInfoByReptType = query(
  anyMember,
  { reptType: v.picklist(reportTypes, '报告类型不正确') },
  async ({ db, ...membership }, { reptType }) => {
    const own = { ...period(periodOf[reptType]), salesId: membership.member.userId }
    const customers = await countCreated(db, membership, 'Y', own)
    const leads = await countCreated(db, membership, 'N', own)
    return `新增${settingsOf(membership.team).cusLabel}：${customers}个\n新增线索：${leads}个`
  },
)
