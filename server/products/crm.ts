/*
 * Connects customer work to what the server does for all products. New teams get a list of
 * statuses and one of levels, several kinds of documents can be commented on, and subscribed
 * members get a report on new work. Agents and market activities come without `maySee`, so every
 * member of the team may see them; the other kinds each bring a check.
 */
import type { RecordKind } from '../../rules/crm'
import { addFirstEntries } from '../domain/firstEntries'
import { crmRecord, type CrmRecord } from '../tables/crm'
import { maySeeAct } from '../domain/crm/acts'
import { maySeeDeal } from '../domain/crm/deals'
import { maySeeOppt } from '../domain/crm/opportunities'
import { crmAct, crmAgent, crmDeal, crmMarketAct, crmOppt } from '../tables/crmDeals'
import { maySeeRecord } from '../domain/crm/records'
import { countNewWork } from '../domain/crm/reports'
import { withQuantity } from '../domain/noticeTexts'
import { settingsOf } from '../domain/teamRecord'
import { documentKind, type ProductWork } from './types'

/**
 * An entry for the status list. The fixed stage goes along as a detail of the name, which ties a
 * name such as '初步接触' to '阶段一'.
 */
const status = (sysStatus: string, ...names: string[]) => ({ list: 'crm/cusstatus', details: { sysStatus }, names })

/** Statuses and levels for the customers of a new team: one status for each sales stage. */
const firstEntries = [
  status('阶段一', '初步接触'),
  status('阶段二', '需求确认'),
  status('阶段三', '方案报价'),
  status('阶段四', '商务谈判'),
  status('阶段五', '准备签约'),
  status('结束-成单', '已成交'),
  status('结束-输单', '已流失'),
  status('结束-无效', '无效'),
  { list: 'crm/cuslevel', names: ['重要', '普通', '一般'] },
]

/**
 * Customers and leads are rows of the same table with the same access check. `kind` only chooses
 * the page: 'lead' leads to /crm/lead/info.
 */
const record = (kind: RecordKind) =>
  documentKind(crmRecord, 'cusId', {
    maySee: maySeeRecord,
    page: ({ cusId, teamId }: CrmRecord) => `/crm/${kind}/info?cusId=${cusId}&teamId=${teamId}`,
  })

export default {
  documents: {
    cus: record('cus'),
    lead: record('lead'),
    act: documentKind(crmAct, 'actId', {
      maySee: maySeeAct,
      page: ({ actId, teamId }) => `/crm/act/info?actId=${actId}&teamId=${teamId}`,
    }),
    oppt: documentKind(crmOppt, 'opptId', {
      maySee: maySeeOppt,
      page: ({ opptId, teamId }) => `/crm/oppt/info?opptId=${opptId}&teamId=${teamId}`,
    }),
    bizrecord: documentKind(crmDeal, 'recId', {
      maySee: maySeeDeal,
      page: ({ recId, teamId }) => `/crm/bizrecord/info?recId=${recId}&teamId=${teamId}`,
    }),
    agent: documentKind(crmAgent, 'agentId', {
      page: ({ agentId, teamId }) => `/crm/agent/info?agentId=${agentId}&teamId=${teamId}`,
    }),
    marketAct: documentKind(crmMarketAct, 'actId', {
      page: ({ actId, teamId }) => `/crm/marketact/info?actId=${actId}&teamId=${teamId}`,
    }),
  },

  async subscribedReport(db, membership, entered) {
    const { customers, leads, acts, deals } = await countNewWork(db, membership, entered)
    // `cusLabel` is the team's own word for its customers and becomes part of the first figure's
    // name.
    const { cusLabel, jxcTeamId } = settingsOf(membership.team)
    const figures = [
      [`新增${cusLabel}`, customers, '个'],
      ['新增线索', leads, '个'],
      ['跟进', acts, '次'],
      // Leaves out deals if the team is linked to an inventory team: members then enter them there.
      ...(jxcTeamId ? [] : [['签单', deals, '笔'] as const]),
    ] as const
    // One count above zero is enough to pass on all figures, zeros included: 2 customers, 0 leads
    // and 5 follow-ups hand over '2个', '0个' and '5次'. If all are zero, the function ends without a
    // value, which means no report. Deals of a team with `jxcTeamId` are not among the figures, so
    // they can't cause a report.
    if (figures.some(([, count]) => count))
      return figures.map(([name, count, unit]) => withQuantity(name, count + unit)).join('，')
  },

  addFirstRecords: (db, teamId) => addFirstEntries(db, teamId, firstEntries),
} satisfies ProductWork
