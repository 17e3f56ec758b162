/*
 * Runs useSlips on small pay sheets and checks what would be uploaded: columns, ticks, recipients,
 * and the members left without a payslip. Each sheet first passes through readPaySheet and
 * readPayLines, so the tests also cover how lists and people are found. Choices are made through
 * the returned functions. To go on to the next month, a test hands `content.ticks` to a new
 * useSlips; for a corrected file, it replaces the sheet under the same useSlips, which keeps its
 * choices.
 */
import { expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { readPayLines } from '@/rules/payLines'
import { readPaySheet } from '@/rules/paySheet'
import type { Ticks } from '@/rules/salary'
import type { Cell } from '@/rules/sheetCells'
import { useSlips } from './useSlips'

/**
 * Two members share this name, so useSlips remembers choices for such a row by its whole text
 * instead of the name.
 */
const namesakes = ['1', '2'].map((userId) => ({ userId, userName: '李娜' }))

function openSheet(earlierTicks: Ticks, ...cells: Cell[][]) {
  const read = (rows: Cell[][]) => {
    const sheet = readPaySheet(rows, ['张伟', '小周', '李娜', '王芳'])
    return { ...sheet, columns: sheet.found, ...readPayLines(sheet, sheet.found) }
  }
  // A shallow ref leaves the row arrays as they are; useSlips looks rows up by the identity of
  // these arrays.
  const table = shallowRef(read(cells))
  const slips = useSlips(() => ({ ...table.value, members: namesakes, ticks: earlierTicks }))
  // Replaces the whole table, so everything computed from the source follows, while the choices
  // made by hand stay.
  return { slips, correct: (...corrected: Cell[][]) => (table.value = read(corrected)) }
}

test('the next month needs no choice for figures, but words start hidden', () => {
  const november = openSheet({}, ['姓名', '绩效', '餐补', '备注', '实发', '个税'], ['张伟', 500, 200, '新人', 5000, 30])
  expect(november.slips.content.titles).toEqual(['姓名', '绩效', '餐补', '实发'])
  // Without earlier ticks no title counts as new, even though 绩效 and 餐补 are ticked.
  expect(november.slips.newTitles).toEqual([])
  // Each call flips the present state: 绩效 goes off, while 备注 and 个税, which started hidden, go on.
  for (const title of ['绩效', '备注', '个税']) november.slips.toggleColumn(title)
  expect(november.slips.content.titles).toEqual(['姓名', '餐补', '备注', '实发', '个税'])

  const december = openSheet(
    november.slips.content.ticks,
    ['姓名', '绩效', '餐补', '高温补贴', '备注', '实发', '个税'],
    ['张伟', 600, 200, 100, '明年不续签', 5100, 30],
  )
  // 备注 is hidden again although November ended with it ticked: a tick isn't carried over to words,
  // which may say something else each month. 绩效 stays off, and 高温补贴 starts ticked.
  expect(december.slips.content.titles).toEqual(['姓名', '餐补', '高温补贴', '实发', '个税'])
  expect(december.slips.newTitles).toEqual(['高温补贴'])

  // The office last saw the remarks hidden, so they stay hidden as figures.
  const january = openSheet(december.slips.content.ticks, ['姓名', '餐补', '备注', '实发'], ['张伟', 200, -800, 5000])
  expect(january.slips.content.titles).toEqual(['姓名', '餐补', '实发'])
})

test('columns for two months are chosen separately, and the next month’s sheet follows the last choice', () => {
  const { slips, correct } = openSheet({}, ['姓名', '11月加班', '12月加班', '实发'], ['张伟', 11, 12, 5000])
  // Both titles share one key, under which a tick for each is stored: false for 11月加班, true for
  // 12月加班.
  slips.toggleColumn('11月加班')
  expect(slips.content.titles).toEqual(['姓名', '12月加班', '实发'])
  correct(['姓名', '1月加班', '实发'], ['张伟', 13, 5000])
  // 1月加班 has no tick of its own under the shared key, so it would be shown only if all stored
  // ticks were true.
  expect(slips.content.titles).toEqual(['姓名', '实发'])
  slips.toggleColumn('1月加班')
  // The last toggle replaced the stored ticks with a single one, true for 1月加班, and 2月加班 follows
  // it.
  correct(['姓名', '2月加班', '实发'], ['张伟', 14, 5000])
  expect(slips.content.titles).toEqual(['姓名', '2月加班', '实发'])
})

// The titles of a pair differ in the month, the spacing or the kind of brackets. In the last pair,
// a word turns into a figure.
test.each([
  ['11月考核分', 90, '12月份 考核分', 95],
  ['考核（2026年11月）', 90, '十二月考核', 95],
  ['考核（分）', 90, '考核【分】', 95],
  ['考核', '良好', '考核', 95],
])('if “%s” with %j was hidden, “%s” with %j is, too', (title, value, nextTitle, nextValue) => {
  const { slips } = openSheet({}, ['姓名', title, '实发'], ['张伟', value, 5000])
  // A column of words such as 良好 starts hidden, and toggling would show it. The condition makes
  // the column end up hidden in every case.
  if (slips.choices[0]!.isTicked) slips.toggleColumn(title)
  // If two titles are equal without the month, the hidden column counts.
  const ticks = { ...slips.content.ticks, [`10月${nextTitle}`]: true }
  const next = openSheet(ticks, ['姓名', nextTitle, '实发'], ['张伟', nextValue, 5000])
  expect(next.slips.choices).toEqual([{ title: nextTitle, isTicked: false }])
})

test('the office learns which members in the sheet get no payslip', () => {
  // 赵总 earns 5000 + 4000 = 9000, so his row is taken for a total. 陈静 has two rows, and then
  // neither finds its member.
  const rows = [
    ['李娜', '#N/A'],
    ['张伟', 5000],
    ['王芳', 4000],
    ['赵总', 9000],
    ['临时工', ''],
    ['陈静', 3100],
    ['陈静', 2100],
  ]
  const names = ['张伟', '李娜', '王芳', '赵总', '陈静', '小周']
  const members = names.map((userName) => ({ userId: userName, userName }))
  // Row numbers count the titles as row 0, so row 3 is 王芳, who is hidden.
  const sheet = readPaySheet([['姓名', '实发'], ...rows], names, [], new Set([3]))
  const columns = sheet.found
  const slips = useSlips(() => ({ ...sheet, ...readPayLines(sheet, columns), columns, members, ticks: {} }))
  // Rows that pay nobody come first, hence 李娜. 临时工 isn't a member and 小周 isn't in the sheet, so
  // neither is named.
  expect(slips.membersWithoutSlip).toEqual([
    '李娜（#N/A）',
    '王芳（4000）',
    '赵总（9000）',
    '陈静（3100）',
    '陈静（2100）',
  ])
})

const staff = [
  ['姓名', '底薪', '奖金', '实发工资'],
  ['孙芒种', 4000, 300, 4300],
  ['周白露', 4100, 300, 4400],
]
/**
 * The net pay of a second list appears under the title of the first: 实发课酬 1500 becomes 实发工资 1500.
 */
const slipsOfStaff = { 孙芒种: '底薪 4000 奖金 300 实发工资 4300', 周白露: '底薪 4100 奖金 300 实发工资 4400' }
// Each case has a description, the sheet, the expected payslips by member, and the members without
// one. Brackets after a name hold the text in the column of net pay.
test.each<[string, Cell[][], Record<string, string>, string[]]>([
  [
    'below the staff, with other titles',
    [...staff, ['教师姓名', '课时', '标准', '扣款', '实发课酬'], ['赵立春', 20, 80, 100, 1500]],
    { ...slipsOfStaff, 赵立春: '课时 20 标准 80 扣款 100 实发工资 1500' },
    [],
  ],
  [
    'above the staff, with other titles',
    [['驾驶员姓名', '趟数', '实发运费'], ['赵立春', 20, 1500], ...staff],
    {
      赵立春: '趟数 20 实发运费 1500',
      孙芒种: '底薪 4000 奖金 300 实发运费 4300',
      周白露: '底薪 4100 奖金 300 实发运费 4400',
    },
    [],
  ],
  [
    'with an empty column between 税后工资 and a loan',
    [
      ['姓名', '税后工资', '', '借支', '实发工资', '备注'],
      ['孙芒种', 4800, '', 500, 4300, '新人'],
      ['周白露', 4400, '', '', 4400],
    ],
    { 孙芒种: '税后工资 4800 借支 500 实发工资 4300', 周白露: '税后工资 4400 实发工资 4400' },
    [],
  ],
  [
    'with an unknown title above the names',
    [...staff, ['讲师', '实发课酬', '课时'], ['赵立春', 1500, 20]],
    { ...slipsOfStaff, 赵立春: '实发工资 1500' },
    [],
  ],
  [
    'with an unknown title above the net pay',
    [...staff, ['姓名', '课时', '奖励'], ['赵立春', 20, 1500]],
    slipsOfStaff,
    ['赵立春'],
  ],
  ['of insurance', [...staff, ['姓名', '养老', '医疗', '合计'], ['赵立春', 400, 100, 500]], slipsOfStaff, ['赵立春']],
  [
    'beside the staff',
    [[...staff[0]!, '', '驾驶员姓名', '税后工资'], [...staff[1]!, '', '赵立春', 1500], staff[2]!],
    { ...slipsOfStaff, 赵立春: '实发工资 1500' },
    [],
  ],
  [
    'beside the staff, above a wider list',
    [
      [...staff[0]!, '', '驾驶员姓名', '税后工资'],
      [...staff[1]!, '', '赵立春', 1500],
      ['姓名', '底薪', '奖金', '餐补', '社保', '实发工资'],
      ['周白露', 4100, 300, 200, -200, 4400],
    ],
    {
      孙芒种: slipsOfStaff.孙芒种,
      周白露: '底薪 4100 奖金 300 餐补 200 社保 -200 实发工资 4400',
      赵立春: '实发工资 1500',
    },
    [],
  ],
  [
    'of visiting teachers below the total',
    [
      ...staff,
      ['合计', 8100, 600, 8700],
      ['外聘老师', '课程', '班级', '课时', '课酬'],
      ['钱老师', '美术', '初一', '', 900],
      ['赵立春', '英语', '初一', 20, 1600],
    ],
    slipsOfStaff,
    ['赵立春'],
  ],
  [
    'of temporary workers, with an amount that has no title',
    [...staff, ['临时工', '单价', '', '工钱'], ['赵立春', 200, 10, 2000]],
    { ...slipsOfStaff, 赵立春: '单价 200 实发工资 2000' },
    [],
  ],
  [
    'of loans beside the staff, begun further down',
    [...staff.slice(0, 2), ['二店', '', '', '', '', '姓名', '借支'], [...staff[2]!, '', '孙芒种', 500]],
    slipsOfStaff,
    [],
  ],
  [
    'of loans beside the staff, without an empty column',
    [staff[0]!, [...staff[1]!, '姓名', '借支'], [...staff[2]!, '孙芒种', 500]],
    slipsOfStaff,
    [],
  ],
  [
    'with two rows of titles',
    [...staff, ['教师姓名', '扣款', '', '实发课酬'], ['', '社保', '个税', ''], ['赵立春', 90, 10, 1500]],
    { ...slipsOfStaff, 赵立春: '扣款 · 社保 90 扣款 · 个税 10 实发工资 1500' },
    [],
  ],
  [
    'with words instead of figures',
    [
      ['姓名', '岗位', '底薪', '实发工资'],
      ['孙芒种', '店长', 4000, 4300],
      ['周白露', '店员', '无', '下月发'],
      ['赵立春', '店员', 1400, 1500],
    ],
    { 孙芒种: '底薪 4000 实发工资 4300', 赵立春: '底薪 1400 实发工资 1500' },
    ['周白露（下月发）'],
  ],
  [
    'that begins with somebody on leave',
    [
      ...staff.slice(0, 2),
      ['二店', '店长：张伟', '会计：李娜'],
      ['周白露', '产假', '停发', '工资由社保发'],
      ['赵立春', 1400, 100, 1500],
    ],
    { 孙芒种: slipsOfStaff.孙芒种, 赵立春: '底薪 1400 奖金 100 实发工资 1500' },
    ['周白露（工资由社保发）'],
  ],
  ['with a total that somebody has signed', [...staff, ['赵立春', 8100, 600, 8700]], slipsOfStaff, ['赵立春（8700）']],
  [
    'of departments and their heads',
    [...staff, ['部门', '负责人姓名', '实发合计'], ['门店', '赵立春', 8700]],
    slipsOfStaff,
    ['赵立春'],
  ],
])('a list %s gives nobody a wrong payslip, and names everybody without one', (_, cells, payslips, missing) => {
  const names = ['孙芒种', '周白露', '赵立春']
  const members = names.map((userName) => ({ userId: userName, userName }))
  const sheet = readPaySheet(cells, names)
  const columns = sheet.found
  const slips = useSlips(() => ({ ...sheet, ...readPayLines(sheet, columns), columns, members, ticks: {} }))
  const { titles, lines } = slips.content
  // Skips empty cells, because a person has no values in columns that belong only to the other
  // list.
  const describe = (cells: string[]) =>
    titles.flatMap((title, column) =>
      cells[column] && title !== columns.userNameField ? `${title} ${cells[column]}` : [],
    )
  // A payslip without a recipient would appear here under an empty id and fail the comparison.
  expect(Object.fromEntries(lines.map(({ userId, cells }) => [userId, describe(cells).join(' ')]))).toEqual(payslips)
  expect(slips.membersWithoutSlip).toEqual(missing)
})

test('a boss who earns the sum of all others can be added, also for a corrected file', () => {
  const staff = (pay: number) => ['张伟', '小周', '李娜', '王芳'].map((name) => [name, pay])
  const { slips, correct } = openSheet({}, ['姓名', '实发'], ...staff(4000), ['赵总', 16000])
  const uploaded = () => slips.people.map(({ userName }) => userName)
  expect(uploaded()).toEqual(['张伟', '小周', '李娜', '王芳'])
  // 4 × 4000 = 16000, so the row of 赵总 counts as a total and waits unticked in the second group.
  slips.toggleRow(slips.groups[1]!.lines[0]!.cells)
  expect(uploaded()).toContain('赵总')
  // The row is a total again, 4 × 4100 = 16400, so its key is the same and the choice still
  // applies.
  correct(['姓名', '实发'], ...staff(4100), ['赵总', 16400])
  expect(uploaded()).toContain('赵总')
})

test('a corrected file keeps what was chosen, but never for somebody else with the same name', () => {
  const titles = ['姓名', '工号', '绩效', '实发']
  const average = ['平均', '', 500, 5000]
  // The sum includes the average: 5000 + 6000 + 4000 + 5000 = 20000. It has to match, or this row
  // would count as a second person called 小周.
  const signedTotal = (sum: number) => ['小周', '', '', sum]
  const { slips, correct } = openSheet(
    {},
    titles,
    ['小周', 1, 500, 5000],
    ['张伟', 2, 500, 6000],
    ['李娜', 3, 500, 4000],
    average,
    signedTotal(20000),
  )
  // The first group lacks totals, so 小周 finds the person's own row and not the signed one.
  const rowOf = (userName: string) => slips.groups[0]!.lines.find((line) => line.userName === userName)!.cells
  slips.toggleColumn('绩效')
  slips.toggleRow(rowOf('平均'))
  // 小周 and 张伟 are remembered by name. For 李娜 the key is the whole row, since two members have that
  // name.
  for (const [userName, userId] of [
    ['小周', '11'],
    ['张伟', '12'],
    ['李娜', '1'],
  ] as const)
    slips.chooseOwner(rowOf(userName), userId)
  // 张伟 now has two rows, so their keys change from the name to the whole row, and the earlier
  // choice fits neither, not even the unchanged row.
  correct(
    titles,
    ['张伟', 4, 500, 7000],
    ['张伟', 2, 500, 6000],
    ['李娜', 5, 500, 4000],
    ['小周', 1, 500, 5100],
    ['李娜', 3, 500, 4000],
    average,
    signedTotal(31100),
  )
  // 小周 keeps the recipient despite the new amount. Of the two rows of 李娜, only the one with the
  // same text as before does. The average stays left out.
  expect(slips.content).toMatchObject({
    titles: ['姓名', '工号', '实发'],
    lines: [
      { userId: '' },
      { userId: '' },
      { userId: '' },
      { userId: '11', cells: ['小周', '1', '5100'] },
      { userId: '1', cells: ['李娜', '3', '4000'] },
    ],
  })
})
