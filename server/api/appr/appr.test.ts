/*
 * Tests approval applications through the server's paths, with five members of a sample team as
 * callers. Before each test, a new form is designed; `apply` then hands in an application as sun,
 * `take` leads it through steps written as short words, and `standing` sums up the result in one
 * line. A test that needs another form must assign `formId` before it applies, because
 * `contentFor` reads that variable when called. The team and `sentMessages` are shared by the
 * tests, so they filter by application or form, or compare with a starting value, and bring back
 * members whom they removed.
 */
import { eq } from 'drizzle-orm'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { sentMessages } from '../../external/standIns'
import { flow, flowStep } from '../../tables/flow'
import { openSampleTeam, type Caller } from '../../testing/server'

/** lin is the administrator, zhao a supervisor; sun applies. */
const { testServer, lin, zhao, sun, zhou, wu, teamId } = await openSampleTeam('appr')
/**
 * Lets step strings and `idsOf` refer to people by name.
 */
const callers: Record<string, Caller> = { lin, zhao, sun, zhou, wu }

// Once is enough for the whole run: `design` puts its forms into this group unless a test names
// another.
beforeAll(async () => {
  await lin('/appr/formgroup/create', { teamId, groupName: '测试' })
})

/**
 * Only this field is required, so a test that replaces mainList has to repeat it or gets an error
 * about it.
 */
const amount = { fieldId: 'amount', fieldName: '金额', fieldType: 'digit', ifRequire: 'Y' }
/**
 * Options are separated by commas: this field offers 日常 and 差旅.
 */
const kind = { fieldId: 'kind', fieldName: '类别', fieldType: 'select', fieldData: '日常,差旅' }
const day = { fieldId: 'day', fieldName: '日期', fieldType: 'date' }

/**
 * Changes from test to test, so helpers must read it when they are called, not when they are
 * defined.
 */
let formId: string
/**
 * Creates a form and returns its id. `more` is spread last and can replace any default. If the
 * server refuses the form, its message is thrown, so that tests of bad rules can use
 * `rejects.toThrow`.
 */
const design = async (more: object = {}) => {
  const form = { teamId, formName: '付款', groupName: '测试', mainList: [amount, kind], itemList: [day], ...more }
  const { obj, msg } = await lin('/appr/form/create', form)
  if (!obj) throw new Error(msg)
  return obj.formId as string
}
// A form of its own for each test, so that changes to its fields and rules don't reach the next
// test.
beforeEach(async () => void (formId = await design()))

/**
 * Turns names into the comma-separated ids that the server takes: "zhao wu" becomes zhao's id, a
 * comma and wu's id, in that order. Blank parts are dropped before the lookup.
 */
const idsOf = (names: string) =>
  names
    .split(' ')
    .filter(Boolean)
    .map((name) => callers[name]!.userId)
    .join()
/**
 * An application for 800, an amount that the rules in these tests place above a limit of 500 and
 * below one of 5000.
 */
const contentFor = (approvers: string, more: object = {}) => ({
  formId,
  subject: '买面粉',
  mainList: [{ fieldId: 'amount', value: '800' }],
  approverIds: idsOf(approvers),
  ...more,
})
/**
 * Returns the id of a new application by sun, which is handed in at once unless `more` makes it a
 * draft. A refusal throws, so tests that expect one use `submit` instead.
 */
async function apply(approvers: string, more: object = {}) {
  const { obj, msg } = await sun('/appr/apply/create', { teamId, ...contentFor(approvers, more) })
  if (!obj) throw new Error(msg)
  return obj.applyId as string
}
/**
 * Reads as lin, because the administrator can read applications at each stage, drafts included.
 */
const read = async (applyId: string) => (await lin('/appr/apply/getInfo', { applyId })).obj

/** Where the application stands: its status, whose step is open, and the results so far. */
async function standing(applyId: string) {
  const { applyStatus, currentApproverName, approveList } = await read(applyId)
  // Shortens a step to surname and result, such as "赵同意". The whole line reads "审批中周白露 赵同意 周审批中":
  // status and current approver first, then the steps in order. Once an application is decided, no
  // name follows the status.
  const results = approveList.map((step: any) => step.approverName[0] + step.approveResult)
  return [applyStatus + currentApproverName, ...results].join(' ')
}

/**
 * The words have two characters each, as the pattern in `take` requires. The entries are functions
 * because `formId` isn't set yet when this table is built. `take` adds the applyId to each body.
 */
const steps: Record<string, (applyId: string) => [path: string, body?: object]> = {
  提交: () => ['apply/submit'],
  撤回: () => ['apply/recall'],
  重交: () => ['apply/update', contentFor('zhao zhou')],
  存稿: () => ['apply/update', contentFor('zhao zhou', { ifDraft: 'Y' })],
  删除: () => ['apply/delete'],
  同意: () => ['applyApprove/allow'],
  拒绝: () => ['applyApprove/reject'],
  // The line break is deliberate: the notice to the applicant must show this reason on one line,
  // as "缺发票 请补上".
  退回: () => ['applyApprove/back', { remark: '缺发票\n请补上' }],
  转交: () => ['applyApprove/forward', { forwardUserId: wu.userId }],
  // Puts wu in zhou's place, so zhou's open step disappears and wu gets one.
  修改: () => ['applyApprove/update', contentFor('zhao wu')],
}

/** Takes steps such as "zhao同意" (zhao approves). With "!" at the end, the server must refuse the step. */
async function take(applyId: string, way: string) {
  // The steps run one after another, since each depends on the state that the one before it left.
  for (const step of way.split(' ').filter(Boolean)) {
    // Splits "zhao退回!" into "zhao", "退回" and "!". A mistyped step gives null, and taking it apart
    // throws, so the mistake can't go unnoticed.
    const [, who, act, isRefused] = /^([a-z]+)(..)(!?)$/.exec(step)!
    const [path, body] = steps[act!]!(applyId)
    const { state, msg } = await callers[who!]!(`/appr/${path}`, { applyId, ...body })
    // Step and message stand on both sides, so they can't fail the comparison but appear in the
    // output if the success flag differs.
    expect([step, state === 'success', msg]).toEqual([step, !isRefused, msg])
  }
}

// Each row starts with zhao's step open and zhou's to follow. Forwarding marks a step as 转交 and
// puts the new approver's step right after it. Recalling resets decisions, yet a forwarded step
// stays with its new approver: "草稿 吴审批中 周审批中". After a rejection, the remaining steps still read
// 审批中, although nobody can decide them.
test.each([
  ['', '审批中赵立春 赵审批中 周审批中'],
  ['zhao同意', '审批中周白露 赵同意 周审批中'],
  ['zhao同意 zhou同意', '已通过 赵同意 周同意'],
  ['zhao同意 zhou拒绝', '已否决 赵同意 周拒绝'],
  ['zhao同意 zhou退回', '已退回 赵同意 周退回'],
  ['zhao同意 zhou退回 sun重交', '审批中赵立春 赵审批中 周审批中'],
  ['zhao同意 zhou退回 sun存稿 sun提交', '审批中赵立春 赵审批中 周审批中'],
  ['zhao转交', '审批中吴霜降 赵转交 吴审批中 周审批中'],
  ['zhao转交 wu同意 zhou转交 wu同意', '已通过 赵转交 吴同意 周转交 吴同意'],
  ['zhao转交 wu同意 sun撤回', '草稿 吴审批中 周审批中'],
  ['zhao同意 sun撤回 sun提交', '审批中赵立春 赵审批中 周审批中'],
  ['zhao修改', '审批中赵立春 赵审批中 吴审批中'],
  ['zhao同意 zhou修改', '审批中吴霜降 赵同意 吴审批中'],
  ['zhao退回 sun提交', '审批中赵立春 赵审批中 周审批中'],
  // Refused steps change nothing.
  ['zhou同意! sun同意! sun提交! sun重交! sun删除! zhao撤回! lin同意!', '审批中赵立春 赵审批中 周审批中'],
  ['zhao同意 zhao退回! zhao转交! zhao修改!', '审批中周白露 赵同意 周审批中'],
  ['zhao拒绝 sun撤回! sun重交! sun提交! sun删除! zhao同意!', '已否决 赵拒绝 周审批中'],
  ['sun撤回 zhao同意! zhou删除! zhao提交!', '草稿 赵审批中 周审批中'],
])('an application’s status after the steps: %s', async (way, expected) => {
  const applyId = await apply('zhao zhou')
  await take(applyId, way)
  expect(await standing(applyId)).toBe(expected)
})

/**
 * The text that an approver receives, made up of the applicant, the name of the form and the
 * subject.
 */
const question = '孙芒种的申请等待您审批：付款 买面粉'
// Only the approver whose turn it is hears of an application, so zhou is told after zhao has
// approved. A correction that leaves the open step alone sends nothing: in "zhao修改 zhao同意", zhao
// gets one message, and wu gets one when the step opens. A final approval, a rejection or a return
// goes to the applicant.
test.each([
  [
    'zhao zhou',
    'zhao同意 zhou同意',
    [`赵立春 ${question}`, `周白露 ${question}`, '孙芒种 您的申请已通过：付款 买面粉'],
  ],
  ['zhao zhou', 'zhao转交 wu拒绝', [`赵立春 ${question}`, `吴霜降 ${question}`, '孙芒种 您的申请已否决：付款 买面粉']],
  [
    'zhao',
    'zhao退回 sun存稿 sun提交',
    [`赵立春 ${question}`, '孙芒种 您的申请已退回：付款 买面粉，理由：缺发票 请补上', `赵立春 ${question}`],
  ],
  ['zhao zhou', 'zhao修改 zhao同意', [`赵立春 ${question}`, `吴霜降 ${question}`]],
  ['zhao zhou', 'zhao同意 zhou修改', [`赵立春 ${question}`, `周白露 ${question}`, `吴霜降 ${question}`]],
  // Nobody is notified of their own step.
  ['sun zhao zhao', 'sun同意 zhao同意', [`赵立春 ${question}`]],
  ['zhao sun', 'zhao同意 sun同意', [`赵立春 ${question}`, `孙芒种 ${question}`]],
])(
  'approvers are notified when it is their turn, and the applicant of the result: %s, %s',
  async (approvers, way, expected) => {
    const applyId = await apply(approvers)
    await take(applyId, way)
    const page = `\n/appr/apply/info?applyId=${applyId}&teamId=${teamId}`
    // Messages of other tests are in the list, too, so they are told apart by the page address
    // with this applyId at their end. The list holds the newest first. `filter` makes a new array,
    // so reversing it doesn't disturb the shared one.
    const told = sentMessages.filter(({ text }) => text.endsWith(page)).reverse()
    expect(told.map(({ to, text }) => `${to} ${text.replace(page, '')}`)).toEqual(expected)
  },
)

/**
 * Gives back the server's whole reply, whether accepted or refused, for tests that look at the
 * message.
 */
const submit = (more: object = {}, approvers = 'zhao') =>
  sun('/appr/apply/create', { teamId, ...contentFor(approvers, more) })
/**
 * `more` can hold the stepId of a page that was opened earlier, or nothing, in which case the
 * server takes the step that is open.
 */
const allow = (caller: Caller, applyId: string, more: object = {}) =>
  caller('/appr/applyApprove/allow', { applyId, ...more })

test('a double tap on "同意" takes only one of an approver’s two steps', async () => {
  const applyId = await apply('zhao zhao')
  const { stepId } = await read(applyId)
  // Both requests name the first step. Once one of them has decided it, the other must fail,
  // although zhao is also the approver of the step that is now open. Either may win, hence the
  // sorted states.
  const replies = await Promise.all([1, 2].map(() => allow(zhao, applyId, { stepId })))
  expect(replies.map(({ state }) => state).sort()).toEqual(['error', 'success'])
  expect(await standing(applyId)).toBe('审批中赵立春 赵同意 赵审批中')
})

test('an approver who was about to decide learns that the application was recalled', async () => {
  const applyId = await apply('zhao')
  await sun('/appr/apply/recall', { applyId })
  // zhao, whose turn it was, learns the reason. zhou has no part in this application and is turned
  // away without hearing of its state.
  expect((await allow(zhao, applyId)).msg).toBe('申请人已撤回申请')
  expect((await allow(zhou, applyId)).state).toBe('noPermit')
})

test('an approver’s correction is refused once its step is decided, even if they have the next step, too', async () => {
  const applyId = await apply('zhao zhao')
  const { stepId } = await read(applyId)
  await allow(zhao, applyId, { stepId })
  // The stepId belongs to the step that zhao has just approved. zhao may act on the next step, so
  // the guard lets the request through, and only the stepId shows that the page is outdated.
  const changed = { applyId, stepId, ...contentFor('zhao zhao', { subject: '买糖' }) }
  const late = await zhao('/appr/applyApprove/update', changed)
  expect(late).toMatchObject({ isOutdated: true, msg: expect.stringContaining('申请已有新的进展，现在是“审批中”') })
  // The refusal covers the content as well as the steps: the new subject wasn't saved.
  expect((await read(applyId)).subject).toBe('买面粉')
})

test('an approver can neither change finished steps nor choose people who have left', async () => {
  const applyId = await apply('zhao zhou')
  await allow(zhao, applyId)
  const change = (approvers: string) =>
    zhou('/appr/applyApprove/update', { applyId, ...contentFor(approvers, { subject: '改了' }) })
  // The list that a correction sends covers the finished steps, too. "zhou wu" leaves out zhao,
  // who has already approved.
  expect((await change('zhou wu')).msg).toBe('已完成的审批步骤不能修改')
  // This list keeps the finished step but names nobody for the steps still to come.
  expect((await change('zhao')).msg).toBe('请选择审批人')
  await lin('/appr/user/setUnValue', { teamId, userId: wu.userId })
  expect((await change('zhao zhou wu')).msg).toBe('审批人“吴霜降”已不是团队成员，请更换审批人')
  expect((await submit({}, 'wu')).msg).toBe('审批人“吴霜降”已不是团队成员，请更换审批人')
  // Membership is checked when an application is handed in, so a draft may name somebody who has
  // left.
  expect((await submit({ ifDraft: 'Y' }, 'wu')).state).toBe('success')
  // wu must be back for the correction below and for the tests that follow.
  await lin('/appr/user/setValue', { teamId, userId: wu.userId })
  expect((await change('zhao zhou wu')).state).toBe('success')
  expect(await read(applyId)).toMatchObject({ subject: '改了', applyStatus: '审批中' })
})

test('the administrator stands in for an approver who has left, for as long as they are away', async () => {
  // zhou comes first, so that the step left behind by zhou's absence is the open one.
  formId = await design({ ifFixApprover: 'Y', approverIds: idsOf('zhou zhao') })
  const leave = () => lin('/appr/user/setUnValue', { teamId, userId: zhou.userId })
  const comeBack = () => lin('/appr/user/setValue', { teamId, userId: zhou.userId })
  // Counts applications of this test's form only, which keeps those of other tests out.
  const waits = async (caller: Caller) =>
    (await caller('/appr/applyApprove/getMyNeedApproveList', { teamId, formId })).obj.total
  // The subject consists of the applicant's name and the form's name. The notice further down
  // doesn't repeat it and ends after "付款".
  const applyId = await apply('', { subject: '孙芒种的付款' })
  const { stepId } = await read(applyId)
  // While zhou is a member, being the administrator gives lin neither the permission to approve
  // nor an entry in the list.
  expect([(await allow(lin, applyId)).state, await waits(lin)]).toEqual(['noPermit', 0])

  await leave()
  expect(sentMessages[0]).toMatchObject({ to: '林小满', text: expect.stringMatching(/^周白露已离开.*由您代为审批/) })
  // The step passes to lin and not to zhao, the next approver in line.
  expect([await waits(lin), await waits(zhao)]).toEqual([1, 0])
  // lin is the current approver, but the step still carries zhou's name. That is how it can return
  // to zhou later.
  expect(await standing(applyId)).toBe('审批中林小满 周审批中 赵审批中')
  expect((await read(applyId)).approveList[0].approveRemark).toBe('已不是团队成员，由管理员“林小满”代为审批')
  expect((await allow(zhao, applyId)).state).not.toBe('success')

  // A recalled application can be handed in again, though the approver whom the form prescribes has left.
  await sun('/appr/apply/recall', { applyId })
  expect((await sun('/appr/apply/submit', { applyId })).msg).toBe('提交成功')
  expect(sentMessages[0]).toMatchObject({
    to: '林小满',
    text: expect.stringContaining('孙芒种的申请等待您审批：付款\n'),
  })
  expect(await waits(lin)).toBe(1)
  await comeBack()
  // Once zhou is back, the step is zhou's again and lin loses the permission, without anybody
  // forwarding it.
  expect([(await allow(lin, applyId)).state, await waits(zhou)]).toEqual(['noPermit', 1])

  await leave()
  // This stepId was read before the application was recalled and handed in again, so it no longer
  // names the open step. Without a stepId, lin's approval succeeds.
  expect((await allow(lin, applyId, { stepId })).msg).toContain('申请已有新的进展')
  expect((await allow(lin, applyId)).msg).toBe('已同意')
  expect(await standing(applyId)).toBe('审批中赵立春 周转交 林同意 赵审批中')
  const other = await apply('')
  expect((await lin('/appr/applyApprove/forward', { applyId: other, forwardUserId: wu.userId })).msg).toBe('已转交')
  // Here two handovers are recorded, from zhou to lin and from lin to wu.
  expect(await standing(other)).toBe('审批中吴霜降 周转交 林转交 吴审批中 赵审批中')
  // Later tests need zhou as a member.
  await comeBack()
})

// Each row spoils one thing in an application that would otherwise be accepted. The rows about an
// option and an unknown field repeat the amount, because its absence would be an error of its own.
// The last row names sun twice to show that two steps of the applicant still count as approving
// alone.
test.each<[missing: string, more: object, message: string]>([
  ['a subject', { subject: ' ' }, '请输入主题'],
  ['a required field', { mainList: [] }, '请填写“金额”'],
  ['a number', { mainList: [{ fieldId: 'amount', value: '很多' }] }, '“金额”必须是数字'],
  [
    'an option',
    {
      mainList: [
        { fieldId: 'amount', value: '1' },
        { fieldId: 'kind', value: '私事' },
      ],
    },
    '请重新选择“类别”',
  ],
  ['a date', { itemList: [{ itemId: 1, fieldId: 'day', value: '明天' }] }, '明细表第1行：“日期”的日期不正确'],
  [
    'a known field',
    {
      mainList: [
        { fieldId: 'amount', value: '1' },
        { fieldId: 'x', value: '1' },
      ],
    },
    '该流程的内容项刚刚修改过，请重新打开后填写',
  ],
  ['approvers', { approverIds: '' }, '请选择审批人'],
  ['another approver than the applicant', { approverIds: idsOf('sun sun') }, '审批人不能只有您自己，请添加其他审批人'],
])('nothing is handed in without %s', async (_, more, message) => {
  expect((await submit(more)).msg).toBe(message)
})

test('only the administrator can choose to approve alone for themselves, but forms can prescribe it to others', async () => {
  const refusal = '审批人不能只有您自己，请添加其他审批人'
  // The rule about approving alone applies when an application is handed in, so it can be saved as
  // a draft.
  const draft = await apply('sun', { ifDraft: 'Y' })
  expect((await sun('/appr/apply/submit', { applyId: draft })).msg).toBe(refusal)
  const applyId = await apply('sun zhao')
  // sun has the first step and may therefore correct the application, but can't use that to remove
  // zhao.
  expect((await sun('/appr/applyApprove/update', { applyId, ...contentFor('sun') })).msg).toBe(refusal)
  expect((await lin('/appr/apply/create', { teamId, ...contentFor('lin') })).msg).toBe('提交成功')

  // Both forms name sun as approver. If the form only suggests its approvers, sun is shown lin
  // instead and hands in with lin. If it prescribes them, sun stays and may approve alone.
  for (const [ifFixApprover, proposed] of [
    ['N', lin],
    ['Y', sun],
  ] as const) {
    formId = await design({ approverIds: sun.userId, ifFixApprover })
    expect((await sun('/appr/form/getInfo', { formId })).obj.approverList).toMatchObject([{ userId: proposed.userId }])
    expect((await submit({ approverIds: proposed.userId })).msg).toBe('提交成功')
  }
})

test('if the form prescribes approvers and signatures, the request can’t change them', async () => {
  // "supervisor" stands for the applicant's own supervisor, who is zhao in sun's case. Above 5000
  // the rule's list applies, with step names matched by position: 主管 for the supervisor, 老板 for
  // lin.
  formId = await design({
    ifFixApprover: 'Y',
    ifNeedSign: 'Y',
    approverIds: 'supervisor',
    ruleList: [
      { fieldId: 'amount', op: '大于', val: '5000', approverIds: `supervisor,${lin.userId}`, stepNames: '主管,老板' },
    ],
  })
  // More than 5000, so the rule applies.
  const mainList = [{ fieldId: 'amount', value: '6000' }]
  const shown = (await sun('/appr/form/getInfo', { formId, mainList })).obj.approverList
  expect(shown.map((each: any) => each.stepName + each.userName)).toEqual(['主管赵立春', '老板林小满'])
  // The request names sun as the approver, which has no effect: the next line finds zhao and lin.
  const applyId = (await submit({ mainList }, 'sun')).obj.applyId
  expect(await standing(applyId)).toBe('审批中赵立春 赵审批中 林审批中')
  expect((await allow(zhao, applyId)).msg).toBe('您还没有签名')

  // 吴霜降 has no supervisor.
  const ofWu = { teamId, ...contentFor(''), mainList }
  expect((await wu('/appr/apply/create', ofWu)).msg).toBe('您还没有上级主管，请联系管理员设置后再提交')
  // A draft can be saved without a supervisor. The approvers are worked out anew when it is handed
  // in, and by then wu has one.
  const draft = (await wu('/appr/apply/create', { ...ofWu, ifDraft: 'Y' })).obj
  await lin('/appr/user/updateSupervisorUserId', { teamId, userId: wu.userId, supervisorUserId: zhao.userId })
  expect((await wu('/appr/apply/submit', draft)).state).toBe('success')
  expect(await standing(draft.applyId)).toBe('审批中赵立春 赵审批中 林审批中')
})

test('drafts and returned applications show the approvers that the form prescribes today', async () => {
  // The amount of 800 exceeds 500, so this rule decides for all three applications: zhao approves
  // instead of zhou, and zhou gets a copy.
  const rule = { fieldId: 'amount', op: '大于', val: '500', approverIds: idsOf('zhao'), ccerIds: zhou.userId }
  const fixed = { ifFixApprover: 'Y', ifFixCcer: 'Y', approverIds: idsOf('zhou'), ruleList: [rule] }
  formId = await design(fixed)
  // The three cases to compare: not yet handed in, sent back to the applicant, and waiting for
  // approval.
  const [draft, returned, running] = [await apply('', { ifDraft: 'Y' }), await apply(''), await apply('')]
  await zhao('/appr/applyApprove/forward', { applyId: returned, forwardUserId: zhou.userId })
  await zhou('/appr/applyApprove/back', { applyId: returned })

  const changed = { ...fixed, ruleList: [{ ...rule, approverIds: 'supervisor,' + wu.userId, ccerIds: lin.userId }] }
  // An update replaces the form's lists of fields, and a field left out would be removed, so the
  // unchanged ones are sent again.
  const sameFields = { formName: '付款', groupName: '测试', mainList: [amount, kind], itemList: [day] }
  expect((await lin('/appr/form/update', { formId, ...sameFields, ...changed })).msg).toBe('保存成功')

  const namesIn = ({ approveList, ccerList }: any) =>
    [...approveList.map((step: any) => step.approverName), '抄送', ...ccerList.map((one: any) => one.userName)].join(
      ' ',
    )
  // For sun, "supervisor" means 赵立春. wu comes from the changed rule, and the copy now goes to lin
  // instead of zhou.
  const today = '赵立春 吴霜降 抄送 林小满'
  expect(namesIn(await read(draft))).toBe(today)
  // A returned application keeps its past steps in approveList, so the people for the next round
  // are listed separately under `next`.
  expect(namesIn((await read(returned)).next)).toBe(today)
  expect(await standing(returned)).toBe('已退回 赵转交 周退回')
  // An application that waits for approval keeps the approvers it was handed in with.
  expect(await standing(running)).toBe('审批中赵立春 赵审批中')
  for (const applyId of [draft, returned]) {
    expect((await sun('/appr/apply/submit', { applyId })).msg).toBe('提交成功')
    expect(namesIn(await read(applyId))).toBe(today)
  }
})

test('if an approver corrects the amount, the form’s rules add approvers', async () => {
  formId = await design({
    ifFixApprover: 'Y',
    approverIds: 'supervisor',
    ruleList: [{ fieldId: 'amount', op: '大于', val: '5000', approverIds: `supervisor,${lin.userId}` }],
  })
  const applyId = await apply('')
  // Names no approvers, as the form prescribes them. What changes the steps is the amount alone.
  const change = (caller: Caller, value: string) =>
    caller('/appr/applyApprove/update', { applyId, ...contentFor('', { mainList: [{ fieldId: 'amount', value }] }) })
  await zhao('/appr/applyApprove/forward', { applyId, forwardUserId: wu.userId })
  await change(wu, '900')
  // 900 is below the limit, and the form's own list doesn't undo the handover from zhao to wu.
  expect(await standing(applyId)).toBe('审批中吴霜降 赵转交 吴审批中')
  await change(wu, '6000')
  // The rule asks for the supervisor and lin. zhao has already passed the step on, so only lin is
  // added.
  expect(await standing(applyId)).toBe('审批中吴霜降 赵转交 吴审批中 林审批中')
  await allow(wu, applyId)
  await change(lin, '900')
  // By now it is lin's turn. Lowering the amount to 900 no longer takes that step away.
  expect(await standing(applyId)).toBe('审批中林小满 赵转交 吴同意 林审批中')
})

test('an approver sees who is added for a corrected amount, and may choose others if the form allows it', async () => {
  formId = await design({
    approverIds: zhao.userId,
    ruleList: [{ fieldId: 'amount', op: '大于', val: '5000', approverIds: `${lin.userId},${zhou.userId}` }],
  })
  const applyId = await apply('zhao')
  // With an applyId, the form's page answers for that application: who would approve it if the
  // amount were `value`. A refused request has no list, so the state is returned instead.
  const shown = async (caller: Caller, value: string) => {
    const mainList = [{ fieldId: 'amount', value }]
    const { state, obj } = await caller('/appr/form/getInfo', { formId, applyId, mainList })
    return obj?.approverList.map(({ userName }: { userName: string }) => userName).join() ?? state
  }
  expect(await shown(zhao, '6000')).toBe('赵立春,林小满,周白露')
  expect(await shown(zhao, '900')).toBe('赵立春')
  // wu isn't an approver here and can't look up the application's people by way of its form.
  expect(await shown(wu, '6000')).toBe('noPermit')
  const mainList = [{ fieldId: 'amount', value: '6000' }]
  // The rule would add lin and zhou, but this form only suggests approvers, so zhao's choice of wu
  // is what counts.
  await zhao('/appr/applyApprove/update', { applyId, ...contentFor('zhao wu', { mainList }) })
  expect(await standing(applyId)).toBe('审批中赵立春 赵审批中 吴审批中')
})

// "1万" and "5²" mean numbers to a reader, but the server takes plain decimals only. In the last
// row, 介于 needs minVal and maxVal, so a single `val` counts as no value.
test.each([
  [{ op: '介于', minVal: '5000', maxVal: '1万' }, '第1个条件审批的条件值“1万”不是数字，请按“1234.5”这样输入'],
  [{ op: '大于', val: '5²' }, '第1个条件审批的条件值“5²”不是数字，请按“1234.5”这样输入'],
  [{ op: '介于', val: '5000' }, '请设置第1个条件审批的条件值'],
])('a rule with the condition %o is refused: it would match other amounts than it says', async (condition, message) => {
  await expect(design({ ruleList: [{ fieldId: 'amount', approverIds: lin.userId, ...condition }] })).rejects.toThrow(
    message,
  )
})

test('a rule with an option that no longer exists is refused', async () => {
  // The field offers 日常 and 差旅, so 出差 can't ever match.
  const ruleList = [{ fieldId: 'kind', op: '包含', val: '日常,出差', approverIds: lin.userId }]
  await expect(design({ ruleList })).rejects.toThrow('“类别”已没有选项“出差”，请检查第1个条件审批')
})

test('a rule follows a replaced option if the person says that it was renamed', async () => {
  const ruleList = [{ fieldId: 'kind', op: '包含', val: '日常,差旅', approverIds: lin.userId }]
  formId = await design({ ruleList })
  // The field now offers 出差 instead of 差旅, while the rule still names 差旅.
  const changed = {
    formId,
    formName: '付款',
    groupName: '测试',
    mainList: [{ ...kind, fieldData: '日常,出差' }],
    ruleList,
  }
  const update = (nameAnswers?: object[]) => lin('/appr/form/update', { ...changed, nameAnswers })
  // With an empty list of answers, the server replies with its questions. With no list at all, or
  // with the answer that it wasn't renamed, it refuses because the rule's option is gone.
  const [question] = (await update([])).obj.questions
  const gone = '“类别”已没有选项“差旅”，请检查第1个条件审批'
  expect([(await update()).msg, (await update([{ question, isRenamed: false }])).msg]).toEqual([gone, gone])
  await update([{ question, isRenamed: true }])
  expect((await lin('/appr/form/getInfo', { formId })).obj.ruleList).toMatchObject([{ val: '日常,出差' }])
})

test('a rule on a renamed option also applies to applications that hold the old name', async () => {
  const withOptions = (fieldData: string, val: string) => ({
    ...{ formName: '付款', groupName: '测试', ifFixApprover: 'Y', approverIds: zhao.userId },
    ...{ mainList: [{ ...kind, fieldData }], ruleList: [{ fieldId: 'kind', op: '包含', val, approverIds: wu.userId }] },
  })
  formId = await design({ ...withOptions('日常,差旅', '差旅'), itemList: [] })
  // Kept for an application from a page that was opened before the form changed.
  const { versionId } = (await sun('/appr/form/getInfo', { formId })).obj
  const chosen = (value: string) => ({ mainList: [{ fieldId: 'kind', value }] })
  // The first two hold the option that the rule is about, so wu approves them. The third holds 日常
  // and goes to zhao.
  const [draft, returned, running] = [
    await apply('', { ...chosen('差旅'), ifDraft: 'Y' }),
    await apply('', chosen('差旅')),
    await apply('', chosen('日常')),
  ]
  await wu('/appr/applyApprove/back', { applyId: returned })
  // Sends the same change twice: first to learn the questions, then with the same answer to each
  // of them.
  const update = async (fieldData: string, val: string, isRenamed: boolean) => {
    const changed = { formId, ...withOptions(fieldData, val) }
    const { questions } = (await lin('/appr/form/update', { ...changed, nameAnswers: [] })).obj
    const nameAnswers = questions.map((question: string) => ({ question, isRenamed }))
    expect((await lin('/appr/form/update', { ...changed, nameAnswers })).msg).toBe('保存成功')
  }
  await update('日常,外出', '差旅', true)
  // Applications still hold the original name "差旅", not "外出": this second renaming must apply to them, too.
  await update('日常,出差', '出差', true)

  // The value went from 差旅 to 外出 to 出差. The returned application shows the latest name, both among
  // the options and as its own value.
  expect(await read(returned)).toMatchObject({
    form: { mainList: [{ fieldData: '日常,出差' }] },
    mainList: [{ fieldId: 'kind', value: '出差' }],
  })
  for (const applyId of [draft, returned]) {
    expect((await sun('/appr/apply/submit', { applyId })).msg).toBe('提交成功')
    // wu as approver proves that the rule, which now says 出差, matched a value that was chosen as
    // 差旅.
    expect(await standing(applyId)).toBe('审批中吴霜降 吴审批中')
  }
  // The old versionId tells the server which names the page used, so 差旅 is still understood and
  // the rule applies.
  const openMeanwhile = await apply('', { ...chosen('差旅'), versionId })
  expect(await standing(openMeanwhile)).toBe('审批中吴霜降 吴审批中')
  // An application that waits for approval keeps its options' original names, so its approver can choose "差旅".
  expect((await read(running)).form.mainList[0].fieldData).toBe('日常,差旅')
  const corrected = { applyId: running, ...contentFor('', chosen('差旅')) }
  expect((await zhao('/appr/applyApprove/update', corrected)).msg).toBe('保存成功')
  // The correction from 日常 to 差旅 meets the rule, so wu is added after zhao.
  expect(await standing(running)).toBe('审批中赵立春 赵审批中 吴审批中')
  expect((await read(running)).mainList).toEqual([{ fieldId: 'kind', value: '差旅' }])

  // After an option was replaced by a different one, the applicant must choose again before handing in the application.
  // Approvers can save the old choice.
  await sun('/appr/apply/recall', { applyId: draft })
  // The last answer is false: 团建 is a different option, so the old choice has no successor.
  await update('日常,团建', '团建', false)
  expect((await sun('/appr/apply/submit', { applyId: draft })).msg).toBe('请重新选择“类别”')
  const kept = { applyId: draft, ...contentFor('', chosen('出差')), ifDraft: 'Y' }
  expect((await sun('/appr/apply/update', kept)).msg).toBe('保存成功')
  // `returned` was handed in again above and waits for wu.
  expect((await wu('/appr/applyApprove/update', { applyId: returned, ...contentFor('', chosen('出差')) })).msg).toBe(
    '保存成功',
  )
})

test('an application begun before the form got a field for a rule can’t be handed in without that field', async () => {
  const purpose = { fieldId: 'purpose', fieldName: '用途', fieldType: 'textbox' }
  const fixed = { formName: '付款', groupName: '测试', ifFixApprover: 'Y', approverIds: zhao.userId }
  formId = await design({ ...fixed, mainList: [purpose] })
  const { versionId } = (await sun('/appr/form/getInfo', { formId })).obj
  // Holds no amount, because the form doesn't have that field yet.
  const typed = {
    mainList: [{ fieldId: 'purpose', value: '烤箱' }],
    itemList: [{ itemId: 1, fieldId: 'day', value: '' }],
  }
  const [draft, returned, running] = [
    await apply('', { ...typed, ifDraft: 'Y' }),
    await apply('', typed),
    await apply('', typed),
  ]
  await zhao('/appr/applyApprove/back', { applyId: returned })
  const change = async (mainList: object[], more: object = {}) => {
    const changed = { formId, ...fixed, mainList, itemList: [day], ...more }
    expect((await lin('/appr/form/update', changed)).msg).toBe('保存成功')
  }
  const ruleList = [{ fieldId: 'amount', op: '大于', val: '5000', approverIds: lin.userId }]
  // Adds a required field that a rule depends on, before the existing one.
  await change([amount, purpose], { ruleList })

  const byForm = '该流程增加了“金额”，请先保存为草稿，再打开草稿填写后提交'
  // The open page can't show the new field. The message therefore sends the person through a
  // draft, which offers the field when it is opened again.
  expect(await submit({ ...typed, versionId })).toMatchObject({ msg: byForm, field: 'amount' })
  const openMeanwhile = await apply('', { ...typed, versionId, ifDraft: 'Y' })
  const correction = { applyId: running, ...contentFor('', typed) }
  expect((await zhao('/appr/applyApprove/update', correction)).msg).toBe('保存成功')
  // zhao's correction doesn't pull the waiting application to the new form: it still has one field
  // and needs no amount.
  expect((await read(running)).form.mainList).toHaveLength(1)

  const filledIn = { ...typed, mainList: [...typed.mainList, { fieldId: 'amount', value: '6000' }] }
  for (const applyId of [draft, returned, openMeanwhile]) {
    // Handing in directly has nowhere to enter the amount, so this message points to editing. An
    // update that lacks the field gets the other message.
    expect((await sun('/appr/apply/submit', { applyId })).msg).toBe('该流程增加了“金额”，请点“编辑”，填写后再提交')
    const send = (content: object) => sun('/appr/apply/update', { applyId, ...contentFor('', content) })
    expect((await send(typed)).msg).toBe(byForm)
    const { form, mainList } = await read(applyId)
    // The new field comes after those that the application already has, although the form lists it
    // first.
    expect(form.mainList.map((field: any) => field.fieldName)).toEqual(['用途', '金额'])
    expect(mainList).toContainEqual(typed.mainList[0])
    expect((await send(filledIn)).msg).toBe('提交成功')
    // 6000 exceeds 5000, so the rule's approver lin takes the place of zhao.
    expect(await standing(applyId)).toBe('审批中林小满 林审批中')
  }

  // Renamed, moved and new fields don't prevent a draft from being handed in.
  await sun('/appr/apply/recall', { applyId: draft })
  // The new field 类别 is required, but no rule depends on it, which is why the draft passes without
  // it. 金额 keeps its fieldId under the new name, so its value still counts.
  await change([purpose, { ...kind, ifRequire: 'Y' }, { ...amount, fieldName: '总价' }], { ruleList })
  expect((await sun('/appr/apply/submit', { applyId: draft })).msg).toBe('提交成功')
  // A removed field doesn't prevent a draft from being handed in. Applications that were handed in before keep the
  // field.
  await sun('/appr/apply/recall', { applyId: draft })
  // Drops the other fields together with the rule.
  await change([purpose])
  expect((await sun('/appr/apply/submit', { applyId: draft })).msg).toBe('提交成功')
  // This one was handed in while the form had the amount, and it still shows that field.
  expect((await read(returned)).form.mainList.map((field: any) => field.fieldName)).toEqual(['用途', '金额'])
})

test('applications can be handed in with fields that have been removed from the form since', async () => {
  const purpose = { fieldId: 'purpose', fieldName: '用途', fieldType: 'textbox' }
  // Has the same name and type as `purpose` but an id of its own, for use in the item table.
  const note = { ...purpose, fieldId: 'note' }
  const form = { formName: '付款', groupName: '测试', mainList: [purpose], itemList: [day] }
  formId = await design(form)
  const { versionId } = (await sun('/appr/form/getInfo', { formId })).obj
  const ruleList = [{ fieldId: 'amount', op: '大于', val: '5000', approverIds: lin.userId }]
  await lin('/appr/form/update', { ...form, formId, mainList: [purpose, amount], itemList: [day, note], ruleList })
  // What a page sends while the form has the two added fields.
  const seen = {
    mainList: ['purpose', 'amount'].map((fieldId) => ({ fieldId, value: '' })),
    itemList: ['day', 'note'].map((fieldId) => ({ itemId: 1, fieldId, value: '' })),
  }
  const applyId = await apply('zhao', { ...seen, versionId, ifDraft: 'Y' })
  // Takes the added fields and the rule away again. From here on, `seen` contains fields that the
  // form no longer has.
  await lin('/appr/form/update', { ...form, formId })
  // The leftover fields must not stop the applicant, the approver, or a person handing in a new
  // application from the first version.
  expect((await sun('/appr/apply/update', { applyId, ...contentFor('zhao', seen) })).msg).toBe('提交成功')
  expect((await zhao('/appr/applyApprove/update', { applyId, ...contentFor('zhao', seen) })).msg).toBe('保存成功')
  expect((await submit({ ...seen, versionId })).msg).toBe('提交成功')
  expect((await read(applyId)).form).toMatchObject({ mainList: [purpose], itemList: [day] })
})

test('values that a rule depends on are checked against today’s form', async () => {
  // Starts as optional text, so that drafts can hold an amount that isn't a number.
  const text = { ...amount, fieldType: 'textbox', ifRequire: 'N' }
  formId = await design({ mainList: [text] })
  const draft = (value: string) => apply('zhao', { mainList: [{ fieldId: 'amount', value }], ifDraft: 'Y' })
  const drafts = [await draft('六千'), await draft(''), await draft('6000')]
  const ruleList = [{ fieldId: 'amount', op: '大于', val: '5000', approverIds: lin.userId }]
  // Turns the field into a required number and adds a rule on it. The drafts were saved under the
  // old definition, but a rule can't judge "六千".
  await lin('/appr/form/update', { formId, formName: '付款', groupName: '测试', mainList: [amount], ruleList })
  // `Promise.all` returns the replies in the order of `drafts`, whichever is answered first.
  const replies = await Promise.all(drafts.map((applyId) => sun('/appr/apply/submit', { applyId })))
  expect(replies.map(({ msg }) => msg)).toEqual(['“金额”必须是数字', '请填写“金额”', '提交成功'])
})

test('applications keep their fields while their form is changed, renamed or deleted', async () => {
  const { versionId } = (await sun('/appr/form/getInfo', { formId })).obj
  const other = { ...amount, fieldId: 'other', fieldName: '数量' }
  const values = { formId, teamId, formName: '改名', groupName: '测试', mainList: [other] }
  await lin('/appr/form/update', values)
  // Handed in from a page with the first version, after the form got other fields and another
  // name.
  const applyId = (await submit({ versionId })).obj.applyId
  await lin('/appr/form/delete', { formId })
  expect((await submit({ versionId })).msg).toBe('该审批流程已停用')
  // The fields are those of the version that was filled in, while the name is the form's present
  // one.
  expect(await read(applyId)).toMatchObject({
    form: { formName: '改名', mainList: [{ fieldName: '金额' }, { fieldName: '类别' }] },
    mainList: [{ fieldId: 'amount', value: '800' }],
  })
  // A deleted form takes no new applications, yet the one under way can still be approved.
  expect((await allow(zhao, applyId)).state).toBe('success')
})

test('only the applicant, approvers, recipients of copies and supervisors can read an application', async () => {
  const applyId = await apply('zhou lin', { ccerIds: wu.userId, ifDraft: 'Y' })
  // One letter for each person, in the order lin, zhao, sun, zhou, wu.
  const readers = async () => {
    const replies = await Promise.all([lin, zhao, sun, zhou, wu].map((one) => one('/appr/apply/getInfo', { applyId })))
    return replies.map(({ state }) => (state === 'success' ? 'Y' : 'N')).join('')
  }
  // The administrator, the supervisor and the applicant can read the draft. The approver zhou and
  // the recipient wu can't until it is handed in.
  expect(await readers()).toBe('YYYNN')
  await sun('/appr/apply/submit', { applyId })
  expect(await readers()).toBe('YYYYY')
  const copies = (await wu('/appr/apply/getCopytoMeList', { teamId, formId })).obj
  expect(copies).toMatchObject({ total: 1, list: [{ applyId, currentApproverName: '周白露' }] })
  await zhou('/appr/applyApprove/back', { applyId })
  // Names zhao as the only approver and nobody for a copy, which replaces the people of the first
  // round.
  await sun('/appr/apply/update', { applyId, ...contentFor('zhao') })
  // wu loses access along with the copy. zhou has decided a step before, and so can still read the
  // application, find it in the list and comment on it.
  expect(await readers()).toBe('YYYYN')
  expect((await zhou('/appr/applyApprove/getMyApproveList', { teamId, formId })).obj.total).toBe(1)
  expect((await zhou('/appr/applyReply/create', { applyId, detail: '收到' })).state).toBe('success')
  expect((await wu('/appr/applyReply/create', { applyId, detail: '收到' })).state).toBe('noPermit')
})

test('a month’s reports count its applications and decisions, and average the time that decisions took', async () => {
  // Other tests' applications carry the time at which they were made, so they lie outside this
  // month.
  const month = { startDate: '2024-03-01', endDate: '2024-03-31' }
  /** Makes an application that was handed in, reached its approver and was decided at these times. */
  const decided = async (appliedAt: string, openedAt: string, actedAt: string, forwardTo?: Caller) => {
    const applyId = await apply('zhao')
    if (forwardTo) await zhao('/appr/applyApprove/forward', { applyId, forwardUserId: forwardTo.userId })
    await allow(forwardTo ?? zhao, applyId)
    await testServer.db.update(flow).set({ appliedAt }).where(eq(flow.docId, applyId))
    // Sets the times on all steps of the application, including one that was forwarded.
    await testServer.db.update(flowStep).set({ openedAt, actedAt }).where(eq(flowStep.docId, applyId))
  }
  // Handed in before March but decided in it, so it counts as a decision only. 2024 is a leap
  // year, so the step took two days.
  await decided('2024-02-29 23:59:59', '2024-02-28 00:00:00', '2024-03-01 00:00:00')
  // zhao forwards this one, which doesn't count as a decision. zhou's step was open for six hours,
  // or 0.25 days.
  await decided('2024-03-01 00:00:00', '2024-03-31 17:59:59', '2024-03-31 23:59:59', zhou)
  await decided('2024-03-20 09:00:00', '2024-03-20 09:00:00', '2024-03-21 09:00:00')
  // Handed in during the month's last second and decided in April, so it counts as an application
  // only.
  await decided('2024-03-31 23:59:59', '2024-03-31 23:59:59', '2024-04-01 00:00:00')
  const draft = await apply('zhao', { ifDraft: 'Y' })
  // A draft dated within the month, to show that it isn't counted.
  await testServer.db.update(flow).set({ appliedAt: '2024-03-15 12:00:00' }).where(eq(flow.docId, draft))

  const figures = async (caller: Caller) => {
    const reports = ['getApplyQtyList', 'getApproveQtyList', 'getApproveDurationList']
    const replies = await Promise.all(reports.map((name) => caller(`/appr/report/${name}`, { teamId, ...month })))
    return replies.map(({ obj }) => obj.map((row: any) => row.formName + row.userName + row.qty).join())
  }
  // Three applications fall into March. zhao's two decisions took 2 days and 1 day, 1.5 on
  // average.
  expect(await figures(lin)).toEqual(['付款孙芒种3', '付款赵立春2,付款周白露1', '付款赵立春1.5,付款周白露0.25'])
  // wu gets the same figures, but without the names of the forms.
  expect(await figures(wu)).toEqual(['孙芒种3', '赵立春2,周白露1', '赵立春1.5,周白露0.25'])
  const listed = (await lin('/appr/apply/getList', { teamId, ...month, applyStatus: '已通过' })).obj
  // Filtered by the day of handing in, newest first. The one decided in April is included, the one
  // from February isn't.
  expect(listed.list.map(({ applyDatetime }: any) => applyDatetime.slice(0, 10))).toEqual([
    '2024-03-31',
    '2024-03-20',
    '2024-03-01',
  ])
})

test('the applicant and the approver see an application counted as waiting until it is decided', async () => {
  // The people may have other applications waiting from earlier tests, so the counts are compared
  // with those taken at the start.
  const waiting = async () =>
    Promise.all([sun, zhou].map(async (caller) => (await caller('/appr/my/getMyQty', { teamId })).obj))
  const [ofSun, ofZhou] = await waiting()
  const applyId = await apply('zhou')
  // One application raises a different count for each of them: noApprove for the applicant,
  // needApprove for the approver.
  expect(await waiting()).toEqual([
    { ...ofSun, noApprove: ofSun.noApprove + 1 },
    { ...ofZhou, needApprove: ofZhou.needApprove + 1 },
  ])
  await zhou('/appr/applyApprove/reject', { applyId })
  expect(await waiting()).toEqual([ofSun, ofZhou])
})

test('renaming a group also changes its forms, and a group with forms can’t be deleted', async () => {
  await lin('/appr/formgroup/create', { teamId, groupName: '旧名' })
  formId = await design({ groupName: '旧名' })
  await lin('/appr/formgroup/updateGroupName', { teamId, oldName: '旧名', newName: '新名' })
  // The form was never updated itself, so its new group name comes from renaming the group.
  expect((await lin('/appr/form/getInfo', { formId })).obj.groupName).toBe('新名')
  expect((await lin('/appr/formgroup/delete', { teamId, groupName: '新名' })).msg).toContain('不能删除')
  // Once its only form is deleted, the group can go, too.
  await lin('/appr/form/delete', { formId })
  expect((await lin('/appr/formgroup/delete', { teamId, groupName: '新名' })).state).toBe('success')
})

test('after a handover, both administrators read how many forms the former one still approves', async () => {
  const { teamId } = (await lin('/appr/team/create', { teamName: '新店' })).obj
  await lin('/appr/user/importFromOtherTeam', { teamId, userId: zhao.userId, userName: '赵立春' })
  // A new team already has forms. These three are changed so that one is deleted, one names lin
  // only in a rule and one has no approver.
  const [deleted, conditional, without] = (await lin('/appr/form/getList', { teamId })).obj.list
  await lin('/appr/form/delete', { formId: deleted.formId })
  await lin('/appr/form/update', { ...without, approverIds: '' })
  const rule = { fieldId: 'applyerId', op: '包含', val: zhao.userId, approverIds: lin.userId }
  await lin('/appr/form/update', { ...conditional, approverIds: '', ruleList: [rule] })

  const { msg } = await lin('/appr/team/changeAdmin', { teamId, adminId: zhao.userId })
  expect(msg).toContain('林小满已转让新店的管理员，但仍是3个流程的审批人')
  // The new administrator receives the same sentence that the former one reads on the page.
  expect(sentMessages[0]).toMatchObject({ to: '赵立春', text: expect.stringContaining(msg) })
  expect(await zhao('/appr/team/changeAdmin', { teamId, adminId: lin.userId })).toMatchObject({
    state: 'success',
    msg: '',
  })
})
