import type { SwitchRow } from '../types'

/** Whether everybody gets the day's report on something; any member may turn it. */
export const dailyReport = (about: string, sentAs = 'ifEnable'): SwitchRow => ({
  kind: 'switch',
  label: `是否开启每日${about}报告`,
  note: '开启后,将收到推送消息',
  tour: `选择是否开启每日${about}报告`,
  flag: 'ifEnablePushDailyReport',
  turnedBy: 'everyone',
  paths: { update: 'updateIfEnablePushDailyReport', field: sentAs },
})

/** Whether applicants wait for the administrator; without it they are members at once. */
export const joinApproval: SwitchRow = {
  kind: 'switch',
  label: '加入团队是否要审批',
  flag: 'ifEnableApply',
  turnedBy: 'administrator',
  othersRead: ['需要', '不需要'],
  paths: { update: 'updateIfEnableApply', field: 'ifEnableApply' },
  initially: 'Y',
}

/** A switch of the administrator's, whose state the others read. */
export const administratorsSwitch = {
  kind: 'switch',
  turnedBy: 'administrator',
  othersRead: ['已开启', '已关闭'],
  busyText: '设置中...',
} satisfies Partial<SwitchRow>

/** The second question before a team is dissolved. Some products ask it in their own words. */
export const dissolveAgain = '解散团队后,该团队将无法访问,请再次确认？'
