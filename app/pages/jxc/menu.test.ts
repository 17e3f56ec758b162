/*
 * Checks `homeMenu` with small menus whose entries share one path: how names are shortened, and
 * how entries are sorted into groups and additions.
 */
import { expect, test } from 'vitest'
import { homeMenu } from './menu'

const path = '/jxc/x/main'
const entry = (name: string, more = {}) => ({ name, path, ...more })

// Names of up to five characters stay whole. Longer ones lose the group's name or else its spare
// word, if they contain it; "财务" has no spare word, so the first two characters go.
test.each([
  ['销售', '销售订单表', '销售订单表'],
  ['销售', '客户销售订单', '客户订单'],
  ['销售', '业务统计报表', '业务报表'],
  ['销售', '客户往来对账', '客户往来对账'],
  ['库存', '商品条码打印', '条码打印'],
  ['财务', '财务收款管理', '收款管理'],
])('in the group %s, the name %s is shown as %s', (name, whole, short) => {
  expect(homeMenu([{ name, children: [entry(whole)] }]).groups[0]!.children![0]!.name).toBe(short)
})

test('reports are left out, the shop gets a group of its own, and returns are offered beside deliveries', () => {
  const children = [
    entry('销售出库', { addPath: '/jxc/sd/edit' }),
    entry('网店'),
    entry('客户销售统计', { type: 'report' as const }),
  ]
  const { groups, additions } = homeMenu([{ name: '销售', children }])
  // The shop's group comes last, after those of the menu.
  expect(groups.map((group) => group.children!.map(({ name }) => name))).toEqual([
    ['销售出库'],
    ['网店装修', '进入网店'],
  ])
  expect(additions.map(({ name }) => name)).toEqual(['销售出库', '销售退库'])
})
