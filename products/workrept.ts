/*
 * Describes one product as plain data: its names, colour, tabs, member texts and the extra rows of
 * its team settings. The object holds no logic of its own, and `satisfies Product` checks it
 * against the shared type while its literal values keep their narrow types. Rows are grouped by
 * where they belong on the settings page, and the row for joining comes from the shared settings.
 */
import { joinApprovalSwitch } from './shared/settings'
import type { Product } from './types'

/**
 * `allowDelayDay` counts days, with two special values: 0 allows only the current day, and -1 sets
 * no limit, so it can't be compared like the other numbers.
 */
export default {
  projectId: 'workrept',
  projectName: '工作小报',
  title: '岚禾工作小报',
  color: '#3a7590',
  sign: 'mdiChartBoxOutline',
  intro: '日报、周报、月报，写得快，看得清',
  group: '协同办公',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: { renamed: '设置成功', ordinaryMay: '拥有基本操作权限', picksEveryone: 'untilName' },
  tabs: [
    { text: '首页', icon: 'home-o', page: 'home/main' },
    { text: '团队', icon: 'friends-o', page: 'rept/main' },
    { text: '统计', icon: 'chart-trending-o', page: 'report/main', push: true },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  ownPage: { page: 'mysetting/main' },
  sharesIntroduction: true,
  teamSettings: {
    note: '邀请成员加入,团队设置等',
    besideApplicants: [joinApprovalSwitch],
    beforeBackup: [
      {
        rows: [
          {
            kind: 'link',
            label: '报告文字内容模板',
            for: 'administrator',
            page: 'team/edittemplate',
            action: '设置',
          },
          {
            kind: 'link',
            label: '报告数据项目模板',
            for: 'administrator',
            page: 'team/editdatatemplate',
            action: '设置',
          },
        ],
      },
      {
        rows: [
          {
            kind: 'choice',
            label: '报告时限',
            note: '允许编辑几天内的报告',
            for: 'administrator',
            field: 'allowDelayDay',
            paths: { update: 'updateAllowDelayDay', field: 'day' },
            choices: [
              { name: '不限', value: -1 },
              { name: '当天', value: 0 },
              { name: '1天', value: 1 },
              { name: '2天', value: 2 },
              { name: '3天', value: 3 },
              { name: '7天', value: 7 },
              { name: '15天', value: 15 },
              { name: '30天', value: 30 },
            ],
            initially: 7,
          },
        ],
      },
    ],
    secondDissolveQuestion: '团队解散后,将无法访问,请再次确定!',
  },
} satisfies Product
