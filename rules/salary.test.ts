import { expect, test } from 'vitest'
import { guessColumns, matchNames, parsePay, readPayLines, readPaySheet } from './salary'

test('the table is found below its heading, without what is empty', () => {
  const sheet = readPaySheet([
    ['小满烘焙坊2026年11月工资表'],
    [],
    ['序号', '姓 名', '补贴', '补贴', '备注', '', '实发工资'],
    [1, '张 伟', 200, 0.125, undefined, 'x', 4999.995],
    [],
    [2, '李\n娜', undefined, 50, '  ', undefined, 8123.456],
  ])
  expect(sheet).toEqual({
    titles: ['序号', '姓 名', '补贴', '补贴(2)', '第6列', '实发工资'],
    rows: [
      ['1', '张 伟', '200', '0.125', 'x', '5000'],
      ['2', '李 娜', '', '50', '', '8123.46'],
    ],
  })
  expect(guessColumns(sheet)).toEqual({ userNameField: '姓 名', payAmtField: '实发工资' })
  expect(readPaySheet([])).toEqual({ titles: [], rows: [] })
})

test.each([
  ['units under the titles', ['', '', '(元)', '(元)']],
  ['a department before its people', ['一车间', '', '负责人：王芳', '']],
])('%s are no titles', (_, below) => {
  const titles = ['序号', '姓名', '奖金', '实发']
  expect(readPaySheet([titles, below, ['1', '张伟', '20', '5000']]).titles).toEqual(titles)
})

test('merged cells hold for each person, and for one person with several rows once', () => {
  const cells = [
    ['部门', '姓名', '项目', '实发'],
    ['车间', '张伟', '工资', 5000],
    [undefined, undefined, '补发', undefined],
    [undefined, '李娜', '工资', 4000],
  ]
  const merged = [
    { column: 0, top: 1, bottom: 3 },
    { column: 1, top: 1, bottom: 2 },
    { column: 3, top: 1, bottom: 2 },
  ]
  expect(readPaySheet(cells, merged).rows).toEqual([
    ['车间', '张伟', '工资', '5000'],
    ['车间', '张伟', '补发', ''],
    ['车间', '李娜', '工资', '4000'],
  ])
})

test.each([
  [['姓名', '应发合计', '个税', '实发合计'], '实发合计'],
  [['姓名', '基本工资', '应发工资'], '应发工资'],
  [['姓名', '工时'], ''],
])('among %j the net amount is %j', (titles, payAmtField) => {
  expect(guessColumns({ titles, rows: [] }).payAmtField).toBe(payAmtField)
})

test.each([
  ['8,123.456', '8123.46'],
  ['¥ 5000', '5000.00'],
  ['-12.5元', '-12.50'],
  ['=SUM(B2:D2)', undefined],
  ['#REF!', undefined],
  ['', undefined],
])('%j is paid as %j', (cell, amount) => expect(parsePay(cell)).toBe(amount))

test('totals and lines without an amount pay nobody', () => {
  const rows = [
    ['张伟', '5000'],
    ['李娜', ''],
    ['合 计', '5000'],
    ['生产部小计', '5000'],
    ['', '5000'],
    ['制表人：王芳', ''],
  ]
  const read = readPayLines({ titles: ['姓名', '实发'], rows }, { userNameField: '姓名', payAmtField: '实发' })
  expect(read).toEqual({ lines: [{ userName: '张伟', payAmt: '5000.00', cells: rows[0] }], leftOut: rows.slice(1) })
})

test('a name is matched only when it is one member’s and one line’s', () => {
  const members = [
    { userId: '1', userName: '张伟' },
    { userId: '2', userName: '张 伟' },
    { userId: '3', userName: '李娜' },
    { userId: '4', userName: '王芳' },
  ]
  expect(matchNames(['张伟', '李 娜', '王芳', '王芳', '赵六'], members)).toEqual(['', '3', '', '', ''])
})
