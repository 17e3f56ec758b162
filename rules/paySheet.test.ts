/*
 * These tests run small spreadsheets through `readPaySheet` and compare the joined titles, the
 * rows and the two columns it picks, for names and for net pay. Cells are plain arrays, and merged
 * ranges are passed separately with zero-based rows and columns. Many layouts are judged by their
 * outcome: `paymentsOf` turns a sheet and a choice of columns into amounts per person, as the
 * office would see them. An empty `payAmtField` is an expected result, not a failure: it means
 * that the sheet leaves the choice to the office. The last cases check `parsePay` alone.
 */
import { expect, test } from 'vitest'
import { parsePay, readPaySheet, type PayColumns, type PaySheet } from './paySheet'
import type { Cell, MergedCells } from './sheetCells'

/**
 * Cells with these names are marked as people, which decides where tables begin and which column
 * holds the names. Adding or removing a name can therefore change how a sheet below is split. 张三,
 * who leads a department in one case, isn't a member.
 */
const members = ['张伟', '李娜', '王芳', '赵六', '买买提', '古丽', '赵立春', '孙强']
/**
 * Hidden rows aren't passed, so `hidden` stays empty in these tests.
 */
const read = (cells: Cell[][], merged?: MergedCells[]) => readPaySheet(cells, members, merged)

test('the table is found below its heading, without empty rows and columns', () => {
  // The second 补贴 gets a number because titles must be unique. 备注 disappears because no row has
  // text below it, while the column without a title stays because of "x" and is named after its
  // position: index 5 is 第6列. The remark at the far right has neither a title nor a used
  // neighbour, so `readTable` drops it.
  const cells = [
    ['小满烘焙坊2026年11月工资表'],
    [],
    ['序号', '姓 名', '补贴', '补贴', '备注', '', '实发工资'],
    [1, '张 伟', 200, 0.12345, undefined, 'x', 4999.995, undefined, '老板：明年不续签'],
    [],
    [2, '李\n娜', undefined, 0.1 + 0.2, '  ', undefined, 24370 / 3],
    ...Array<[]>(200_000).fill([]),
  ]
  // This merged range lies beyond the table and covers empty cells. It must not add a column.
  const sheet = read(cells, [{ column: 12, top: 0, bottom: 2 }])
  expect(sheet).toMatchObject({
    titles: ['序号', '姓 名', '补贴', '补贴(2)', '第6列', '实发工资'],
    rows: [
      ['1', '张 伟', '200', '0.1235', 'x', '4999.995'],
      ['2', '李 娜', '', '0.3', '', '8123.33'],
    ],
  })
  expect(sheet.found).toEqual({ userNameField: '姓 名', payAmtField: '实发工资' })
  // Without tables there is no first table to take columns from, so the result is empty instead of
  // an error.
  expect(read([])).toMatchObject({ titles: [], rows: [] })
})

/**
 * These rows are whole people, placed around the odd row in each case below.
 */
const [zhang, li] = [
  ['张伟', '22', '200', '5000'],
  ['李娜', '20', '100', '4000'],
]
// Each extra row has words where titles could be. If one were read as titles, the table would be
// split there and the people below it would lose 姓名 and 实发.
test.each([
  ['units under the titles', [['', '(天)', '(元)', '(元)'], zhang]],
  ['explanations', [['必填', '合同天数', '可不填', '自动计算实发'], zhang]],
  ['the sum of a department', [zhang, ['二车间', '共3人', '', '实发17400元'], li]],
  ['a department before its people', [['一车间', '', '负责人：王芳', ''], zhang]],
  ['the leader of a department between people', [zhang, ['二组', '组长', '张三', ''], li]],
  ['the size of a department between people', [zhang, ['二车间', '人数', '5人', ''], li]],
])('%s are no titles', (_, rows) => {
  const titles = ['姓名', '出勤', '奖金', '实发']
  // The extra row has to survive among the rows as it is: it is neither joined to the titles nor
  // dropped.
  expect(read([titles, ...rows])).toMatchObject({ titles, rows })
})

/**
 * A range that is one row high. `top` is 1 by default because the test below puts 11月工资表 in row 0,
 * so the first row of `head` is row 1.
 */
const wide = (column: number, columns: number, top = 1) => ({ column, columns, top, bottom: top })
// A heading is put before the titles that it covers: 加班小时 above two columns gives 加班小时 · 平日 and
// 加班小时 · 休息日. 员工 above 姓名 and 部门 adds nothing to them, and neither do remarks about the whole
// sheet, such as its unit or month.
test.each([
  [
    'above the row with the names',
    [
      ['员工', '', '加班小时', '', '', '公司内部（不对员工公开）'],
      ['姓名', '部门', '平日', '休息日', '实发', '评价'],
    ],
    [wide(0, 2), wide(2, 2)],
    ['姓名', '部门', '加班小时 · 平日', '加班小时 · 休息日', '实发', '公司内部（不对员工公开） · 评价'],
  ],
  [
    'in the row with the names, without merged cells',
    [
      ['姓名', '部门', '加班小时', '', '实发', '评价（不公开）'],
      ['', '', '平日', '休息日', '', ''],
    ],
    [],
    ['姓名', '部门', '加班小时 · 平日', '加班小时 · 休息日', '实发', '评价（不公开）'],
  ],
  [
    'in two rows above the names',
    [
      ['员工', '', '工时', '', '', '公司成本（单位：元）'],
      ['', '', '加班', '', '', '考核'],
      ['姓名', '部门', '平日', '休息日', '实发', '评价'],
    ],
    [wide(0, 2), wide(2, 2), wide(2, 2, 2)],
    ['姓名', '部门', '工时 · 加班 · 平日', '工时 · 加班 · 休息日', '实发', '公司成本（单位：元） · 考核 · 评价'],
  ],
  [
    'of the whole sheet',
    [
      ['编制单位：小满烘焙坊', '', '2026年11月', '', '单位：元', ''],
      ['姓名', '部门', '平日', '休息日', '实发', '评价（不公开）'],
    ],
    [wide(0, 2), wide(2, 2), wide(4, 2)],
    ['姓名', '部门', '平日', '休息日', '实发', '评价（不公开）'],
  ],
])('with headings %s, titles say what columns mean', (_, head, merged, titles) => {
  const sheet = read([['11月工资表'], ...head, ['张伟', '车间', 10, 8, 5000, 'B']], [wide(0, 6, 0), ...merged])
  expect(sheet.titles).toEqual(titles)
  expect(sheet.found).toEqual({ userNameField: '姓名', payAmtField: '实发' })
})

// Both 900 and 5000 stand below 实发. Just the heading tells them apart: 900 belongs to 绩效, 5000 to
// 工资.
test('the net amount of a part isn’t the net pay', () => {
  const cells = [
    ['姓名', '绩效', '', '工资', ''],
    ['', '扣减', '实发', '社保', '实发'],
    ['张伟', 100, 900, 300, 5000],
  ]
  // 姓名 is merged downwards over both rows of titles, so the names and the amounts share one last
  // row of titles.
  const merged = [wide(1, 2, 0), wide(3, 2, 0), { column: 0, top: 0, bottom: 1 }]
  expect(read(cells, merged).found.payAmtField).toBe('工资 · 实发')
})

test('titles that are repeated further down keep the headings above the first ones', () => {
  const titles = ['姓名', '岗位', '平日', '休息日', '实发']
  // The second block has no heading of its own. `findTables` adds its rows to the first table, as
  // the titles are alike and the people differ, so the titles of the first table remain in use.
  const cells = [
    ['', '', '加班（单位：时）', '', ''],
    titles,
    ['张伟', '师傅', 3, 8, 5000],
    titles,
    ['李娜', '店长', 0, 6, 4000],
  ]
  expect(read(cells, [wide(2, 2, 0)])).toMatchObject({
    titles: ['姓名', '岗位', '加班（单位：时） · 平日', '加班（单位：时） · 休息日', '实发'],
    rows: [
      ['张伟', '师傅', '3', '8', '5000'],
      ['李娜', '店长', '0', '6', '4000'],
    ],
  })
})

test('a column that is empty in the first table keeps its place', () => {
  const titles = ['姓名', '加班', '社保', '实发', '餐补', '备注']
  // 加班 and 餐补 have amounts just for 李娜. The rows of both blocks are joined before `joinColumns`
  // leaves out empty columns, so these two are kept, in their places.
  const cells = [titles, ['张伟', '', -200, 5000, '', '新'], titles, ['李娜', 300, -200, 4000, 50]]
  expect(read(cells).titles).toEqual(titles)
})

test('titles that are days are no people of another table where they are repeated', () => {
  const titles = ['姓名', 1, 2, '实发']
  // A third row would mean that the repeated titles, with their 1 and 2, were read as somebody's
  // work.
  expect(read([titles, ['张伟', 8, 8, 5000], titles, ['李娜', 8, 0, 4000]]).rows).toHaveLength(2)
})

// Rows follow table by table, from left to right or from top to bottom. 部门 is the first column of
// its table, so it has no left neighbour to follow and goes to the end. The names and the net pay
// share their columns even if a table has them in another order: 后厨, 3000, 王芳 becomes "", 王芳,
// 3000, 后厨.
test.each([
  [
    'beside one another',
    [
      ['序号', '姓名', '实发', '序号', '姓名', '实发', undefined, '部门', '姓名', '实发'],
      [1, '张伟', 5000, 3, '李娜', 4000, undefined, '后厨', '王芳', 3000],
      [2, '赵六', 2000],
    ],
    [
      ['1', '张伟', '5000', ''],
      ['2', '赵六', '2000', ''],
      ['3', '李娜', '4000', ''],
      ['', '王芳', '3000', '后厨'],
    ],
  ],
  [
    'below one another',
    [
      ['序号', '姓名', '实发'],
      [1, '张伟', 5000],
      ['部门', '实发', '姓名'],
      ['后厨', 3000, '王芳'],
    ],
    [
      ['1', '张伟', '5000', ''],
      ['', '王芳', '3000', '后厨'],
    ],
  ],
])('tables %s are each read by their own titles', (_, cells, rows) => {
  expect(read(cells)).toMatchObject({ titles: ['序号', '姓名', '实发', '部门'], rows })
})

// With different people, 到手 goes into the column of 实发工资, and 工时 goes behind its left neighbour
// 姓名, thus before the net pay. With 张伟 in both tables, adding or choosing would be a guess: each
// table keeps its own amounts, and no net pay is chosen.
test.each([
  ['all read if they pay different people', '王芳', ['姓名', '工时', '实发工资'], '实发工资'],
  ['left to the office if they pay the same people', '张伟', ['姓名', '实发工资', '工时', '到手'], ''],
])('tables with different titles above the net pay are %s', (_, name, titles, payAmtField) => {
  const sheet = read([
    ['姓名', '实发工资'],
    ['张伟', 5000],
    ['姓名', '工时', '到手'],
    [name, 10, 300],
  ])
  expect(sheet.titles).toEqual(titles)
  expect(sheet.found.payAmtField).toBe(payAmtField)
})

test('an empty column within a table doesn’t split it', () => {
  // The second table begins at the repeated 姓名, not at the first 实发 after the gap: from there, an
  // amount would come before the next name, which `findTableBeside` rejects.
  const cells = [
    ['姓名', undefined, '实发', '姓名', undefined, '实发'],
    ['张伟', undefined, 5000, '李娜', undefined, 4000],
  ]
  expect(read(cells).rows).toEqual([
    ['张伟', '5000'],
    ['李娜', '4000'],
  ])
})

/** Returns what people are paid if the office chooses these columns: { 张伟: '5000' }. */
function paymentsOf({ titles, rows }: PaySheet, { userNameField, payAmtField }: PayColumns) {
  // A column that is left to the office is "", which isn't among the titles. The index is then -1,
  // and nobody is paid.
  const [names, pay] = [titles.indexOf(userNameField), titles.indexOf(payAmtField)]
  // Rows without a name or with a pay that can't be read, such as 无, are skipped. Amounts keep the
  // text of the sheet, "5000" rather than "5000.00". If a name has several such rows, the last one
  // counts.
  return Object.fromEntries(
    rows.flatMap((row) => (row[names] && parsePay(row[pay] ?? '') ? [[row[names], row[pay]]] : [])),
  )
}

const drivers = [
  ['司机', '趟数', '实发'],
  ['买买提', 20, 5000],
  ['古丽', 18, 4000],
]
/**
 * 教练 isn't 姓名, so these people are found because they are members.
 */
const coaches = [
  ['教练', '底薪', '实发'],
  ['张伟', 3000, 5000],
  ['李娜', 2000, 4000],
]
/** Puts tables beside one another, with an empty column between them. */
const beside = (...tables: Cell[][][]) =>
  tables[0]!.map((_, row) => tables.flatMap((table, index) => [...(index ? [''] : []), ...(table[row] ?? [])]))

// Each sheet pays the same two people the same amounts, so that just the layout differs. Tables to
// the side often list them in another order: with attendance to the left, the first row reads 李娜,
// 22, then 张伟, 3000, 5000. Names taken from the wrong table would pay 5000 to 李娜.
test.each<[string, Cell[][], MergedCells[]?]>([
  ['an unknown title above the names', coaches],
  [
    'attendance to its left',
    beside(
      [
        ['姓名', '出勤'],
        ['李娜', 22],
        ['张伟', 20],
      ],
      coaches,
    ),
  ],
  [
    'attendance to its right',
    beside(coaches, [
      ['姓名', '出勤'],
      ['李娜', 22],
      ['张伟', 20],
    ]),
  ],
  [
    'a bonus to its right',
    beside(coaches, [
      ['姓名', '实发奖金'],
      ['李娜', 100],
      ['张伟', 200],
    ]),
  ],
  [
    'colleagues’ loans to its right',
    beside(coaches, [
      ['姓名', '借款'],
      ['李娜', 500],
      ['王芳', 300],
    ]),
  ],
  [
    'the names of banks',
    [
      ['姓名', '应发工资', '开户行名称', '卡号', '实发工资'],
      ['张伟', 5300, '建设银行', '6227', 5000],
      ['李娜', 4200, '工商银行', '6222', 4000],
    ],
  ],
  [
    'deductions after an empty column',
    [
      ['姓名', '工资', '', '扣款原因', '扣款', '实发'],
      ['张伟', 5300, '', '迟到', 300, 5000],
      ['李娜', 4000, '', '', '', 4000],
    ],
  ],
  [
    'totals of departments',
    beside(coaches, [
      ['部门', '负责人', '实发合计'],
      ['门店', '李娜', 9000],
    ]),
  ],
  ['somebody on leave', [...coaches.slice(0, 2), ['买买提', '产假', '工资未到手'], coaches[2]!]],
  ['no title above the names', [['', '底薪', '实发'], ...coaches.slice(1)]],
  [
    'shareholders below',
    [
      ['序号', '姓名', '底薪', '补贴', '实发'],
      [1, '张伟', 3000, 2000, 5000],
      [2, '李娜', 2000, 2000, 4000],
      ['序号', '股东', '', '', '金额'],
      [1, '王芳', '', '', 9000],
    ],
  ],
  [
    'a total without a word',
    [
      ['姓名', '户名', '实发'],
      ['张伟', '张伟', 5000],
      ['李娜', '李娜', 4000],
      ['', '', 9000],
    ],
  ],
  [
    'rows for further people',
    [
      ['部门', '姓名', '户名', '实发'],
      ['一店', '张伟', '张伟', 5000],
      ['一店', '李娜', '李娜', 4000],
      ['二店', '', '', '0.00'],
    ],
  ],
  [
    'bank branches below',
    [...coaches, ['姓名', '工资卡开户行'], ...['王芳', '赵六', '孙强'].map((name) => [name, '建行'])],
  ],
  [
    'a mentor after the net pay',
    [
      ['姓名', '底薪', '', '实发工资', '师傅'],
      ['张伟', 3000, '', 5000, '李娜'],
      ['李娜', 2000, '', 4000, '王芳'],
    ],
  ],
  [
    'mentors after an empty column',
    [
      ['姓名', '', '师傅', '底薪', '实发'],
      ['张伟', '', '李娜', 3000, 5000],
      ['李娜', '', '王芳', 2000, 4000],
    ],
  ],
  [
    'positions such as 员工',
    [
      ['岗位', '姓名', '实发'],
      ['员工', '张伟', 5000],
      ['店长', '李娜', 4000],
    ],
  ],
  [
    'colleagues’ accounts',
    [
      ['姓名', '底薪', '户名', '实发'],
      ['张伟', 3000, '张伟', 5000],
      ['李娜', 2000, '张伟', 4000],
    ],
  ],
  [
    'a loan after 税后工资',
    [
      ['姓名', '税后工资', '', '借支', '实发工资'],
      ['张伟', 5300, '', 300, 5000],
      ['李娜', 4000, '', '', 4000],
    ],
  ],
  [
    'mentors after names that are merged with an empty column',
    [
      ['工龄', '姓名', '', '师傅姓名', '实发'],
      [3, '张伟', '', '李娜', 5000],
      [5, '李娜', '', '王芳', 4000],
    ],
    [wide(1, 2, 0)],
  ],
  [
    'another order of columns below a title that looks like a name',
    [
      ['姓名', '天数', '底薪', '实发'],
      ['张伟', 22, 3000, 5000],
      ['牧工', '天数', '实发', '底薪'],
      ['李娜', 20, 4000, 2000],
    ],
  ],
  [
    '实发 above words and amounts',
    [
      ['姓名', '实发', ''],
      ['张伟', '现金', 5000],
      ['李娜', '转账', 4000],
    ],
    [wide(1, 2, 0)],
  ],
  [
    'piece work that explains the pay',
    beside(
      [
        ['姓名', '件数', '单价', '金额'],
        ['张伟', 100, 20, 2000],
        ['李娜', 100, 20, 2000],
      ],
      coaches,
    ),
  ],
  [
    'next month’s list, which is still empty',
    beside(coaches, [
      ['姓名', '实发'],
      ['张伟', ''],
      ['李娜', ''],
    ]),
  ],
  ['letters below the titles', [coaches[0]!, ['A', 'B', 'C'], ...coaches.slice(1)]],
  ['English titles below the others', [['姓名', '底薪', '实发'], ['Name', 'Basic', 'Net Pay'], ...coaches.slice(1)]],
  [
    'work that looks like names',
    [
      ['工序', '技师', '实发'],
      ['安装', '张伟', 5000],
      ['高温', '李娜', 4000],
    ],
  ],
  [
    '姓名 above numbers and names',
    [
      ['姓名', '', '实发'],
      ['A1', '张伟', 5000],
      ['A2', '李娜', 4000],
    ],
    [wide(0, 2, 0)],
  ],
  [
    'days, sizes and styles as titles',
    [
      ['姓名', 1, 38, 5.1, '8801', '单价', '工资'],
      ['张伟', 8, 100, 20, 30, 20, 5000],
      ['李娜', 8, 80, 20, 30, 20, 4000],
    ],
  ],
  ['somebody without pay below an empty row', [coaches[0]!, coaches[1]!, [], ['王芳', '无', '无'], coaches[2]!]],
])('people are paid by a sheet with %s', (_, cells, merged) => {
  const sheet = read(cells, merged)
  // This also proves that both columns were found without the office: otherwise the result would
  // be {}.
  expect(paymentsOf(sheet, sheet.found)).toEqual({ 张伟: '5000', 李娜: '4000' })
})

test('hourly workers below the staff are paid by their own title', () => {
  const sheet = read([
    ['姓名', '底薪', '实发'],
    ['张伟', 3000, 5000],
    ['钟点工', '小时', '时薪', '工资'],
    ['李娜', 40, 30, 1200],
  ])
  // 1200 stands below 工资 in its own table, but it is read here from the column 实发, where the net
  // pay of both tables is joined.
  expect(paymentsOf(sheet, sheet.found)).toEqual({ 张伟: '5000', 李娜: '1200' })
})

const staff = [['姓名', '底薪', '提成', '合计'], ...['张伟', '李娜', '王芳'].map((name) => [name, 3000, 2000, 5000])]
const hourly = [
  ['姓名', '小时', '时薪', '实发'],
  ['赵立春', 40, 30, 1200],
]
// 合计 alone isn't certain to be net pay, so the staff's table counts with its last amounts: 3 ×
// 5000 = 15000. That is more than half of what the certain table pays, be it 1200 or 3 × 6000 =
// 18000. `chooseTables` then puts the unclear table first, and no net pay is chosen.
test.each([
  ['hourly workers below', [...staff, ...hourly]],
  ['hourly workers beside them', beside(staff, [['临时工工资'], ...hourly])],
  ['their piecework', [...staff, ['姓名', '件数', '工资'], ...staff.slice(1).map(([name]) => [name, 100, 6000])]],
])('the office chooses the staff’s net pay if only the table of %s has a known title', (_, cells) => {
  const sheet = read(cells)
  expect(sheet.found).toEqual({ userNameField: '姓名', payAmtField: '' })
  // As the tables stay apart, 合计 has just the staff's amounts. The rows of the other table are
  // empty there and pay nobody.
  expect(Object.keys(paymentsOf(sheet, { userNameField: '姓名', payAmtField: '合计' }))).toEqual([
    '张伟',
    '李娜',
    '王芳',
  ])
})

test('unusual names are recognised if another table has them below 姓名', () => {
  const phones = [
    ['姓名', '电话'],
    ['古丽', 131],
    ['买买提', 132],
  ]
  // The phone numbers add up to 263, far below half of the 9000 that the drivers get, and they
  // name nobody new. The second table is therefore left out instead of making the pay unclear.
  const sheet = read(beside(drivers, phones))
  expect(paymentsOf(sheet, sheet.found)).toEqual({ 买买提: '5000', 古丽: '4000' })
})

test('nobody needs to be known below 姓名, even if blanks pad the names', () => {
  const cells = [
    ['姓名', '底薪', '实发'],
    ['张 伟', 3000, 5000],
    ['李 娜', 2000, 4000],
  ]
  // Without members, `markPeople` accepts the first text below 姓名 that stands beside an amount,
  // here 张 伟. This one name is enough to find the column, and 李 娜 is read from it without being
  // marked. The names keep their blanks in the result.
  const sheet = readPaySheet(cells, [])
  expect(paymentsOf(sheet, sheet.found)).toEqual({ '张 伟': '5000', '李 娜': '4000' })
})

test('if nobody is known, the office points out one person', () => {
  const cells = [
    ['师傅', '搭档', '实发'],
    ['螺丝王', '张伟', 5000],
    ['千斤顶', '李娜', 4000],
  ]
  // The members 张伟 and 李娜 stand below 搭档, a title for other people, so the table counts as paying
  // nobody.
  expect(read(cells).titles).toEqual([])
  // Once 千斤顶 is known, its column has a person, and 螺丝王 is paid from the same column.
  const sheet = readPaySheet(cells, [...members, '千斤顶'])
  expect(paymentsOf(sheet, sheet.found)).toEqual({ 螺丝王: '5000', 千斤顶: '4000' })
})

test('the office chooses the month if people are paid in several', () => {
  // Each month has its own amounts, 10 and 20 or 11 and 21, so a mix-up would show. `beside` takes
  // the number of rows from its first table, hence the two blank rows that are added to October:
  // without them, the new people in November would be cut off.
  const months = [10, 11].map((month) => [
    [`${month}月`, ''],
    ['姓名', '实发'],
    ['张伟', month],
    ['李娜', month + 10],
  ])
  // Two people have joined in November.
  const sheet = read(beside([...months[0]!, ['', ''], ['', '']], [...months[1]!, ['王芳', 31], ['赵六', 41]]))
  // Two of at most four people are shared, which is just the half that `haveSamePeople` asks for.
  // With a fifth person in November, the months would no longer count as paying the same people.
  expect(sheet.found).toEqual({ userNameField: '姓名', payAmtField: '' })
  // Both months have the title 实发, so their captions are put before it.
  expect(paymentsOf(sheet, { userNameField: '姓名', payAmtField: '11月 · 实发' })).toEqual({
    张伟: '11',
    李娜: '21',
    王芳: '31',
    赵六: '41',
  })
})

// The second value is the expected title, "" if the office has to choose. A later column that
// changes what somebody gets makes 实发工资 uncertain: 5000 - 300 = 4700. Columns that leave the
// payment as it is don't: the company's costs, 5000 + 900 = 5900, or the parts of the pay, 4600 +
// 200 + 200 = 5000. Where amounts outnumber titles, the last columns have no title.
test.each<[string, string, Cell[], Cell[]]>([
  ['a later deduction', '', ['实发工资', '扣房租', '打卡金额'], [5000, 300, 4700]],
  ['insurance that the company deducts', '', ['实发工资', '单位代扣社保', '合计'], [5000, 300, 4700]],
  [
    'money for the phone, and deductions for a dormitory',
    '',
    ['实发工资', '餐补', '交通补贴', '电话（补贴）', '扣房租', '水费', '电费', '罚款', '合计'],
    [5000, 0, 0, 100, 300, 30, 40, 20, 4710],
  ],
  ['a later loan and a last amount', '', ['实发工资', '借支', '最终金额'], [5000, 500, 4500]],
  ['later expenses', '', ['应发', '实发工资', '手机报销', '合计'], [5300, 5000, 300, 5300]],
  ['a later bonus in cash', '', ['应发', '实发工资', '现金奖励', '合计'], [5300, 5000, 300, 5300]],
  ['a later loan and expenses', '', ['应发', '实发工资', '借支', '报销', '合计'], [5300, 5000, 500, 300, 4800]],
  ['later amounts without titles', '', ['应发', '实发工资'], [5300, 5000, 300, 4700]],
  ['a later supplement for last month', '', ['应发', '实发工资', '上月补发', '合计'], [5300, 5000, 300, 5300]],
  ['last month’s net pay', '实发工资', ['应发', '实发工资', '上月实发', '差额'], [5300, 5000, 4800, 200]],
  ['the company’s costs', '实发工资', ['应发', '实发工资', '公司五险', '人工成本'], [5300, 5000, 900, 5900]],
  [
    'cash and a transfer',
    '应付工资',
    ['应发', '应付工资', '其中：现金', '其中：转账（建行）'],
    [5300, 5000, 2000, 3000],
  ],
  ['its parts to the right', '实发工资', ['实发工资', '底薪', '全勤奖', '餐补', '合计'], [5000, 4600, 200, 200, 5000]],
  ['a rounded amount after it', '', ['应发', '实发工资', '取整'], [5300, 4999.6, 5000]],
  ['a loan from the company', '', ['应发', '实发工资', '还公司借款', '到账'], [5300, 5000, 1000, 4000]],
  ['a check of the amount', '实发工资', ['应发', '实发工资', '复核', '差额'], [5300, 5000, 5000, 0]],
  ['insurance before a transfer', '', ['应发合计', '个人部分', '公司部分', '银行转账'], [5000, 400, 800, 4600]],
  ['gross pay before the company’s payment', '公司实发工资', ['应付工资', '公司实发工资'], [5300, 5000]],
  ['a bonus that is paid, too', '', ['实发工资', '奖金', '实发奖金'], [4400, 2000, 1940]],
  ['two shops', '', ['天数', '工资', '天数', '工资'], [10, 1800, 12, 2160]],
  ['a total of days', '', ['日工资', '早班', '晚班', '合计'], [200, 10, 12, 22]],
  ['base pay before the amount for pieces', '', ['底薪', '件数', '单价', '工资'], [1500, 800, 3, 2400]],
  ['only a total', '', ['底薪', '提成', '合计'], [4000, 1000, 5000]],
  ['deductions before the total', '', ['底薪', '社保', '合计'], [4000, 300, 3700]],
  ['expenses in the total', '', ['底薪', '报销', '合计'], [4000, 300, 4300]],
  ['two months', '', ['10月工资', '11月工资'], [4000, 4100]],
  ['the total of two months', '', ['10月工资', '11月工资', '合计'], [4000, 4100, 8100]],
  ['a total that isn’t about money', '', ['早班', '晚班', '合计'], [10, 12, 22]],
  ['the sum of two payments', '实发合计', ['银行实发', '现金实发', '实发合计'], [3000, 2000, 5000]],
])('in a sheet with %s, the net pay is in “%s”', (_, payAmtField, titles, amounts) => {
  const sheet = read([
    ['姓名', ...titles],
    ['张伟', ...amounts],
  ])
  expect(sheet.found).toEqual({ userNameField: '姓名', payAmtField })
})

test('the column of net amounts is found even if it is still empty', () => {
  // 张伟 has no cell below 实发工资. `joinColumns` leaves out empty columns except that of the net pay,
  // so the title can still be found.
  const sheet = read([
    ['姓名', '应发工资', '实发工资'],
    ['张伟', 5000],
  ])
  expect(sheet.found.payAmtField).toBe('实发工资')
})

test.each([
  [['姓名', '应发合计', '个税', '实发合计（含奖金）'], '姓名', '实发合计（含奖金）'],
  [['户名', '*姓名（必填）', '税前工资', '税后工资'], '*姓名（必填）', '税后工资'],
  [['姓名', '应发工资', '打卡工资'], '姓名', ''],
  [['姓名', '考核实得分', '净工资', '手机（支付宝）'], '姓名', '净工资'],
  [['户名', '本月实发工资', '上月实发工资'], '户名', '本月实发工资'],
  [['员工', '应发工资', '上月实发工资'], '员工', ''],
  [['姓名', '实发工资', '本年累计实发'], '姓名', '实发工资'],
  [['姓名', '应发工资', '累计实发'], '姓名', ''],
  [['姓名', '实发课时', '实发绩效', '应发工资'], '姓名', ''],
  [['员工', '户名', '工时'], '员工', ''],
  [['员工姓名/Name', 'Bank Name', '实发'], '员工姓名/Name', '实发'],
  [['Staff Name', 'Bank Name', '实发'], 'Staff Name', '实发'],
])('among %j the names are in %j, the net amounts in %j', (titles, userNameField, payAmtField) => {
  // Columns that may hold names all get 张伟, and the others get 10 plus their index, so the names
  // can't tell such columns apart: the titles have to. Bank Name gets a number.
  const sheet = read([
    ['12月'],
    titles,
    titles.map((title, index) => (/名|员工|^Staff/.test(title) ? '张伟' : index + 10)),
  ])
  expect(sheet.found).toEqual({ userNameField, payAmtField })
})

// Amounts are rounded to two decimals and keep their sign. Formulas, errors and empty cells give
// undefined rather than 0, so that a missing amount isn't taken for a payment of nothing.
test.each([
  ['8,123.456', '8123.46'],
  ['¥ 5000', '5000.00'],
  ['-12.5元', '-12.50'],
  ['=SUM(B2:D2)', undefined],
  ['#REF!', undefined],
  ['', undefined],
])('%j is paid as %j', (cell, amount) => expect(parsePay(cell)).toBe(amount))
