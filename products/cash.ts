/*
 * Describes the product for recording income and expenses as data: two roles, three tabs, the team
 * settings and a tour that ends at the reports.
 */
import { dailyReportSwitch } from './shared/settings'
import type { Product } from './types'

/**
 * The daily report switch gets a second argument here, `ifEnablePushDailyReport`, besides its
 * label. The tour repeats the paths of all three tabs, so a moved page has to change in both
 * lists.
 */
export default {
  projectId: 'cash',
  projectName: '记账',
  title: '岚禾记账',
  color: '#a8611a',
  sign: 'mdiWallet',
  intro: '记下每一笔收入和支出，随时看清账户余额',
  group: '财务',
  roles: ['操作员', '查阅员'],
  admission: 'roleSheet',
  members: { seniorMay: '可以记账', ordinaryMay: '只能查看' },
  tabs: [
    { text: '记账', icon: 'home-o', page: 'home/main' },
    { text: '报表', icon: 'chart-trending-o', page: 'report/main', push: true },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  tabColor: '#DD1310',
  ownPage: { page: 'my/main', showsExamScore: true },
  sharesIntroduction: true,
  teamSettings: {
    beforeBackup: [{ rows: [dailyReportSwitch('收支', 'ifEnablePushDailyReport')] }],
    secondDissolveQuestion: '团队解散后,将无法访问,请再次确定!',
  },
  tour: [
    { page: 'home/main', leadsOn: '下面将进入设置' },
    { page: 'setting/main', leadsOn: '下面进入团队设置', push: true },
    { page: 'team/main', leadsOn: '下面进入成员设置', push: true },
    { page: 'user/main', leadsOn: '下面将进入报表', says: { firstMember: '设置成员角色' } },
    { page: 'report/main' },
  ],
} satisfies Product
