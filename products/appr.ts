/*
 * Describes the approval product as data, with its roles, tabs, team settings and a guided tour.
 * The tour runs in the order of its list, and each `leadsOn` announces the following entry:
 * 下面将进入设置 stands before `setting/main`. The last entry, `report/main`, has none.
 */
import { dailyReportSwitch, joinApprovalSwitch } from './shared/settings'
import type { Product } from './types'

/**
 * In `besideApplicants` the shared switch is spread first, so the `note` and `tour` written after
 * it win over fields of the same name. `form/main_admin` is both a tab and a step of the tour; a
 * new path is needed in both.
 */
export default {
  projectId: 'appr',
  projectName: '审批',
  title: '岚禾审批',
  color: '#b5523b',
  sign: 'mdiStamper',
  intro: '请假、报销、付款，在手机上申请和审批',
  group: '协同办公',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: {
    groups: 'fromAdmission',
    nameTitle: '设置成员名称及分组',
    showsSupervisor: true,
    ordinaryMay: '拥有基本操作权限',
    rows: [{ label: '上级主管', page: 'user/editsuper', of: 'everyone' }],
  },
  tabs: [
    { text: '审批', icon: 'home-o', page: 'home/main' },
    { text: '流程', icon: 'cluster-o', page: 'form/main_admin', push: true, needs: 'supervisor' },
    { text: '报表', icon: 'chart-trending-o', page: 'report/main' },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  tabColor: '#DD1310',
  ownPage: { page: 'mysetting/main', showsExamScore: true },
  sharesIntroduction: true,
  teamSettings: {
    besideApplicants: [
      {
        ...joinApprovalSwitch,
        note: '开启后,团队成员加入需要管理员审批通过',
        tour: '开启后,团队成员加入需要管理员审批通过',
      },
    ],
    beforeBackup: [{ rows: [dailyReportSwitch('审批')] }],
  },
  tour: [
    { page: 'home/main', leadsOn: '下面将进入设置' },
    { page: 'setting/main', leadsOn: '下面进入团队设置', push: true },
    {
      page: 'team/main',
      leadsOn: '下面进入成员设置',
      push: true,
      says: { members: '审批团队成员的加入申请及设置成员权限', applicants: '审批团队成员的加入申请' },
    },
    { page: 'user/main', leadsOn: '下面将进入审批流程设置', says: { firstMember: '设置成员角色' } },
    { page: 'form/main_admin', leadsOn: '下面将进入流程设置', push: true },
    { page: 'form/edit', leadsOn: '下面将介绍设置条件审批', push: true },
    { page: 'form/editrule', leadsOn: '下面将介绍审批统计报表' },
    { page: 'report/main' },
  ],
} satisfies Product
