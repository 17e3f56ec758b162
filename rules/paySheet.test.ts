import { expect, test } from 'vitest'
import { guessColumns, parsePay, readPaySheet } from './paySheet'

test('the table is found below its heading, without empty rows and columns', () => {
  const cells = [
    ['小满烘焙坊2026年11月工资表'],
    [],
    ['序号', '姓 名', '补贴', '补贴', '备注', '', '实发工资'],
    [1, '张 伟', 200, 0.12345, undefined, 'x', 4999.995, undefined, '老板：明年不续签'],
    [],
    [2, '李\n娜', undefined, 0.1 + 0.2, '  ', undefined, 24370 / 3],
    ...Array<[]>(200_000).fill([]),
  ]
  const sheet = readPaySheet(cells, [{ column: 12, top: 0, bottom: 2 }])
  expect(sheet).toMatchObject({
    titles: ['序号', '姓 名', '补贴', '补贴(2)', '第6列', '实发工资', '第9列'],
    rows: [
      ['1', '张 伟', '200', '0.1235', 'x', '4999.995', '老板：明年不续签'],
      ['2', '李 娜', '', '0.3', '', '8123.33', ''],
    ],
  })
  expect(guessColumns(sheet)).toEqual({ userNameField: '姓 名', payAmtField: '实发工资' })
  expect(readPaySheet([])).toMatchObject({ titles: [], rows: [] })
})

test('names are found below the title that the person has chosen', () => {
  const cells = [['工资表'], ['序号', '人员', '实发 Net'], ['1', '张伟', '5000']]
  expect(readPaySheet(cells)).toMatchObject({ titles: [], rows: [['工资表', '', ''], cells[1], cells[2]] })
  expect(readPaySheet(cells, [], undefined, '人员')).toMatchObject({ titles: cells[1], rows: [cells[2]] })
  const withJobs = [...cells, ['2', '李娜', '人员', '4000']]
  expect(readPaySheet(withJobs, [], undefined, '人员').rows).toEqual([
    ['1', '张伟', '5000', ''],
    ['2', '李娜', '人员', '4000'],
  ])
  const workers = [
    ['员工', '岗位', '工钱'],
    ['张伟', '员工', 5000],
    ['李娜', '店长', 4000],
  ]
  expect(readPaySheet(workers, [], undefined, '员工').rows).toHaveLength(2)
  const withDrivers = [
    ...cells,
    ['人员', '趟数', '实发 Net'],
    ['王芳', '20', '1500'],
    ['司机', '实发', '趟数'],
    ['李娜', '900', '12'],
  ]
  expect(readPaySheet(withDrivers, [], undefined, '人员')).toMatchObject({
    titles: ['序号', '人员', '趟数', '实发 Net'],
    rows: [
      ['1', '张伟', '', '5000'],
      ['', '王芳', '20', '1500'],
      ['', '', '', '', '司机', '实发', '趟数'],
      ['', '', '', '', '李娜', '900', '12'],
    ],
  })
})

test('the net pay is left to the person if two tables have the title that they have chosen for the names', () => {
  const cells = [
    ['讲师', '课酬', '', '讲师', '实发'],
    ['张伟', '900', '', '李娜', '5000'],
  ]
  const columns = guessColumns(readPaySheet(cells, [], undefined, '讲师'))
  expect(columns).toEqual({ userNameField: '讲师', payAmtField: '' })
})

const [zhang, li] = [
  ['张伟', '22', '200', '5000'],
  ['李娜', '20', '100', '4000'],
]
test.each([
  ['units under the titles', [['', '(天)', '(元)', '(元)'], zhang]],
  ['a department before its people', [['一车间', '', '负责人：王芳', ''], zhang]],
  ['the leader of a department between people', [zhang, ['二组', '组长', '张三', ''], li]],
  ['the size of a department between people', [zhang, ['二车间', '人数', '5人', ''], li]],
])('%s are no titles', (_, rows) => {
  const titles = ['姓名', '出勤', '奖金', '实发']
  expect(readPaySheet([titles, ...rows])).toMatchObject({ titles, rows })
})

const wide = (column: number, columns: number, top = 1) => ({ column, columns, top, bottom: top })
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
      ['员工', '', '工时', '', '', '公司内部（不对员工公开）'],
      ['', '', '加班', '', '', '考核'],
      ['姓名', '部门', '平日', '休息日', '实发', '评价'],
    ],
    [wide(0, 2), wide(2, 2), wide(2, 2, 2)],
    ['姓名', '部门', '工时 · 加班 · 平日', '工时 · 加班 · 休息日', '实发', '公司内部（不对员工公开） · 考核 · 评价'],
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
  const sheet = readPaySheet([['11月工资表'], ...head, ['张伟', '车间', 10, 8, 5000, 'B']], [wide(0, 6, 0), ...merged])
  expect(sheet.titles).toEqual(titles)
  expect(guessColumns(sheet)).toEqual({ userNameField: '姓名', payAmtField: '实发' })
})

test('titles that are repeated further down keep the headings above the first ones', () => {
  const titles = ['姓名', '岗位', '平日', '休息日', '实发']
  const cells = [['', '', '加班', '', ''], titles, ['张伟', '师傅', 3, 8, 5000], titles, ['李娜', '店长', 0, 6, 4000]]
  expect(readPaySheet(cells, [wide(2, 2, 0)])).toMatchObject({
    titles: ['姓名', '岗位', '加班 · 平日', '加班 · 休息日', '实发'],
    rows: [
      ['张伟', '师傅', '3', '8', '5000'],
      ['李娜', '店长', '0', '6', '4000'],
    ],
  })
})

test('a column that is empty in the first list keeps its place', () => {
  const titles = ['姓名', '加班', '社保', '实发', '餐补', '备注']
  const cells = [titles, ['张伟', '', -200, 5000, '', '新'], titles, ['李娜', 300, -200, 4000, 50]]
  expect(readPaySheet(cells).titles).toEqual(titles)
})

test('titles that are days are no people of another list where they are repeated', () => {
  const titles = ['姓名', 1, 2, '实发']
  expect(readPaySheet([titles, ['张伟', 8, 8, 5000], titles, ['李娜', 8, 0, 4000]]).rows).toHaveLength(2)
})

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
    'beside one another, begun in other rows',
    [
      ['序号', '姓名', '实发', undefined, '共付', 14000],
      [1, '张伟', 5000],
      [2, '赵六', 2000, undefined, '部门', '姓名', '实发'],
      [3, '李娜', 4000, undefined, '后厨', '王芳', 3000],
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
])('lists %s are each read by their own titles', (_, cells, rows) => {
  expect(readPaySheet(cells)).toMatchObject({ titles: ['序号', '姓名', '实发', '部门'], rows })
})

test.each([
  ['all read if they pay different people', '王芳', ['姓名', '工时', '实发工资'], '实发工资'],
  ['left to the office if they pay the same people', '张伟', ['姓名', '实发工资', '工时', '到手'], ''],
])('lists with different titles above the net pay are %s', (_, name, titles, payAmtField) => {
  const sheet = readPaySheet([
    ['姓名', '实发工资'],
    ['张伟', 5000],
    ['姓名', '工时', '到手'],
    [name, 10, 300],
  ])
  expect(sheet.titles).toEqual(titles)
  expect(guessColumns(sheet).payAmtField).toBe(payAmtField)
})

test('an empty column within a list doesn’t split it', () => {
  const cells = [
    ['姓名', undefined, '实发', '姓名', undefined, '实发'],
    ['张伟', undefined, 5000, '李娜', undefined, 4000],
  ]
  expect(readPaySheet(cells).rows).toEqual([
    ['张伟', '5000'],
    ['李娜', '4000'],
  ])
})

test('a second column with the same names begins no new list', () => {
  const cells = [
    ['姓名', '应发', '姓名', '实发'],
    ['张伟', 5300, '张 伟', 5000],
  ]
  expect(readPaySheet(cells)).toMatchObject({ titles: ['姓名', '应发', '实发'], rows: [['张伟', '5300', '5000']] })
})

test.each([
  [
    'supervisors',
    '姓名(2)',
    '实发',
    [
      ['姓名', '主管', '姓名', '实发'],
      ['张伟', '组长', '王芳', 5000],
    ],
  ],
  [
    'a box beside the table',
    '姓名(2)',
    '实发',
    [
      ['姓名', '工龄', '', '姓名', '实发'],
      ['王芳', 5, '', '张伟', 5000],
    ],
  ],
  [
    'attendance, while 技师 stands above the staff',
    '技师',
    '实发',
    [
      ['11月实发工资'],
      ['序号', '技师', '', '底薪', '实发', '', '姓名', '出勤'],
      [1, '张伟', '', 4000, 5000, '', '李娜', 22],
      [2, '李娜', '', 3000, 4000, '', '王芳', 21],
      ['合计', '', '', 7000, 9000, '', '张伟', 20],
      ['', '', '', '', '', '', '赵六', 19],
    ],
  ],
  [
    'shifts to the left of 技师',
    '技师',
    '实发',
    [
      ['姓名', '班次', '', '技师', '实发'],
      ['李娜', '早班', '', '张伟', 5000],
    ],
  ],
  [
    'attendance beside an unknown net pay',
    '技师',
    '',
    [['11月实发工资'], ['技师', '工资', '', '姓名', '出勤'], ['张伟', 5000, '', '李娜', 22]],
  ],
])('with a second column of names for %s, the person has to choose', (_, names, payAmtField, cells) => {
  const sheet = readPaySheet(cells)
  expect(sheet.titles).toContain(names)
  expect(guessColumns(sheet)).toEqual({ userNameField: '', payAmtField })
})

test('both columns of names are kept if another list follows', () => {
  const cells = [
    ['姓名', '借支', '姓名', '实发'],
    ['张伟', 500, '李娜', 4000],
    ['姓名', '课酬'],
    ['王芳', 900],
  ]
  expect(readPaySheet(cells).rows[0]).toEqual(expect.arrayContaining(['张伟', '李娜']))
})

test.each([
  [
    'is certain if empty columns divide a single list',
    [
      ['12月实发工资'],
      ['姓名', undefined, '岗位', '底薪', undefined, '发放', '签名', '实发', '备注'],
      ['张伟', undefined, '店长', 4000, undefined, '现金', undefined, 5000, '新人'],
      ['李娜', undefined, '会计', 3000, undefined, '现金', undefined, 4000],
      ['王芳', undefined, '店员', 3000, undefined, '现金', undefined, 3500],
    ],
    '实发',
  ],
  [
    'is certain if 户名 repeats the names',
    [
      ['姓名', '底薪', '户名', '实发'],
      ['张伟', 4000, '张伟', 5000],
    ],
    '实发',
  ],
  [
    'comes after a loan behind an empty column, also if another list stands beside the staff',
    [
      ['姓名', '税后工资', undefined, '借支', '实发工资', undefined, '姓名', '实发工资'],
      ['张伟', 5300, undefined, 300, 5000, undefined, '李娜', 4000],
    ],
    '实发工资',
  ],
  [
    'is left to the office if it may belong to people behind an empty column',
    [
      ['姓名', '工资', undefined, '讲师', '实发'],
      ['张伟', 5000, undefined, '王芳', 900],
    ],
    '',
  ],
  [
    'is left to the office if it may belong to people behind another net pay',
    [
      ['姓名', '税后工资', '讲师', '实发'],
      ['张伟', 5000, '王芳', 900],
    ],
    '',
  ],
  [
    'is left to the office if such people stand beside a longer list with an empty column',
    [
      ['姓名', '底薪', undefined, '工资', undefined, '讲师', '实发'],
      ['张伟', 4000, undefined, 5000, undefined, '王芳', 900],
      ['李娜', 3000, undefined, 4000],
      ['赵六', 3000, undefined, 3500],
    ],
    '',
  ],
])('the column of net pay %s', (_, cells, payAmtField) => {
  expect(guessColumns(readPaySheet(cells))).toEqual({ userNameField: '姓名', payAmtField })
})

test('the column of net amounts is found even if it is still empty', () => {
  const sheet = readPaySheet([
    ['姓名', '应发工资', '实发工资'],
    ['张伟', 5000],
  ])
  expect(guessColumns(sheet).payAmtField).toBe('实发工资')
})

test.each([
  [['姓名', '应发合计', '个税', '实发合计'], '姓名', '实发合计'],
  [['*姓名（必填）', '户名', '税前工资', '税后工资'], '*姓名（必填）', '税后工资'],
  [['姓名', '应发工资', '打卡工资'], '姓名', ''],
  [['姓名', '考核实得分', '净工资'], '姓名', '净工资'],
  [['户名', '本月实发工资', '上月实发工资'], '户名', ''],
  [['员工', '应发工资', '上月实发工资'], '员工', ''],
  [['员工', '户名', '工时'], '', ''],
  [['姓名', '净工资', '员工', '实得'], '', '实得'],
  [['员工姓名/Name', 'Bank Name', '实发'], '员工姓名/Name', '实发'],
  [['Staff Name', 'Bank Name', '实发'], 'Staff Name', '实发'],
])('among %j the names are in %j, the net amounts in %j', (titles, userNameField, payAmtField) => {
  const sheet = readPaySheet([['12月'], titles, titles.map(() => '1')])
  expect(guessColumns(sheet)).toEqual({ userNameField, payAmtField })
})

test('员工 is no title in the row of a person: it is their job', () => {
  const cells = [
    ['人员', '岗位', '实发'],
    ['张伟', '员工', '5000'],
  ]
  expect(readPaySheet(cells).titles).toEqual([])
})

test.each([
  ['8,123.456', '8123.46'],
  ['¥ 5000', '5000.00'],
  ['-12.5元', '-12.50'],
  ['=SUM(B2:D2)', undefined],
  ['#REF!', undefined],
  ['', undefined],
])('%j is paid as %j', (cell, amount) => expect(parsePay(cell)).toBe(amount))
