import { strToU8, zipSync } from 'fflate'
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'

let app: Awaited<ReturnType<typeof startApp>>
let manager: Phone
let employee: Phone
beforeAll(async () => {
  app = await startApp()
  ;[manager, employee] = [await app.phone(), await app.phone()]
  await manager.signIn('赵立春')
  await employee.signIn('孙芒种')
  const session = (await manager.page.context().cookies())[0]!.value
  const { obj: companies } = await app.server.post('/center/userTeam/getJoinedTeamListByCo2', {}, session)
  const teams = companies.flatMap(({ teamList }: { teamList: { projectId: string; teamId: string }[] }) => teamList)
  const { teamId } = teams.find(({ projectId }: { projectId: string }) => projectId === 'salary')
  await manager.open(`/salary/teamsalary/main?teamId=${teamId}`)
  await employee.open(`/salary/home/main?teamId=${teamId}`)
})

/** A sheet as Excel writes it; cells that begin with "=" are formulas with the result behind the second "=". */
function excelFile(rows: (string | number)[][]) {
  const part = (content: string) => strToU8(`<?xml version="1.0" encoding="UTF-8"?>${content}`)
  const main = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
  const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
  const relations = (type: string, target: string) =>
    part(
      `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="r1" Type="${office}/${type}" Target="${target}"/></Relationships>`,
    )
  const cell = (value: string | number, place: string) => {
    if (typeof value === 'number') return `<c r="${place}"><v>${value}</v></c>`
    const [, formula, result] = value.split('=')
    if (formula) return `<c r="${place}"><f>${formula}</f><v>${result}</v></c>`
    return `<c r="${place}" t="inlineStr"><is><t>${value}</t></is></c>`
  }
  const lines = rows.map(
    (row, y) => `<row r="${y + 1}">${row.map((value, x) => cell(value, `${'ABCDEF'[x]}${y + 1}`)).join('')}</row>`,
  )
  const packed = zipSync({
    '[Content_Types].xml': part(
      '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/></Types>',
    ),
    '_rels/.rels': relations('officeDocument', 'xl/workbook.xml'),
    'xl/workbook.xml': part(
      `<workbook xmlns="${main}" xmlns:r="${office}"><sheets><sheet name="1" sheetId="1" r:id="r1"/></sheets></workbook>`,
    ),
    'xl/_rels/workbook.xml.rels': relations('worksheet', 'worksheets/sheet1.xml'),
    'xl/worksheets/sheet1.xml': part(`<worksheet xmlns="${main}"><sheetData>${lines.join('')}</sheetData></worksheet>`),
  })
  return Buffer.from(packed)
}

const top = ({ page }: Phone) => page.locator('.page:not(.under)')

test('a payroll is uploaded, sent, read and recalled', async () => {
  await manager.tap('上传工资表')
  const chooser = manager.page.waitForEvent('filechooser')
  await manager.tap('选择 .xlsx 或 .csv 文件')
  await (
    await chooser
  ).setFiles({
    name: '年终奖.xlsx',
    mimeType: '',
    buffer: excelFile([
      ['姓名', '基数', '实发'],
      ['孙芒种', 5000, '=B2*1.333=6665.0000001'],
      ['小周', 4000, 4000],
      ['合计', 9000, 10665],
    ]),
  })
  await manager.sees('没有姓名或实发金额，不会上传（1行）')
  await manager.sees('实发:6,665.00')
  // Whom the sheet calls by another name.
  await manager.tap('小周')
  await manager.tap('周白露')
  await expect.poll(() => top(manager).innerText()).toContain('周白露')
  await manager.tap('上传')
  await expect.poll(manager.title).toBe('团队')

  await top(manager).getByRole('button', { name: '年终奖' }).click()
  await manager.sees('合计:2条')
  await manager.tap('全部发送')
  await manager.page.getByRole('dialog').getByRole('button', { name: '发送' }).click()
  await expect.poll(() => top(manager).getByRole('button', { name: '撤回', exact: true }).count()).toBe(2)

  await employee.page.reload()
  await top(employee).getByRole('button', { name: '年终奖' }).click()
  await employee.sees('工资属于私密数据，不得外泄')
  await employee.sees('6665.00')
  await manager.tap('未查看')
  await manager.sees('合计:1条')

  await manager.tap('全部')
  await top(manager).locator('.record', { hasText: '孙芒种' }).getByRole('button', { name: '撤回' }).click()
  await manager.page.getByRole('dialog').getByRole('button', { name: '撤回' }).click()
  await manager.sees('撤回成功')
  await employee.page.goBack()
  await expect.poll(() => employee.shown('年终奖').count()).toBe(0)

  await employee.open(manager.page.url())
  await employee.sees('您无权查看')
})
