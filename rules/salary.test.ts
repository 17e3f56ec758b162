/*
 * Sends small tables through `readPaySheet` and `readPayLines`, and checks who is paid how much,
 * which lines are marked as totals and which rows are left out. Some tests name the columns of
 * names and pay themselves; others pass on `sheet.found`, so they also depend on these columns
 * being recognised. The last two tables of cases check `tickColumns`, first with lines read from a
 * sheet and then with one made by hand.
 */
import { expect, test } from 'vitest'
import { readPayLines } from './payLines'
import { readPaySheet } from './paySheet'
import { comparableTicks, findMemberIds, tickColumns } from './salary'
import type { Cell, MergedCells } from './sheetCells'

const members = ['张伟', '李娜', '王芳', '赵立春']
const read = (cells: Cell[][], merged?: MergedCells[], hidden?: Set<number>) =>
  readPaySheet(cells, members, merged, hidden)

/**
 * Merges one column from row `top` to row `bottom`, both included, with the titles as row 0:
 * `down(1, 1, 2)` stretches 张伟 over the two rows above 李娜.
 */
const down = (column: number, top: number, bottom: number) => ({ column, top, bottom })
// After the merged cells come the expected lines and the number of further rows. In the first case
// 工资 and 补发 share one merged 5000, so it is paid once, and 项目 is blank because the two rows differ
// there.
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
    2,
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
    'somebody alone in a department keeps their row',
    [
      ['门店', '张伟', '工资', 5000],
      ['门店小计', '', '', 5000],
    ],
    [],
    [['门店', '张伟', '工资', '5000']],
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
  const sheet = read([['部门', '姓名', '项目', '实发'], ...rows], merged)
  const { lines, furtherRows, leftOut } = readPayLines(sheet, { userNameField: '姓名', payAmtField: '实发' })
  expect(lines.map(({ cells }) => cells)).toEqual(paid)
  // No row may vanish: what is neither paid nor a further row must be in `leftOut`. For the couple
  // that is 2 - 1 - 0 = 1, the row of 李娜.
  expect([furtherRows.length, leftOut.length]).toEqual([further, rows.length - paid.length - further])
})

// The pay comes from a cell's value, rounded to cents, and not from its text: "4,137" still pays
// 4137.42. The slip keeps the text if it agrees with the pay, as "¥4,137.42" does, while "0.41万"
// gives way to "4,137.43".
test.each([
  [{ value: 4137.42, text: '4,137' }, '4137.42', '4,137.42'],
  [{ value: 4137.4249999, text: '¥4,137.42' }, '4137.42', '¥4,137.42'],
  [{ value: 4137.425, text: '0.41万' }, '4137.43', '4,137.43'],
  [4137.425, '4137.43', '4,137.43'],
  ['4,137.4', '4137.40', '4,137.4'],
])('%j in the column of net pay is paid as %s, and the slip says %s', (cell, payAmt, text) => {
  const sheet = read([
    ['姓名', '实发'],
    ['张伟', cell],
  ])
  const [line] = readPayLines(sheet, sheet.found).lines
  expect(line!.payAmt).toBe(payAmt)
  expect(line!.cells[1]).toBe(text)
})

test('totals and lines without an amount pay nobody', () => {
  const rows = [
    ['数据汇总组', '张伟', '5000'],
    ['', '李娜', ''],
    ['', '', '5000'],
    ['', '合 计', '5000'],
    ['生产部小计', '2人', '5000'],
    ['合计金额', '伍仟元整', '5000'],
    ['', '制表人：王芳', ''],
  ]
  const sheet = read([['部门', '姓名', '实发'], ...rows])
  expect(readPayLines(sheet, { userNameField: '姓名', payAmtField: '实发' })).toEqual({
    lines: [{ userName: '张伟', payAmt: '5000.00', cells: rows[0], row: 1, isHidden: false, isTotal: false }],
    furtherRows: [],
    leftOut: rows.slice(1),
  })
})

// Two members are called 张伟 once blanks are ignored, and 王芳 is sought twice, as the second differs
// only by an invisible mark. Both get "", because a guess could pay the wrong person.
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

const staff = ['张伟', '李娜', '王芳', '赵立春', '孙强', '周敏', '吴霜', '郑洁', '钱多']
// The last item lists the indexes of totals. For the departments, 5000 + 4000.5 is 9000.5 at index
// 2, the next four make 8000 at index 7, and both sums make 17000.5 at index 8. In the first case
// the pay adds up to 15000.02, so a total may be a cent off.
test.each([
  ['all people above', [5000, 4000, 3000.01, 3000.01, 15000.01], [4]],
  ['hidden people, too', [5000, 4000, { hidden: 3000 }, 2000, 14000], [4]],
  ['each department', [5000, 4000.5, 9000.5, 3000, 2000, 2000, 1000, 8000, 17000.5], [2, 7, 8]],
  ['everybody, and the boss earns as much as the others', [5000, 4000, 9000, 18000], [2, 3]],
  ['one person isn’t a total', [4000, 4000], []],
  ['one person and unpaid ones isn’t a total', [5000, 0, 0, 0, 0, 5000], []],
])('a row with the sum of %s', (_, amounts, totals) => {
  const isHidden = (pay: (typeof amounts)[number]) => typeof pay === 'object'
  const cells = amounts.map((pay, index) => [staff[index], isHidden(pay) ? pay.hidden : pay])
  // Row 0 has the titles, so the hidden 3000 at index 2 is row 3 of the sheet.
  const hidden = new Set(amounts.flatMap((pay, index) => (isHidden(pay) ? index + 1 : [])))
  const sheet = read([['姓名', '实发'], ...cells], [], hidden)
  const { lines } = readPayLines(sheet, sheet.found)
  expect(lines.flatMap(({ isTotal }, index) => (isTotal ? index : []))).toEqual(totals)
  expect(lines).toHaveLength(amounts.length)
})

const cents = (value: number) => ({ value, text: value.toFixed(0) })
// A sum in 实发 alone proves nothing. The 8000 of 王芳 is 3000 + 5000, but her 底薪 is 8200 and not 3300
// + 5300 = 8600, so it is a wage. In the second case both columns add up, to 6500 and 6000.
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
    'a total without the cents',
    [
      ['张伟', cents(3000.4), 3],
      ['李娜', cents(5000.4), 4],
      ['王芳', cents(8000.8), 7],
    ],
    [2],
  ],
])('for %s, only signed totals are totals', (_, rows, totals) => {
  const sheet = read([['姓名', '底薪', '实发'], ...rows])
  const { lines } = readPayLines(sheet, sheet.found)
  expect(lines.flatMap(({ isTotal }, index) => (isTotal ? index : []))).toEqual(totals)
})

test('somebody’s second job isn’t a total if it pays as much as the only colleague gets', () => {
  // A repeated name may sign a total, as 王芳 does above, but this 4000 only equals the pay of a
  // single colleague.
  const rows = [
    ['李娜', '店员', 4000],
    ['张伟', '店员', 4000],
    ['张伟', '保洁', 500],
  ]
  const sheet = read([['姓名', '岗位', '实发'], ...rows])
  expect(readPayLines(sheet, sheet.found).lines.filter(({ isTotal }) => isTotal)).toEqual([])
})

test.each<[string, Cell, Cell]>([
  ['款式', '圆领', '高领'],
  ['款式', 'A01', 'A02'],
  ['款号', 8801, 8802],
])('work below a name belongs to this person, although the name isn’t repeated: %s %s, %s', (title, first, second) => {
  // The nameless 1462 belongs to 张伟 above it, and 100 + 1680 + 1462 = 3242 fits 合计. The 800
  // follows that total, so no name reaches down to it and it pays nobody.
  const rows = [
    ['王芳', first, '1件', 100],
    ['张伟', first, '5件', 1680],
    ['', second, '6件', 1462],
    ['合计', '', '', 3242],
    ['', second, '6件', 800],
  ]
  const sheet = read([['姓名', title, '件数', '工资'], ...rows])
  const { lines } = readPayLines(sheet, { userNameField: '姓名', payAmtField: '工资' })
  expect(lines.map(({ userName, payAmt }) => [userName, payAmt])).toEqual([
    ['王芳', '100.00'],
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
  const sheet = read([['姓名', '款式', '工资'], ...rows])
  const { lines, furtherRows } = readPayLines(sheet, { userNameField: '姓名', payAmtField: '工资' })
  expect(lines.map(({ cells }) => cells)).toEqual([
    ['张伟', '小计', '3142'],
    ['李娜', '小计', '3142'],
  ])
  // These are the two single jobs of each person, already contained in 1680 + 1462 = 3142. Paying
  // them as well would double the wage.
  expect(furtherRows).toHaveLength(4)
})

// The last item lists what 张伟 is paid. 3001 passes as the sum of 1000 + 2000 although it is 1 off.
// "两月合计" matches `patterns.total`, but the amounts beside it add up no other rows, so all three
// are paid.
test.each([
  [
    'a total without a word',
    [
      ['李娜', 'A1', 4000],
      ['张伟', 'A1', 1000],
      ['', 'A2', 2000],
      ['', '', 3001],
    ],
    [],
    ['3001.00'],
  ],
  [
    'a total that only the remark names',
    [
      ['李娜', 'A1', 4000],
      ['张伟', 'A1', 1000],
      ['张伟', 'A2', 2000],
      ['张伟', '', 3000, '小计'],
    ],
    [],
    ['3000.00'],
  ],
  [
    'a total below their merged pay',
    [
      ['张伟', 'A1', 2950],
      ['', 'A2', ''],
      ['', '小计', ''],
      ['李娜', 'A1', 4000],
    ],
    [down(0, 1, 3), down(2, 1, 3)],
    ['2950.00'],
  ],
  [
    'a remark that sounds like a total',
    [
      ['李娜', 'A1', 4000],
      ['张伟', 'A1', 1000, '两月合计'],
      ['', 'A2', 2000, '两月合计'],
      ['', 'A3', 500],
    ],
    [],
    ['1000.00', '2000.00', '500.00'],
  ],
])('two people are paid if one has %s', (_, rows, merged, amounts) => {
  const sheet = read([['姓名', '款号', '实发', '备注'], ...rows], merged)
  const { lines } = readPayLines(sheet, sheet.found)
  const amountsOf = (name: string) => lines.flatMap(({ userName, payAmt }) => (userName === name ? payAmt : []))
  expect([amountsOf('李娜'), amountsOf('张伟')]).toEqual([['4000.00'], amounts])
})

test('a total in a person’s last row is paid, and the payslip leaves out what differs between the rows', () => {
  // 544 + 443.25 + 792 = 1779.25 covers all three rows. 一组 is the same in each and stays, while a
  // single 款号 or 金额 would misstate what the pay is for.
  const sheet = read([
    ['姓名', '款号', '组', '金额', '工资'],
    ['张伟', 'CY2208', '一组', 544, ''],
    ['', 'CY2209', '一组', 443.25, ''],
    ['', 'CY2210', '一组', 792, 1779.25],
  ])
  const { lines } = readPayLines(sheet, sheet.found)
  expect(lines.map(({ cells }) => cells)).toEqual([['张伟', '', '一组', '', '1779.25']])
})

test('a total that only names the net pay is paid, but not to somebody on leave', () => {
  // 小计 fits the rows of 张伟, as 600 + 1000 = 1600, so its 1500 is his. 合计 stands below 李娜 in the
  // same way, but its 2000 isn't her 900, and she must not get the 2400.
  const sheet = read([
    ['姓名', '款号', '金额', '奖金', '实发'],
    ['张伟', 'A1', 600, '', ''],
    ['', 'A2', 1000, '', ''],
    ['小计', '', 1600, '', 1500],
    ['李娜', '产假', 900, 100, ''],
    ['合计', '', 2000, 100, 2400],
  ])
  const { lines } = readPayLines(sheet, sheet.found)
  expect(lines.map(({ userName, payAmt }) => [userName, payAmt])).toEqual([['张伟', '1500.00']])
})

test('the office learns about helpers whose net pay isn’t certain, but not about attendance', () => {
  const staff = [
    ['姓名', '底薪', '实发'],
    ['张伟', 3000, 5000],
    ['李娜', 3000, 4000],
  ]
  // Both are title rows further down the sheet. 金额 doesn't say that it is the net pay, so 王芳 is
  // reported in `leftOut` instead of being paid.
  const helpers = ['临时工', '天数', '金额']
  const attendance = ['姓名', '出勤']
  const sheet = read([...staff, helpers, ['王芳', 6, 900], attendance, ['张伟', 22], ['李娜', 20]])
  const { lines, leftOut } = readPayLines(sheet, sheet.found)
  expect(lines.map(({ userName }) => userName)).toEqual(['张伟', '李娜'])
  expect(leftOut.map((cells) => cells.filter(Boolean))).toEqual([['王芳', '6', '900']])
})

test('a total without a word is nobody’s further work', () => {
  // The last row could be more work of 张伟, but 4 + 5 = 9 and 1462 + 1680 = 3142 make it the sum of
  // both people.
  const sheet = read([
    ['姓名', '数量', '工资'],
    ['李娜', '4件', 1462],
    ['张伟', '5件', 1680],
    ['', '9件', 3142],
  ])
  expect(readPayLines(sheet, { userNameField: '姓名', payAmtField: '工资' }).lines).toHaveLength(2)
})

test('whoever earns as much as all people above is no total if “合计” includes them', () => {
  // 3000 and 6000 each equal the sum of all pay above them. But 14200 is reached only if both
  // count as wages; without them 合计 would be 5200.
  const amounts = { 小顾: 1500, 小崔: 1500, 老康: 3000, 孙芒种: 6000, 吴霜降: 2200, 合计: 14200 }
  const sheet = read([['姓名', '实发'], ...Object.entries(amounts)])
  expect(readPayLines(sheet, sheet.found).lines.filter(({ isTotal }) => isTotal)).toEqual([])
})

test('people since a subtotal are a department', () => {
  // 7000 is 4000 + 3000, the pay since 小计, whereas everybody above gets 12000 together. So the sum
  // has to start anew after a subtotal.
  const rows = [
    ['销售部', '张伟', 5000],
    ['小计', '', 5000],
    ['生产部', '李娜', 4000],
    ['', '王芳', 3000],
    ['负责人', '赵立春', 7000],
  ]
  const sheet = read([['部门', '姓名', '实发'], ...rows])
  const { lines } = readPayLines(sheet, sheet.found)
  expect(lines.filter(({ isTotal }) => isTotal).map(({ userName }) => userName)).toEqual(['赵立春'])
})

// `second` is used for both 李娜 and 王芳, and `undefined` as the result means that the column is
// missing from the ticks. "3号店" passes as a figure, but one of three texts isn't more than half,
// so 部门 stays hidden.
test.each([
  ['单位代扣社保', -300, '无', true],
  ['医保（单位：元）', 462, '未参保', true],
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
  const sheet = read([
    ['序号', '姓名', title, '实发', '人工'],
    [1, '张伟', first, 5000, 7000],
    [2, '李娜', second, 4000, 6000],
    [3, '王芳', second, 3000, 5000],
  ])
  const columns = sheet.found
  const { lines } = readPayLines(sheet, columns)
  // Columns outside the names and the net pay may be for the office alone.
  const others = { 序号: false, 人工: false }
  expect(tickColumns({ titles: sheet.titles, lines, columns, ticks: {} })).toEqual(
    isTicked === undefined ? others : { ...others, [title]: isTicked },
  )
})

// Titles are compared by the part behind the last "·", here 养老. In the first case the only such
// column was hidden and is gone, so the new one stays hidden. In the third the hidden one is still
// there, so 个人 · 养老 is really new and gets ticked.
test.each([
  ['its heading has changed', { '扣款 · 养老': false }, ['代扣 · 养老'], false],
  ['another column of its name was ticked', { '个人 · 养老': true, '单位 · 养老': false }, ['代扣 · 养老'], true],
  ['it was added beside the hidden one', { '单位 · 养老': false }, ['个人 · 养老', '单位 · 养老'], true],
  ['the ticked one was the employee’s', { '个人 · 养老': true }, ['单位 · 养老'], false],
])('a column is shown or hidden if %s', (_, ticks, added, isTicked) => {
  const titles = ['姓名', ...added, '实发']
  // "300" makes each added column one of figures, so that only its title and the earlier ticks
  // decide.
  const line = { userName: '张伟', payAmt: '5000.00', cells: ['张伟', ...added.map(() => '300'), '5000'] }
  const lines = [{ ...line, row: 1, isHidden: false, isTotal: false }]
  const columns = { userNameField: '姓名', payAmtField: '实发' }
  expect(tickColumns({ titles, lines, columns, ticks: comparableTicks(ticks) })[added[0]!]).toBe(isTicked)
})
