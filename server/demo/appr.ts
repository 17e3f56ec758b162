/*
 * Sets up who approves a bakery's forms, then replays a list of applications against that setup.
 * `addSampleRecords` changes the forms first, because `addApplications` reads each form again and
 * derives the approvers from it. Each application is inserted, submitted by its applicant, taken
 * through its `steps` in the name of the people listed there, and finally backdated. The states
 * differ only through `steps` and `isDraft`: an application whose steps end early is still waiting
 * for somebody.
 */
import { and, eq, inArray } from 'drizzle-orm'
import { today } from '../../rules/dates'
import type { Decision } from '../../rules/flow'
import { findTeamAndMember, type Membership } from '../calls/guards'
import type { Database } from '../database'
import { findForm, peopleByRules } from '../domain/appr/approvals'
import { decide, forwardStep, saveOrSubmitFlow } from '../domain/flow/steps'
import { apprApply, apprForm } from '../tables/appr'
import { teamMember } from '../tables/teams'
import { backdateApproval, dateAgo } from './shared/dates'
import type { SampleUserIds, SamplePersonKey } from './shared/people'

/**
 * One application to replay. Fields are given by their visible names, which `addApplications`
 * translates to field ids.
 */
interface SampleApplication {
  who: SamplePersonKey
  formName: string
  /**
   * Age that the application gets at the very end; until then it is processed as if submitted now.
   */
  daysAgo: number
  subject: string
  /** Values of the form's fields, by field name. `rows` has those of the form's table. */
  main: Record<string, string>
  /**
   * Left out for forms without a table, which are then stored with an empty list of items.
   */
  rows?: Record<string, string>[]
  /**
   * Passed on to `saveOrSubmitFlow`. A draft has no `steps`, as nobody decides on it.
   */
  isDraft?: true
  /** Decisions of the approvers, in order. */
  steps?: { who: SamplePersonKey; action: Decision | { forwardTo: SamplePersonKey }; remark?: string }[]
}

/** Adds approvers to the bakery's forms, and applications in every state. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  const { lin, zhao, sun, zhou, wu } = people
  // Comes before the applications, because each applicant's membership is read from the database
  // when the application is submitted.
  await db
    .update(teamMember)
    .set({ supervisorUserId: zhao })
    .where(and(eq(teamMember.teamId, teamId), inArray(teamMember.userId, [sun, zhou])))
  // Updates one form of this team by its name. A name that no form has changes nothing and raises
  // no error, so the names below must match exactly. The query runs only when awaited.
  const change = (formName: string, values: Partial<typeof apprForm.$inferInsert>) =>
    db
      .update(apprForm)
      .set(values)
      .where(and(eq(apprForm.teamId, teamId), eq(apprForm.formName, formName)))
  const manager = { userId: zhao, stepName: '主管' }
  const accountant = { userId: wu, stepName: '财务' }
  const owner = { userId: lin, stepName: '老板' }
  await change('请假', { approvers: [manager], ccerIds: [wu] })
  await change('费用报销', { approvers: [manager, accountant] })
  // Holds if the value under the field id `main2` is greater than 5000. The rule works on ids, not
  // on names, which is why `byId` has to translate the values before the rules are applied.
  const isLarge = { fieldId: 'main2', op: '大于', val: '5000', minVal: '', maxVal: '' } as const
  // Without a matching rule, the manager alone approves. The payment of 9600 below is decided by
  // `zhao` and then `lin`, the order of the list in the rule, whereas the draft of 2300 stays
  // under the limit.
  await change('付款', {
    ifFixApprover: 'Y',
    approvers: [manager],
    ccerIds: [wu],
    ruleList: [{ ...isLarge, approvers: [manager, owner], ccerIds: [wu] }],
  })
  await change('用章', { ifNeedSign: 'Y' })

  // The steps have to fit the approvers that the forms' settings yield, in the same order. The
  // claim of 139 has one step for a form with two approvers, so it still waits for the accountant.
  // After a forward, the next step belongs to the person it was forwarded to, as with the oven:
  // `lin` forwards to `ayi`, who rejects.
  await addApplications(db, teamId, people, [
    {
      ...{ who: 'sun', formName: '请假', daysAgo: 12, subject: '孙芒种的请假' },
      main: {
        ...{ 请假类型: '年假', 请假天数: '2', 请假事由: '回老家看父母' },
        ...{ 开始日期: dateAgo(-16), 结束日期: dateAgo(-17) },
      },
      steps: [{ who: 'zhao', action: 'allow', remark: '班已和周白露换好' }],
    },
    {
      ...{ who: 'zhou', formName: '费用报销', daysAgo: 9, subject: '展会差旅费' },
      main: { 报销金额: '486.5', 报销事由: '烘焙展两天，已附票据清单' },
      rows: [
        { 日期: dateAgo(11), 费用类别: '交通', 金额: '126.5', 说明: '高铁往返' },
        { 日期: dateAgo(11), 费用类别: '住宿', 金额: '360', 说明: '一晚' },
      ],
      steps: [
        { who: 'zhao', action: 'allow' },
        { who: 'wu', action: 'allow', remark: '已微信转账' },
      ],
    },
    {
      ...{ who: 'wu', formName: '付款', daysAgo: 7, subject: '面粉厂月结货款' },
      main: {
        ...{ 收款单位: '丰收面粉厂', 付款金额: '9600', 付款方式: '银行转账' },
        ...{ 最晚付款日期: dateAgo(5), 付款事由: '上月面粉，已与送货单核对' },
      },
      steps: [
        { who: 'zhao', action: 'allow' },
        { who: 'lin', action: 'allow' },
      ],
    },
    {
      ...{ who: 'zhou', formName: '采购', daysAgo: 6, subject: '第二台烤箱' },
      main: { 预计金额: '18800', 采购事由: '周末生日蛋糕排不过来' },
      rows: [{ 物品: '层炉烤箱', 规格: '三层六盘', 数量: '1', 预计单价: '18800' }],
      steps: [
        { who: 'lin', action: { forwardTo: 'ayi' }, remark: '周末的订单你最清楚，请算一算一台烤箱还差多少' },
        { who: 'ayi', action: 'reject', remark: '先看两个月的订单量' },
      ],
    },
    {
      ...{ who: 'sun', formName: '费用报销', daysAgo: 3, subject: '送蛋糕的打车费' },
      main: { 报销金额: '58', 报销事由: '客户临时改地址' },
      rows: [{ 日期: dateAgo(4), 费用类别: '交通', 金额: '58' }],
      steps: [{ who: 'zhao', action: 'back', remark: '请补上打车票据' }],
    },
    {
      ...{ who: 'sun', formName: '采购', daysAgo: 2, subject: '包装盒和丝带' },
      main: { 预计金额: '640', 采购事由: '礼盒订单用' },
      rows: [
        { 物品: '八寸蛋糕盒', 规格: '白色', 数量: '200', 预计单价: '2.6' },
        { 物品: '丝带', 规格: '红色，100米', 数量: '6', 预计单价: '20' },
      ],
      steps: [{ who: 'lin', action: { forwardTo: 'wu' }, remark: '请核对上次的单价' }],
    },
    {
      ...{ who: 'zhou', formName: '费用报销', daysAgo: 1, subject: '裱花工具' },
      main: { 报销金额: '139', 报销事由: '旧裱花嘴生锈' },
      rows: [{ 日期: dateAgo(2), 费用类别: '办公', 金额: '139', 说明: '裱花嘴一套' }],
      steps: [{ who: 'zhao', action: 'allow' }],
    },
    {
      ...{ who: 'zhou', formName: '请假', daysAgo: 0, subject: '周白露的请假' },
      main: {
        ...{ 请假类型: '事假', 请假天数: '1', 请假事由: '孩子家长会' },
        ...{ 开始日期: dateAgo(-1), 结束日期: dateAgo(-1) },
      },
    },
    {
      ...{ who: 'wu', formName: '用章', daysAgo: 0, subject: '商场供货合同盖章' },
      main: { 印章: '合同章', 文件名称: '商场甜品柜供货合同', 份数: '2', 用章日期: today() },
    },
    {
      ...{ who: 'lin', formName: '付款', daysAgo: 0, subject: '门店灯箱', isDraft: true },
      main: { 收款单位: '惊蛰广告', 付款金额: '2300', 付款方式: '微信', 付款事由: '旧灯箱不亮了' },
    },
  ])
}

/**
 * Submits and decides the applications with the functions that real ones use, so that the forms' settings choose the
 * approvers.
 */
async function addApplications(
  db: Database,
  teamId: string,
  people: SampleUserIds,
  applications: readonly SampleApplication[],
) {
  // The cast presumes that everybody in `people` already belongs to the team.
  const memberOf = async (who: SamplePersonKey) => (await findTeamAndMember(db, teamId, people[who])) as Membership
  for (const { who, formName, daysAgo, subject, main, rows = [], steps = [], isDraft } of applications) {
    const isNamed = and(eq(apprForm.teamId, teamId), eq(apprForm.formName, formName))
    const [named] = await db.select().from(apprForm).where(isNamed)
    const form = await findForm(db, named!)
    const { formId, versionId, mainList, itemList } = form
    // Goes through the form's fields, not through the values: a field without a value is stored as
    // '', and a value whose name matches no field is dropped silently. A misspelt name in the list
    // above therefore shows up as an empty field.
    const byId = (fields: typeof mainList, values: Record<string, string>) =>
      Object.fromEntries(fields.map(({ fieldId, fieldName }) => [fieldId, values[fieldName] ?? '']))
    // The row has to exist before the flow starts, since `applyId` links the two.
    const [application] = await db
      .insert(apprApply)
      .values({
        ...{ teamId, formId, versionId, subject },
        main: byId(mainList, main),
        items: rows.map((row) => byId(itemList, row)),
      })
      .returning()
    const { applyId } = application!
    const applicant = await memberOf(who)
    // Uses the values as stored, keyed by field id, so that conditions such as `isLarge` find
    // theirs.
    const { approvers, ccerIds } = await peopleByRules(db, applicant.member, form, application!.main)
    await saveOrSubmitFlow(db, applicant, applyId, { approvers, copyTo: ccerIds }, isDraft)
    // Strictly one after another, since each step builds on the state that the previous one left.
    // A string is a decision; an object names the person to forward to.
    for (const { who, action, remark = '' } of steps) {
      const membership = await memberOf(who)
      if (typeof action === 'string') await decide(db, membership, applyId, action, { remark })
      else await forwardStep(db, membership, applyId, { remark, forwardUserId: people[action.forwardTo] })
    }
    // Comes last, when the submission and all decisions have been written.
    await backdateApproval(db, applyId, daysAgo)
  }
}
