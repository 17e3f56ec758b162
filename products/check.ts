/*
 * Describes the product for inspection rounds as data: its roles, tabs and team settings. Most of
 * it is the group of switches under `beforeBackup`, followed by the shared switch for the daily
 * report in a group of its own.
 */
import { dailyReportSwitch } from './shared/settings'
import type { Product } from './types'

/**
 * Each switch written out here pairs a `flag` with two paths, one for turning it on and one for
 * off, so a new switch needs all three. Only the one for pushing results has `notifies`. The tab
 * 巡检点 carries a query, `ifSet=true`, as part of its page.
 */
export default {
  projectId: 'check',
  projectName: '护点安',
  title: '护点安',
  homeTitle: 'vezo',
  color: '#1f7a8c',
  sign: 'mdiQrcodeScan',
  intro: '扫码巡检，异常当场记下，不漏一个点',
  group: '仓库与巡检',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: { ordinaryMay: '拥有基本巡检权限' },
  tabs: [
    { text: '首页', icon: 'home-o', page: 'home/main' },
    { text: '统计', icon: 'chart-trending-o', page: 'report/main' },
    { text: '巡检点', icon: 'location-o', page: 'point/main?ifSet=true', push: true },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  ownPage: { page: 'my/main' },
  sharesIntroduction: true,
  teamSettings: {
    note: '邀请成员加入,团队设置等',
    beforeBackup: [
      {
        rows: [
          {
            kind: 'switch',
            label: '巡检时手动选择巡检点',
            flag: 'ifEnableManual',
            turnedBy: 'everyone',
            paths: { on: 'setManual', off: 'setUnManual' },
          },
          {
            kind: 'switch',
            label: '是否开启巡检组',
            note: '开启巡检组后巡检点将采用分组管理',
            flag: 'ifEnableCheckGroup',
            turnedBy: 'everyone',
            paths: { on: 'setCheckGroup', off: 'setUnCheckGroup' },
          },
          {
            kind: 'switch',
            label: '巡检结果推送',
            note: '开启后将推送所有结果,否则只推送异常结果',
            flag: 'ifPushAllResult',
            turnedBy: 'everyone',
            notifies: true,
            paths: { on: 'setPushAllResult', off: 'setUnPushAllResult' },
          },
        ],
      },
      { rows: [dailyReportSwitch('巡检')] },
    ],
    secondDissolveQuestion: '团队解散后,将无法访问,请再次确定!',
  },
} satisfies Product
