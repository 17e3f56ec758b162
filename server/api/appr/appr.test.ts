import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openTestServer, teamOf, type Caller } from '../../testing'

let testServer: Awaited<ReturnType<typeof openTestServer>>
/** lin is the administrator, zhao a supervisor; sun applies. */
let lin: Caller, zhao: Caller, sun: Caller, zhou: Caller, wu: Caller
let callers: Record<string, Caller>
let teamId: string

beforeAll(async () => {
  testServer = await openTestServer()
  const names = ['lin', 'zhao', 'sun', 'zhou', 'wu'] as const
  ;[lin, zhao, sun, zhou, wu] = (await Promise.all(names.map((name) => testServer.signIn(name)))) as [
    Caller,
    Caller,
    Caller,
    Caller,
    Caller,
  ]
  callers = { lin, zhao, sun, zhou, wu }
  teamId = await teamOf(lin, 'appr')
  await lin('/appr/formgroup/create', { teamId, groupName: '测试' })
})
afterAll(() => testServer.close())

const amount = { fieldId: 'amount', fieldName: '金额', fieldType: 'digit', ifRequire: 'Y' }
const kind = { fieldId: 'kind', fieldName: '类别', fieldType: 'select', fieldData: '日常,差旅' }
const day = { fieldId: 'day', fieldName: '日期', fieldType: 'date' }

let formId: string
const design = async (more: object = {}) => {
  const form = { teamId, formName: '付款', groupName: '测试', mainList: [amount, kind], itemList: [day], ...more }
  const { obj, msg } = await lin('/appr/form/create', form)
  if (!obj) throw new Error(msg)
  return obj.formId as string
}
beforeEach(async () => void (formId = await design()))

const idsOf = (names: string) =>
  names
    .split(' ')
    .filter(Boolean)
    .map((name) => callers[name]!.userId)
    .join()
const contentFor = (approvers: string, more: object = {}) => ({
  formId,
  subject: '买面粉',
  mainList: [{ fieldId: 'amount', value: '800' }],
  approverIds: idsOf(approvers),
  ...more,
})
async function apply(approvers: string, more: object = {}) {
  const { obj, msg } = await sun('/appr/apply/create', { teamId, ...contentFor(approvers, more) })
  if (!obj) throw new Error(msg)
  return obj.applyId as string
}
const read = async (applyId: string) => (await lin('/appr/apply/getInfo', { applyId })).obj

/** Where the application stands: its status, whose step is open, and the results so far. */
async function standing(applyId: string) {
  const { applyStatus, currentApproverName, approveList } = await read(applyId)
  const results = approveList.map((step: any) => step.approverName[0] + step.approveResult)
  return [applyStatus + currentApproverName, ...results].join(' ')
}

const steps: Record<string, (applyId: string) => [path: string, body?: object]> = {
  提交: () => ['apply/submit'],
  撤回: () => ['apply/recall'],
  重交: () => ['apply/update', contentFor('zhao zhou')],
  存稿: () => ['apply/update', contentFor('zhao zhou', { ifDraft: 'Y' })],
  删除: () => ['apply/delete'],
  同意: () => ['applyApprove/allow'],
  拒绝: () => ['applyApprove/reject'],
  退回: () => ['applyApprove/back', { remark: '缺发票' }],
  转交: () => ['applyApprove/forward', { forwardUserId: wu.userId }],
  修改: () => ['applyApprove/update', contentFor('zhao wu')],
}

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
  // Refused, each of them: nothing changes.
  ['zhou同意! sun同意! sun提交! sun重交! sun删除! zhao撤回! lin同意!', '审批中赵立春 赵审批中 周审批中'],
  ['zhao同意 zhao退回! zhao转交! zhao修改!', '审批中周白露 赵同意 周审批中'],
  ['zhao拒绝 sun撤回! sun重交! sun提交! sun删除! zhao同意!', '已否决 赵拒绝 周审批中'],
  ['sun撤回 zhao同意! zhou删除! zhao提交!', '草稿 赵审批中 周审批中'],
])('an application on its way: %s', async (way, expected) => {
  const applyId = await apply('zhao zhou')
  for (const step of way.split(' ').filter(Boolean)) {
    const [, who, act, isRefused] = /^([a-z]+)(..)(!?)$/.exec(step)!
    const [path, body] = steps[act!]!(applyId)
    const { state, msg } = await callers[who!]!(`/appr/${path}`, { applyId, ...body })
    expect([step, state === 'success', msg]).toEqual([step, !isRefused, msg])
  }
  expect(await standing(applyId)).toBe(expected)
})
