/*
 * Reads sample workbooks and a CSV file through readSheets and compares titles and rows with the
 * text that a spreadsheet program displays. The samples differ in what the reader has to cope
 * with: several months, hidden parts, formulas without results, days counted from 1904. Some tests
 * pass the sheet on to readPayLines to see which rows become payslips.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { readPayLines } from '@/rules/payLines'
import { readSheets } from './readFile'

/**
 * Reads a sample workbook. Most were saved by LibreOffice Calc, but hidden.xlsx and boxes.xlsx by openpyxl: Calc would
 * add the results of formulas and the definitions of built-in formats, which these two must lack.
 */
const sample = async (name: string) =>
  readSheets(new File([await readFile(new URL(`samples/${name}`, import.meta.url))], name), ['孙芒种'])

/**
 * The order of the keys matters: a later test compares them with the titles of the sheet.
 */
const ofSun = {
  部门: '生产部',
  姓名: '孙芒种',
  入职日期: '2025-12-01',
  工时: '170:30',
  '应发项目 · 基本工资': '6,000.00',
  '应发项目 · 绩效': '41.67',
  '应发项目 · 合计': '6,041.67',
  '扣款 · 社保': '-300.00',
  '扣款 · 合计': '-300.00',
  实发工资: '¥5,741.67',
}

test('a workbook has a sheet for each month, with the values that Excel shows', async () => {
  const sheets = await sample('months.xlsx')
  expect(sheets.map(({ name }) => name)).toEqual(['10月', '11月', '12月'])
  const { titles, rows } = sheets[2]!
  expect(Object.fromEntries(titles.map((title, column) => [title, rows[0]![column]]))).toEqual(ofSun)
  expect(rows[1]).toEqual(expect.arrayContaining(['生产部', '8:30', '5,000.00']))
})

test('hidden sheets and columns are left out, but hidden people can be included', async () => {
  const sheets = await sample('hidden.xlsx')
  expect(sheets.map(({ name }) => name)).toEqual(['12月', '临时工'])
  const ofAll = ['2026年12月1日', '上午8时30分', '1.235', '¥-50.50']
  expect(sheets[0]).toMatchObject({
    titles: ['序号', '姓名（必填）', '入职', '上班', '计件单价', '奖金', '实发工资'],
    rows: [
      ['1', '孙芒种', ...ofAll, '5000'],
      ['2', '赵立春', ...ofAll, '5001'],
      ['3', '周白露', ...ofAll, '5002'],
    ],
  })
  // A hidden person stays in `rows`, and `hidden` tells which rows those are.
  expect([...sheets[0]!.hidden]).toEqual([sheets[0]!.rows[1]])
  expect(sheets[1]).toMatchObject({
    name: '临时工',
    titles: ['组', '姓名', '实发工资'],
    rows: [
      ['早班', '林小满', '100'],
      ['早班', '陈小暑', '300'],
      ['晚班', '吴霜降', '200'],
      ['晚班', '', ''],
    ],
  })
})

test('a formula without a result doesn’t look like an empty cell', async () => {
  const [sheet] = await sample('boxes.xlsx')
  const { lines } = readPayLines(sheet!, sheet!.found)
  expect(lines.map(({ userName }) => userName)).toEqual(['孙芒种', '周白露', '吴霜降', '平均'])
  // markUncalculatedFormulas writes this text into the file before the library parses it.
  expect(lines[0]!.cells).toContain('公式未计算')
})

test('dates and durations are right in a workbook that counts days from 1904', async () => {
  const [sheet] = await sample('mac.xlsx')
  // The date is shifted by 1462 days, but 170:30:00 is a duration and must not be.
  expect(sheet!.rows).toEqual([['孙芒种', expect.stringContaining('2026-12-01'), '170:30:00', '5000']])
})

test.each(['months.xlsx', 'december.csv'])('%s has a payslip for each person, and none for subtotals', async (file) => {
  // The last sheet is December in the workbook, and the only one of the CSV file.
  const sheet = (await sample(file)).at(-1)!
  expect(sheet.titles).toEqual(Object.keys(ofSun))
  const { lines } = readPayLines(sheet, { userNameField: '姓名', payAmtField: '实发工资' })
  // The amount is a plain number here, although the cell reads ¥5,741.67.
  expect(lines.map(({ userName, payAmt }) => [userName, payAmt])).toEqual([
    ['孙芒种', '5741.67'],
    ['赵立春', '5000.00'],
    ['小周', '4000.00'],
  ])
})
