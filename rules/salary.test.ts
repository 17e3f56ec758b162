import { expect, test } from 'vitest'
import { guessColumns, readPaySheet } from './paySheet'
import { comparableTicks, findMemberIds, readPayLines, tickColumns } from './salary'
import type { Cell } from './sheetCells'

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
      ['车间', '张伟', '', '5000'],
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
  expect(line!.cells[1]).toBe(text)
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
    lines: [{ userName: '张伟', payAmt: '5000.00', cells: rows[0], row: 1, isHidden: false, isTotal: false }],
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

test.each([
  ['all people above', [5000, 4000, 3000.005, 3000.005, 15000.01], [], ['左4']],
  ['both lists', [5000, 4000, undefined, undefined, 12000], [1000, 2000], ['左4']],
  ['hidden people, too', [5000, 4000, { hidden: 3000 }, 2000, 14000], [], ['左4']],
  ['visible people only', [5000, 4000, { hidden: 3000 }, 2000, 1000, 12000], [], ['左5']],
  ['each department', [5000, 4000.5, 9000.5, 3000, 2000, 2000, 1000, 8000, 17000.5], [], ['左2', '左7', '左8']],
  ['everybody, and the boss earns as much as the others', [5000, 4000, 9000, 18000], [], ['左2', '左3']],
])('a row with the sum of %s is a total', (_, left, right, totals) => {
  const isHidden = (pay: (typeof left)[number]) => typeof pay === 'object'
  const cells = left.map((pay, index) => [
    ...[pay && `左${index}`, isHidden(pay) ? pay.hidden : pay],
    ...[right[index] && `右${index}`, right[index]],
  ])
  const hidden = new Set(left.flatMap((pay, index) => (isHidden(pay) ? index + 1 : [])))
  const sheet = readPaySheet([['姓名', '实发', '姓名', '实发'], ...cells], [], hidden)
  const { lines } = readPayLines(sheet, guessColumns(sheet))
  expect(lines.filter(({ isTotal }) => isTotal).map(({ userName }) => userName)).toEqual(totals)
  expect(lines).toHaveLength([...left, ...right].filter(Boolean).length)
})

test.each([
  ['one person', [4000, 4000]],
  ['one person and unpaid ones', [5000, 0, 0, 0, 0, 5000]],
])('a row with as much as %s above isn’t a total', (_, amounts) => {
  const sheet = readPaySheet([['姓名', '实发'], ...amounts.map((pay, index) => [`员工${index}`, pay])])
  expect(readPayLines(sheet, guessColumns(sheet)).lines.filter(({ isTotal }) => isTotal)).toEqual([])
})

const cents = (value: number) => ({ value, text: value.toFixed(0) })
test.each([
  [
    'a round wage that equals those of two colleagues',
    [
      ['张伟', 3300, 3000],
      ['李娜', 5300, 5000],
      ['王芳', 8200, 8000],
    ],
    [],
  ],
  [
    'a head who also signs the total',
    [
      ['张伟', 3300, 3000],
      ['王芳', 3200, 3000],
      ['王芳', 6500, 6000],
    ],
    [2],
  ],
  [
    'the signer of a one-person department',
    [
      ['张伟', 5300, 5000],
      ['王芳', 5300, 5000],
      ['王芳', 9000, 8700],
    ],
    [1],
  ],
  [
    'a total without the cents',
    [
      ['张伟', cents(3000.4), 3],
      ['李娜', cents(5000.4), 4],
      ['王芳', cents(8000.8), 7],
    ],
    [2],
  ],
  [
    'a signer whose total has other figures',
    [
      ['张伟', 3300, 3000],
      ['李娜', 4300, 4000],
      ['王芳', 2, 7000],
      ['王芳', 5300, 5000],
    ],
    [2],
  ],
])('for %s, only signed totals are totals', (_, rows, totals) => {
  const sheet = readPaySheet([['姓名', '底薪', '实发'], ...rows])
  const { lines } = readPayLines(sheet, guessColumns(sheet))
  expect(lines.flatMap(({ isTotal }, index) => (isTotal ? index : []))).toEqual(totals)
})

test('somebody’s second job isn’t a total if it pays as much as the only colleague gets', () => {
  const rows = [
    ['李娜', '店员', 4000],
    ['张伟', '店员', 4000],
    ['张伟', '保洁', 500],
  ]
  const sheet = readPaySheet([['姓名', '岗位', '实发'], ...rows])
  expect(readPayLines(sheet, guessColumns(sheet)).lines.filter(({ isTotal }) => isTotal)).toEqual([])
})

test.each<[string, Cell, Cell]>([
  ['款式', '圆领', '高领'],
  ['款式', 'A01', 'A02'],
  ['款号', 8801, 8802],
])('work below a name belongs to this person, although the name isn’t repeated: %s %s, %s', (title, first, second) => {
  const rows = [
    ['张伟', first, '5件', 1680],
    ['', second, '6件', 1462],
    ['李娜', first, '', ''],
    ['', second, '6件', 540],
    ['合计', '', '', 3682],
    ['', second, '6件', 800],
  ]
  const sheet = readPaySheet([['姓名', title, '件数', '工资'], ...rows])
  const { lines } = readPayLines(sheet, { userNameField: '姓名', payAmtField: '工资' })
  expect(lines.map(({ userName, payAmt }) => [userName, payAmt])).toEqual([
    ['张伟', '1680.00'],
    ['张伟', '1462.00'],
  ])
})

test.each(['', '张伟', '小计'])('several rows of a person are paid as their sum, with “%s” below the name', (name) => {
  const rows = [
    ['张伟', '圆领', 1680],
    ['', '高领', 1462],
    [name, '小计', 3142],
    ['李娜', '圆领', 1680],
    ['', '高领', 1462],
    ['', '小计', 3142],
    ['合计', '', 6284],
  ]
  const sheet = readPaySheet([['姓名', '款式', '工资'], ...rows])
  const { lines, furtherRows } = readPayLines(sheet, { userNameField: '姓名', payAmtField: '工资' })
  expect(lines.map(({ cells }) => cells)).toEqual([
    ['张伟', '小计', '3142'],
    ['李娜', '小计', '3142'],
  ])
  expect(furtherRows).toHaveLength(4)
})

test('a sum below a name is nobody’s further work if it only has quantities', () => {
  const sheet = readPaySheet([
    ['姓名', '数量', '工资'],
    ['张伟', '5件', 1680],
    ['', '9件', 3142],
  ])
  expect(readPayLines(sheet, { userNameField: '姓名', payAmtField: '工资' }).lines).toHaveLength(1)
})

test('whoever earns as much as all people above is no total if “合计” includes them', () => {
  const amounts = { 小顾: 1500, 小崔: 1500, 老康: 3000, 孙芒种: 6000, 吴霜降: 2200, 合计: 14200 }
  const sheet = readPaySheet([['姓名', '实发'], ...Object.entries(amounts)])
  expect(readPayLines(sheet, guessColumns(sheet)).lines.filter(({ isTotal }) => isTotal)).toEqual([])
})

test('people since a subtotal are a department', () => {
  const rows = [
    ['销售部', '张伟', 5000],
    ['小计', '', 5000],
    ['生产部', '李娜', 4000],
    ['', '王芳', 3000],
    ['负责人', '赵立春', 7000],
  ]
  const sheet = readPaySheet([['部门', '姓名', '实发'], ...rows])
  const { lines } = readPayLines(sheet, guessColumns(sheet))
  expect(lines.filter(({ isTotal }) => isTotal).map(({ userName }) => userName)).toEqual(['赵立春'])
})

test.each([
  ['社保', -300, '无', true],
  ['医保', 462, '未参保', true],
  ['出勤', { value: 22, text: '22天' }, undefined, true],
  ['工时', '170:30', '-', true],
  ['入职', '2026年12月1日', '2018-01-03', true],
  ['单位社保', 900, 900, false],
  ['雇主社保', 900, 900, false],
  ['Employer Social', 900, 900, false],
  ['评价分（不给员工看）', 7, 8, false],
  ['部门', '3号店', '销售部', false],
  ['备注', '明年不续签', undefined, false],
  ['补贴', '-', '无', undefined],
  ['工号', 'YG001', 'YG002', false],
  ['', 300, 400, undefined],
])('a new column “%s” with %j and %j is ticked: %s', (title, first, second, isTicked) => {
  const sheet = readPaySheet([
    ['序号', '姓名', title, '实发', '人工'],
    [1, '张伟', first, 5000, 7000],
    [2, '李娜', second, 4000, 6000],
    [3, '王芳', second, 3000, 5000],
  ])
  const columns = guessColumns(sheet)
  const { lines } = readPayLines(sheet, columns)
  // Columns outside the names and the net pay may be for the office alone.
  const others = { 序号: false, 人工: false }
  expect(tickColumns({ titles: sheet.titles, lines, columns, ticks: {} })).toEqual(
    isTicked === undefined ? others : { ...others, [title]: isTicked },
  )
})

test.each([
  ['its heading has changed', { '扣款 · 养老': false }, ['代扣 · 养老'], false],
  ['another column of its name was ticked', { '个人 · 养老': true, '单位 · 养老': false }, ['代扣 · 养老'], true],
  ['it was added beside the hidden one', { '单位 · 养老': false }, ['个人 · 养老', '单位 · 养老'], true],
  ['the ticked one was the employee’s', { '个人 · 养老': true }, ['单位 · 养老'], false],
])('a column is shown or hidden if %s', (_, ticks, added, isTicked) => {
  const titles = ['姓名', ...added, '实发']
  const line = { userName: '张伟', payAmt: '5000.00', cells: ['张伟', ...added.map(() => '300'), '5000'] }
  const lines = [{ ...line, row: 1, isHidden: false, isTotal: false }]
  const columns = { userNameField: '姓名', payAmtField: '实发' }
  expect(tickColumns({ titles, lines, columns, ticks: comparableTicks(ticks) })[added[0]!]).toBe(isTicked)
})
