import { expect, test } from 'vitest'
import { readPaySheet } from '@/rules/paySheet'
import { useSlips } from './useSlips'

test.each([
  ['工时', '-', '170:30', true],
  ['奖金', 300, '无', true],
  ['出勤', undefined, { value: 22, text: '22天' }, true],
  ['部门', '3号店', '销售部', false],
  ['评语', '懒', '-', false],
  ['人工成本（不给员工）', 7000, 6000, false],
  ['老板可见', 7000, 6000, false],
  ['预估年终奖（不公开）', 7000, 6000, false],
])('a column “%s” with %j and %j is ticked at first: %s', (title, first, second, isTicked) => {
  const sheet = readPaySheet([
    ['姓名', title, '实发'],
    ['张伟', first, 5000],
    ['李娜', second, 4000],
    ['合计', 2, 9000],
  ])
  const slips = useSlips(
    () => sheet,
    () => ({ userNameField: '姓名', payAmtField: '实发' }),
    () => [],
  )
  expect([...slips.ticked]).toEqual(isTicked ? ['姓名', title, '实发'] : ['姓名', '实发'])
})
