/*
 * Checks which approvers `findApproversAndCcers` picks for a form with rules. Each row gives a
 * rule, what was typed into its field and whether the condition holds; the id of the approver
 * found then tells which branch was taken.
 */
import { expect, test } from 'vitest'
import { findApproversAndCcers, type ApprovalRule } from './appr'

const people = (userId: string) => ({ approvers: [{ userId, stepName: '审批人' }], ccerIds: [] })
const rule = (fieldId: string, op: ApprovalRule['op'], val: string, [minVal, maxVal] = ['', '']): ApprovalRule => ({
  ...{ fieldId, op, val, minVal: minVal!, maxVal: maxVal! },
  ...people('ruled'),
})

// The applicant is "7" throughout, so "71,17" must not match: ids are compared whole.
test.each<[ApprovalRule, typed: string | undefined, isMet: boolean]>([
  [rule('applyerId', '包含', '12,7'), undefined, true],
  [rule('applyerId', '包含', '71,17'), undefined, false],
  [rule('field', '包含', '年假,病假'), '病假', true],
  [rule('field', '包含', '病假条'), '病假', false],
  [rule('field', '等于', '5000'), '5,000.00', true],
  [rule('field', '大于', '5000'), '5000', false],
  [rule('field', '大于', '900'), '5000', true],
  [rule('field', '小于', '900'), '5000', false],
  [rule('field', '小于', '0.3'), '0.29', true],
  [rule('field', '介于', '', ['1', '3']), '3', true],
  [rule('field', '介于', '', ['1', '3']), '3.01', false],
  [rule('field', '介于', '', ['1', '']), '900', true],
  // An empty field never fulfils a rule's condition.
  [rule('field', '小于', '900'), '', false],
  [rule('field', '介于', '', ['', '3']), undefined, false],
  [rule('field', '包含', '年假'), undefined, false],
])('%o, with %s typed, is met: %s', (rule, typed, isMet) => {
  // `undefined` leaves the field out of the values, unlike "".
  const values: Record<string, string> = typed === undefined ? {} : { field: typed }
  // The second rule has the same condition, so the test fails if a later match wins over the
  // first.
  const form = { ...people('default'), ruleList: [rule, { ...rule, ...people('too late') }] }
  expect(findApproversAndCcers(form, '7', values).approvers[0]!.userId).toBe(isMet ? 'ruled' : 'default')
})
