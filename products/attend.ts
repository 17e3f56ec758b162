/*
 * Describes the attendance product as data: roles, tabs, rows for the team settings, starting
 * values and a tour. The rows name the fields they show, and `otherSettings` gives starting values
 * for several of them, so a renamed field has to change in both.
 */
import { dailyReportSwitch } from './shared/settings'
import type { Product } from './types'

/**
 * Counts down from 12 to -11. Index 4 gives 8, which is named 北京时间; 0 gives `UTC +0`, and -11
 * gives `UTC -11`, as a negative number brings its own sign.
 */
const timeZones = Array.from({ length: 24 }, (_, index) => {
  const value = 12 - index
  return { name: value === 8 ? '北京时间' : `UTC ${value < 0 ? '' : '+'}${value}`, value }
})

/**
 * The lines for working hours form two sets, chosen by `inTime2`: four lines for morning and
 * afternoon with it, two for the whole day without it. `inTime` and `outTime` are in both sets
 * under different labels. The starting values need their words here: 无 is shown as 自由打卡 and `none`
 * as 任意打卡. The 8 in `initially` has to be a value in `timeZones`.
 */
export default {
  projectId: 'attend',
  projectName: '考勤',
  title: '岚禾考勤',
  color: '#2f7d6b',
  sign: 'mdiFingerprint',
  intro: '手机打卡，请假、加班、外出自动汇总',
  group: '考勤与薪资',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: {
    roleNote: ['角色说明:', '        主  管：拥有修改已审批记录起止日期的权限', '        普通用户：无上述权限'],
    ordinaryMay: '拥有基本操作权限',
  },
  tabs: [
    { text: '考勤', icon: 'home-o', page: 'home/main' },
    { text: '今日', icon: 'clock-o', page: 'record/main', push: true },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  tabColor: '#DD1310',
  ownPage: { page: 'mysetting/main', showsExamScore: true },
  sharesIntroduction: true,
  teamSettings: {
    beforeBackup: [
      {
        tour: '考勤设置',
        rows: [
          {
            kind: 'link',
            label: '考勤设置',
            page: 'team/editattendtime',
            arrowFor: 'administrator',
            action: '设置',
            lines: [
              { text: '上午上班时间:', field: 'inTime', onlyWith: 'inTime2' },
              { text: '上午下班时间:', field: 'outTime', onlyWith: 'inTime2' },
              { text: '下午上班时间:', field: 'inTime2', onlyWith: 'inTime2' },
              { text: '下午下班时间:', field: 'outTime2', onlyWith: 'inTime2' },
              { text: '上班时间:', field: 'inTime', onlyWithout: 'inTime2' },
              { text: '下班时间:', field: 'outTime', onlyWithout: 'inTime2' },
            ],
            lineWords: { 无: '自由打卡' },
          },
          {
            kind: 'link',
            label: '打卡方式',
            page: 'point/edit',
            arrowFor: 'administrator',
            value: { field: 'pointType', words: { GPS: 'GPS打卡', WIFI: 'WIFI打卡', none: '任意打卡' } },
          },
          { kind: 'link', label: '团队节假日', page: 'team/editleaveday', for: 'administrator' },
          {
            kind: 'choice',
            label: '时区',
            for: 'administrator',
            field: 'timeZone',
            paths: { update: 'updateTimeZone', field: 'timeZone' },
            choices: timeZones,
            initially: 8,
          },
        ],
      },
      { rows: [dailyReportSwitch('考勤')] },
    ],
  },
  otherSettings: {
    inTime: '无',
    outTime: '无',
    inTime2: '',
    outTime2: '',
    pointType: 'none',
    wifiSSID: '',
    reportTemplate: '',
    ifNeedAttend: 'Y',
  },
  tour: [
    { page: 'home/main', leadsOn: '下面将进入今日考勤' },
    { page: 'record/main', leadsOn: '下面将进入设置' },
    { page: 'setting/main', leadsOn: '下面进入团队设置', push: true },
    { page: 'team/main', leadsOn: '下面进入成员设置', push: true },
    { page: 'user/main', says: { firstMember: '设置成员角色' } },
  ],
} satisfies Product
