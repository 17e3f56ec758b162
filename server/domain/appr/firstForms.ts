/*
 * Supplies a team with a starting set of approval forms. A compact table describes each form, and
 * its field lists are expanded into full field records before addForm saves them as the form's
 * first version. Forms refer to their group by name, so each groupName in the table must also be
 * among the names that are entered in the team's list of groups.
 */
import { eq } from 'drizzle-orm'
import type { ApprovalField, ApprovalFieldType } from '../../../rules/appr'
import type { Database } from '../../database'
import { team } from '../../tables/teams'
import { addForm, formGroupListName } from './approvals'
import { addFirstEntries } from '../firstEntries'

/** A field's name, with "*" if it is required, and its type or its options. */
type FirstField = [name: string, type: Exclude<ApprovalFieldType, 'select'> | readonly string[]]

interface FirstForm {
  formName: string
  groupName: string
  remark: string
  main: readonly FirstField[]
  /**
   * Left out if an application of this form has no lines to fill in; its itemList is then saved
   * empty.
   */
  rows?: readonly FirstField[]
}

const forms: readonly FirstForm[] = [
  {
    formName: '请假',
    groupName: '人事',
    remark: '请提前一天提交；病假可以事后补交，并附上病历照片。在考勤打卡的团队，请在【考勤】里请假，否则会记为缺卡。',
    main: [
      ['请假类型*', ['年假', '事假', '病假', '调休', '婚假', '产假', '陪产假', '其它']],
      ['开始日期*', 'date'],
      ['结束日期*', 'date'],
      ['请假天数*', 'digit'],
      ['请假事由*', '多行框'],
    ],
  },
  {
    formName: '费用报销',
    groupName: '财务',
    remark: '每张票据填一行，并拍照上传。审批通过后，凭原始票据到财务领款。',
    main: [
      ['报销金额*', 'digit'],
      ['报销事由*', '多行框'],
    ],
    rows: [
      ['日期*', 'date'],
      ['费用类别*', ['交通', '餐饮', '住宿', '办公', '其它']],
      ['金额*', 'digit'],
      ['说明', 'textbox'],
      ['票据', '文件框'],
    ],
  },
  {
    formName: '付款',
    groupName: '财务',
    remark: '请附上合同或发票。',
    main: [
      ['收款单位*', 'textbox'],
      ['付款金额*', 'digit'],
      ['付款方式*', ['银行转账', '微信', '支付宝', '现金']],
      ['开户行及账号', 'textbox'],
      ['最晚付款日期', 'date'],
      ['付款事由*', '多行框'],
    ],
  },
  {
    formName: '采购',
    groupName: '行政',
    remark: '',
    main: [
      ['预计金额*', 'digit'],
      ['期望到货日期', 'date'],
      ['采购事由*', '多行框'],
    ],
    rows: [
      ['物品*', 'textbox'],
      ['规格', 'textbox'],
      ['数量*', 'digit'],
      ['预计单价', 'digit'],
    ],
  },
  {
    formName: '用章',
    groupName: '行政',
    remark: '请上传要盖章的文件。',
    main: [
      ['印章*', ['公章', '合同章', '财务章', '法人章']],
      ['文件名称*', 'textbox'],
      ['份数*', 'digit'],
      ['用章日期', 'date'],
      ['文件', '文件框'],
    ],
  },
]

/**
 * Ids come from the position in the list: "请假天数*" is fourth in its form's main list, so it becomes
 * "main4", named "请假天数", with ifRequire "Y". The "*" counts only at the end of a name. Options are
 * joined by commas, so no option may contain one.
 */
const fieldsFrom = (list: readonly FirstField[], kind: string): ApprovalField[] =>
  list.map(([name, type], index) => ({
    fieldId: `${kind}${index + 1}`,
    fieldName: name.replace('*', ''),
    ifRequire: name.endsWith('*') ? 'Y' : 'N',
    fieldType: typeof type === 'string' ? type : 'select',
    fieldData: typeof type === 'string' ? '' : type.join(),
  }))

/** Adds the forms that most small companies need. The administrator approves until the team chooses somebody else. */
export async function addFirstForms(db: Database, teamId: string) {
  await addFirstEntries(db, teamId, [{ list: formGroupListName, names: ['人事', '财务', '行政'] }])
  // The team must already exist: without its row, `owner` is undefined and the next line throws
  // before any form is added.
  const [owner] = await db.select({ userId: team.adminId }).from(team).where(eq(team.teamId, teamId))
  const approvers = [{ userId: owner!.userId, stepName: '审批人' }]
  for (const { main, rows = [], ...form } of forms) {
    const [mainList, itemList] = [fieldsFrom(main, 'main'), fieldsFrom(rows, 'row')]
    await addForm(db, { teamId, ...form, mainList, itemList, approvers, ccerIds: [], ruleList: [] })
  }
}
