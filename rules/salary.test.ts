import { expect, test } from 'vitest'
import { guessColumns, readPaySheet } from './paySheet'
import { describeNamesakeRows, findMemberIds, findNumberTitles, netPayText, readPayLines } from './salary'

const down = (column: number, top: number, bottom: number) => ({ column, top, bottom })
test.each([
  [
    'a person with several rows is paid once',
    [
      ['车间', '张伟', '工资', 5000],
      ['', '', '补发', ''],
      ['', '李娜', '工资', 4000],
    ],
    [down(0, 1, 3), down(1, 1, 2), down(3, 1, 2)],
    [
      ['车间', '张伟', '工资', '5000'],
      ['车间', '李娜', '工资', '4000'],
    ],
    1,
  ],
  [
    'a person with several rows is paid their total',
    [
      ['车间', '张伟', '工资', ''],
      ['', '', '补发', ''],
      ['', '', '合计', 5300],
    ],
    [down(0, 1, 3), down(1, 1, 3)],
    [['车间', '张伟', '合计', '5300']],
    1,
  ],
  [
    'an amount merged over a couple is paid once',
    [
      ['车间', '张伟', '工资', 9000],
      ['门店', '李娜', '工资', ''],
    ],
    [down(3, 1, 2)],
    [['车间', '张伟', '工资', '9000']],
    0,
  ],
  [
    'nobody is paid the total for signing it',
    [
      ['车间', '张伟', '合计组', 5000],
      ['', '王芳', '合 计', 5000],
    ],
    [],
    [['车间', '张伟', '合计组', '5000']],
    0,
  ],
])('%s', (_, rows, merged, paid, further) => {
  const sheet = readPaySheet([['部门', '姓名', '项目', '实发'], ...rows], merged)
  const { lines, furtherRows, leftOut } = readPayLines(sheet, { userNameField: '姓名', payAmtField: '实发' })
  expect(lines.map(({ cells }) => cells)).toEqual(paid)
  expect([furtherRows.length, leftOut.length]).toEqual([further, rows.length - paid.length - further])
})

test.each([
  [{ value: 4137.42, text: '4,137' }, '4137.42', '4,137.42'],
  [{ value: 4137.4249999, text: '¥4,137.42' }, '4137.42', '¥4,137.42'],
  [{ value: 4137.425, text: '0.41万' }, '4137.43', '4,137.43'],
  [4137.425, '4137.43', '4,137.43'],
  ['4,137.4', '4137.40', '4,137.4'],
])('%j in the column of net pay is paid as %s, and the slip says %s', (cell, payAmt, text) => {
  const sheet = readPaySheet([
    ['姓名', '实发'],
    ['张伟', cell],
  ])
  const [line] = readPayLines(sheet, guessColumns(sheet)).lines
  expect(line!.payAmt).toBe(payAmt)
  expect(netPayText(line!, 1)).toBe(text)
})

test('totals and lines without an amount pay nobody', () => {
  const rows = [
    ['数据汇总组', '张伟', '5000'],
    ['', '李娜', ''],
    ['', '合 计', '5000'],
    ['生产部小计', '2人', '5000'],
    ['合计金额', '伍仟元整', '5000'],
    ['', '', '5000'],
    ['', '制表人：王芳', ''],
  ]
  const sheet = readPaySheet([['部门', '姓名', '实发'], ...rows])
  expect(readPayLines(sheet, { userNameField: '姓名', payAmtField: '实发' })).toEqual({
    lines: [{ userName: '张伟', payAmt: '5000.00', cells: rows[0] }],
    furtherRows: [],
    leftOut: rows.slice(1),
  })
})

test('a name is matched only if it is unique among the members and in the sheet', () => {
  const members = [
    { userId: '1', userName: '张伟' },
    { userId: '2', userName: '张 伟' },
    { userId: '3', userName: '李娜' },
    { userId: '4', userName: '王芳' },
    { userId: '5', userName: '阿迪力·买买提' },
  ]
  const names = ['张伟', '李 \u200b娜', '王芳', '王芳\ufe0f', '赵六', '阿迪力•买买提']
  expect(findMemberIds(names, members)).toEqual(['', '3', '', '', '', '5'])
})

test('columns with numbers may say that somebody has none, but remarks aren’t numbers', () => {
  const sheet = readPaySheet([
    ['姓名', '加班', '工时', '评语', '备注', '实发'],
    ['张伟', 20, '170:30', '良好', 500, 5000],
    ['李娜', '无', '-', '优秀', '明年不续签', 6000],
    ['王芳', '请假', '160小时30分', undefined, undefined, 7000],
  ])
  const { lines } = readPayLines(sheet, guessColumns(sheet))
  expect([...findNumberTitles(sheet, lines)]).toEqual(['加班', '工时', '实发'])
})

test('people with the same name are described by the words and the phone number in their row', () => {
  const sheet = readPaySheet([
    ['姓名', '工号', '部门', '岗位', '手机号', '奖金', '实发'],
    ['张伟', 'YG007', '车间', '焊工', '138-0000-0001', 200, 5000],
    ['张 伟', 'A8', '车间', undefined, 13800000002, '无', 6000],
    ['李娜', 'B2', '门店', '店长', undefined, undefined, 8000],
    ['王芳', 'B3', '门店', '店员', undefined, undefined, 9000],
  ])
  const columns = guessColumns(sheet)
  const { lines } = readPayLines(sheet, columns)
  const members = ['李娜', '李娜', '王芳'].map((userName) => ({ userName }))
  const described = describeNamesakeRows(lines, sheet.titles, findNumberTitles(sheet, lines), columns, members)
  expect(sheet.rows.map((cells) => described.get(cells))).toEqual([
    '部门：车间，岗位：焊工，手机号：138-0000-0001',
    '部门：车间，手机号：13800000002',
    '部门：门店，岗位：店长',
    undefined,
  ])
})
