import type { SwitchRow } from '../types'

/** Switch for the daily report to all members. Any member may turn it on or off for the whole team. */
export const dailyReportSwitch = (subject: string, requestField = 'ifEnable'): SwitchRow => ({
  kind: 'switch',
  label: `是否开启每日${subject}报告`,
  note: '开启后,将收到推送消息',
  tour: `选择是否开启每日${subject}报告`,
  flag: 'ifEnablePushDailyReport',
  turnedBy: 'everyone',
  notifies: true,
  paths: { update: 'updateIfEnablePushDailyReport', field: requestField },
})

/** Switch for whether the administrator has to admit applicants; if it is off, they join at once. */
export const joinApprovalSwitch: SwitchRow = {
  kind: 'switch',
  label: '加入团队是否要审批',
  flag: 'ifEnableApply',
  turnedBy: 'administrator',
  othersRead: ['需要', '不需要'],
  paths: { update: 'updateIfEnableApply', field: 'ifEnableApply' },
  initially: 'Y',
}

/**
 * Common fields of switches that only the administrator may turn on or off. Other members see "已开启" (on) or "已关闭"
 * (off).
 */
export const administratorSwitchFields = {
  kind: 'switch',
  turnedBy: 'administrator',
  othersRead: ['已开启', '已关闭'],
  busyText: '设置中...',
} satisfies Partial<SwitchRow>

/** Second question before a team is dissolved. Some products have their own text for it. */
export const secondDissolveQuestion = '解散团队后,该团队将无法访问,请再次确认？'
