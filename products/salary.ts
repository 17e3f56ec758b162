/*
 * Describes the salary product, with a team tab for supervisors and an own page whose name and
 * mobile number members can't change themselves. Two team switches control how members see their
 * payslips.
 */
import { secondDissolveQuestion } from './shared/settings'
import type { Product } from './types'

/**
 * Both switches have `for: 'administrator'`, which hides the rows from other members, so they need
 * no `othersRead` texts. They leave out `busyText` and `initially`, so saving shows the default
 * messages and a new team starts with 'N' for both.
 */
export default {
  projectId: 'salary',
  projectName: '工资条',
  title: '岚禾工资条',
  color: '#5b62ab',
  sign: 'mdiReceiptText',
  intro: '工资条发到每个人手机上，只有本人能看',
  group: '考勤与薪资',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: { groups: 'fromAdmission', nameTitle: '设置成员名称及分组', ordinaryMay: '拥有基本操作权限' },
  tabs: [
    { text: '首页', icon: 'home-o', page: 'home/main' },
    { text: '团队', icon: 'friends-o', page: 'teamsalary/main', needs: 'supervisor' },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  ownPage: {
    page: 'mysetting/main',
    showsExamScore: true,
    fixedDetails: '下列项目如需修改,需与管理人员联系',
  },
  teamSettings: {
    afterBackup: [
      {
        rows: [
          {
            kind: 'switch',
            label: '工资条阅后即焚',
            note: '如果开启,员工查看工资条后,将不可再重复查看',
            for: 'administrator',
            flag: 'ifEnableDestroyAfterRead',
            turnedBy: 'administrator',
            paths: { update: 'updateIfEnableDestroyAfterRead', field: 'ifEnableDestroyAfterRead' },
          },
          {
            kind: 'switch',
            label: '工资条姓名打码',
            note: '如果开启,员工查看工资时,姓名会被打码,防止截图',
            for: 'administrator',
            flag: 'ifEnableMarkUserName',
            turnedBy: 'administrator',
            paths: { update: 'updateIfEnableMarkUserName', field: 'ifEnableMarkUserName' },
          },
        ],
      },
    ],
    secondDissolveQuestion,
  },
} satisfies Product
