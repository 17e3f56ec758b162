import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { readPayLines } from '@/rules/salary'
import { readSheets } from './readFile'

/** As LibreOffice Calc has saved them: months.xlsx with a sheet of notes before the months. */
const sample = async (name: string) =>
  readSheets(new File([await readFile(new URL(`samples/${name}`, import.meta.url))], name))

const ofSun = {
  部门: '生产部',
  姓名: '孙芒种',
  入职日期: '2025-12-01',
  工时: '170:30',
  基本工资: '6,000.00',
  绩效: '41.67',
  应发项目合计: '6,041.67',
  社保: '-300.00',
  扣款合计: '-300.00',
  实发工资: '¥5,741.67',
}

test('a workbook is read month by month, as its sheets show it', async () => {
  const sheets = await sample('months.xlsx')
  expect(sheets.map(({ name }) => name)).toEqual(['10月', '11月', '12月'])
  const { titles, rows } = sheets[2]!
  expect(Object.fromEntries(titles.map((title, column) => [title, rows[0]![column]]))).toEqual(ofSun)
  expect(rows[1]).toEqual(expect.arrayContaining(['生产部', '8:30', '5,000.00']))
})

test.each(['months.xlsx', 'december.csv'])('%s pays people and no subtotals', async (file) => {
  const sheet = (await sample(file)).at(-1)!
  expect(sheet.titles).toEqual(Object.keys(ofSun))
  const { lines } = readPayLines(sheet, { userNameField: '姓名', payAmtField: '实发工资' })
  expect(lines.map(({ userName, payAmt }) => [userName, payAmt])).toEqual([
    ['孙芒种', '5741.67'],
    ['赵立春', '5000.00'],
    ['小周', '4000.00'],
  ])
})
