/*
 * Describes the CRM product as data: roles, tabs, a centre button with things to add, a
 * subscription on the user's own page, and a tour. Some texts contain `{cusLabel}`, the name of a
 * setting whose starting value is in `otherSettings`.
 */
import type { Product } from './types'

/**
 * With the starting value 客户, `新增{cusLabel}` reads 新增客户; the tour uses the same mark, so renaming
 * the setting affects both. The choice for a signed deal depends on `jxcTeamId` through `unless`,
 * whose message gives the reason: a team bound to stock keeping needs no such record.
 */
export default {
  projectId: 'crm',
  projectName: 'CRM',
  title: '岚禾CRM',
  color: '#2f6fb3',
  sign: 'mdiContacts',
  intro: '线索、客户、跟进、签单，一处管好',
  group: '客户与销售',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: {
    groups: 'afterAdmission',
    nameTitle: '设置成员名称及分组',
    ordinaryMay: '拥有数据查看权限',
    rows: [{ label: '设置可看用户', page: 'user/edituserpermit', of: 'ordinary' }],
  },
  tabs: [
    { text: 'CRM', icon: 'home-o', page: 'home/main' },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  tabColor: '#DD1310',
  centreButton: {
    color: '#0079be',
    choices: [
      { text: '新增线索', page: 'lead/edit' },
      { text: '新增{cusLabel}', page: 'cus/edit' },
      {
        text: '新增签单记录',
        page: 'bizrecord/edit',
        unless: { field: 'jxcTeamId', message: '您已绑定进销存，无需添加签单记录' },
      },
      { text: '新增跟进', page: 'act/edit' },
      { text: '新增待办提醒', page: 'remind/main?ifAdd=true' },
    ],
  },
  ownPage: {
    page: 'mysetting/main',
    showsExamScore: true,
    choice: {
      label: '是否订阅报告',
      note: '订阅后将收到推送消息',
      flag: 'ifSubscribeReport',
      paths: { on: 'setSubscribe', off: 'setUnSubscribe' },
    },
  },
  sharesIntroduction: true,
  teamSettings: {},
  otherSettings: { cusLabel: '客户', jxcTeamId: '' },
  tour: [
    { page: 'home/main', leadsOn: '下面将进入设置' },
    { page: 'setting/main', leadsOn: '下面进入团队设置', push: true },
    { page: 'team/main', leadsOn: '下面进入成员设置', push: true },
    {
      page: 'user/main',
      leadsOn: '下面介绍CRM的基础设置',
      push: true,
      says: { firstMember: '设置成员角色,管理员和主管可以查看所有记录,普通用户只可以查看自己相关的记录' },
    },
    { page: 'setting/baseinfosetting', leadsOn: '下面介绍线索及{cusLabel}自定义字段', push: true },
    { page: 'cusfield/main', leadsOn: '下面介绍自定义字段', push: true },
    { page: 'cusfield/edit', leadsOn: '下面介绍统计报告', push: true },
    { page: 'report/main' },
  ],
} satisfies Product
