/*
 * Registers the checks of untouched forms for a group of products; `testUntouchedForms` does the
 * work and creates one test per product.
 */
import { testUntouchedForms } from './untouchedForms'

// An address that ends with an id's name, such as "ac/edit?acId", is completed with a sample
// record and may also be saved. "ac/edit?pId=1101" has its value already, so that form is just
// opened and left. Conditions such as `ifApprove: 'N'` choose which record of the list is opened.
testUntouchedForms({
  acct: [
    'voucher/edit',
    ['voucher/edit?vId', 'voucher/getList', { ifApprove: 'N' }],
    'ac/edit?pId=1101',
    ['ac/editname?acId', 'ac/getList', { selfName: '办公费' }],
    'assit/edit?entryId',
  ],
  attend: [
    'work/edit?bukaType=补卡',
    'work/edit?bukaType=请假',
    ['work/edit?fromAdmin=Y&bukaId', 'buka/getList', { applyStatus: '已通过' }],
    'team/editattendtime',
    'team/editleaveday',
    'team/edittemplate',
    'mysetting/editusername',
  ],
  workrept: [
    'rept/edit?reptType=周报&reptDate=2026年第1周',
    ['rept/edit?recId', 'rept/getList', { userName: '林小满' }],
    'team/editdatatemplate',
    'team/edittemplate',
    'team/editteamname',
    'user/editusername?userId',
  ],
  check: [
    ['check/edit?pointId', 'point/getList'],
    'group/edit',
    'group/edit?groupId',
    'point/edit',
    'point/edit?pointId',
  ],
  proj: ['proj/create', 'proj/create_tpl', 'team/create'],
  star: [['star/send?userId', 'user/getList', { userName: '孙芒种' }]],
  office: ['mysetting/editusername', 'mysetting/getmobile', 'reply/edit?projectId=notice'],
  cash: [
    'rec/edit_in',
    'rec/edit_out',
    ['rec/edit_out?recId', 'rec/getList', { isInOut: 'out' }],
    'ac/edit',
    'ac/edit?acId',
    'type/edit?typeId',
    'my/editusername',
  ],
})
