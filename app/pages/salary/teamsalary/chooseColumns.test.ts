/*
 * Builds one-person sheets with readPaySheet and checks which net pay column chooseColumns settles
 * on, given the columns of an earlier payroll.
 */
import { expect, test } from 'vitest'
import { readPaySheet } from '@/rules/paySheet'
import type { Cell } from '@/rules/sheetCells'
import { chooseColumns } from './chooseColumns'

test.each<[string, Cell[], Cell[], string]>([
  ['is the one of the newest payroll', ['底薪', '奖金', '12月合计', '备注'], [4000, 300, 4300, '新人'], '12月合计'],
  ['is never taken if several have its title', ['11月合计', '12月合计'], [4000, 4300], ''],
  ['has to be chosen if another amount follows', ['底薪', '合计', '扣房租'], [4000, 4000, 300], ''],
  ['is the one that the sheet names', ['合计', '扣款', '实发工资'], [4300, 300, 4000], '实发工资'],
])('the column of the net pay %s', (_, titles, amounts, payAmtField) => {
  // Apart from its month, 11月合计 equals 12月合计, but a sheet with both titles has two matches, so
  // neither is taken.
  const newest = { userNameField: '姓名', payAmtField: '11月合计' }
  const sheet = readPaySheet(
    [
      ['姓名', ...titles],
      ['孙芒种', ...amounts],
    ],
    [],
  )
  expect(chooseColumns(sheet, newest)).toEqual({ userNameField: '姓名', payAmtField })
})
