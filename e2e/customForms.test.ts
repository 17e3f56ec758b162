/*
 * Checks forms that teams design themselves, from the design through filling in to statistics,
 * notices and printing. All tests share one app, and each signs in its own phones. The first goes
 * through the screens as manager and guest. Those about changed options, changed field types and
 * long texts create their form and record by direct requests, and then use the screens for the
 * step in question. What was stored is afterwards read from the server where the display alone
 * wouldn't prove it.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
beforeAll(async () => (app = await startApp()))

/** Runs `tap` and waits for the page with this title. */
async function go(phone: Phone, tap: () => Promise<unknown>, title: string) {
  await tap()
  await expect.poll(phone.title).toBe(title)
}

const press = ({ page }: Phone, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click()

/**
 * Each question is a group with the question as its name, so a field is found by its wording and
 * not by its position.
 */
const answer = ({ page }: Phone, question: string) => page.getByRole('group', { name: question, exact: true })

test('people outside the team fill in a form, and its records can be sorted by status and evaluated', async () => {
  const manager = await app.phone()
  await manager.signIn('林小满')
  const design = '今日设计'
  // Leaves the new item open, so that the caller can still change it before `done()`, as happens
  // with the hidden cost. Without `type` it would keep the preset single-line box.
  async function field(name: string, type?: string, formula?: string) {
    await go(manager, () => press(manager, '添加内容项'), '新增内容项')
    await manager.page.getByLabel('名称', { exact: true }).fill(name)
    if (type) {
      await manager.tap('单行框')
      await manager.tap(type)
    }
    if (formula) await manager.page.getByLabel('公式', { exact: true }).fill(formula)
  }
  const done = () => go(manager, () => manager.tap('确定'), design)

  await go(manager, () => manager.tap('小满今日'), '小满今日')
  await go(manager, () => manager.tap('今日'), '今日')
  await go(manager, () => manager.tap('新增今日'), '选择模板')
  await go(manager, () => manager.tap('空白模板'), design)
  await manager.type('请输入', '团购面包')
  await manager.page.getByRole('switch', { name: '开启今日数据状态' }).click()
  // The order counts: a new record gets the first status, as the list shows later with “[新单]”.
  for (const status of ['新单', '已送']) {
    await press(manager, '添加状态')
    await manager.type('请输入状态', status)
    await manager.tap('确定')
  }
  await field('单价', '数字框')
  await done()
  await field('数量', '数字框')
  await done()
  // The formula names other items, so these are added before it.
  await field('金额', '公式框', '单价×数量')
  await done()
  await field('成本', '数字框')
  await manager.page.getByRole('switch', { name: '隐藏项' }).click()
  await done()
  await go(manager, () => manager.tap('保存'), '今日')
  await go(manager, () => manager.page.goBack(), '小满今日')
  await go(manager, () => manager.tap('团购面包'), '团购面包')

  const { searchParams } = new URL(manager.page.url())
  // Reading the clipboard from a script needs this permission; otherwise `readText()` would be
  // refused.
  await manager.page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await manager.tap('邀好友填写')
  await manager.sees(/^链接已复制/)
  // The copied text may hold more than the link, so everything from “http” to the next space is
  // taken.
  const invitation = /http\S+/.exec(await manager.page.evaluate(() => navigator.clipboard.readText()))![0]
  const guest = await app.phone()
  await guest.signIn('郑新来')
  await guest.open(invitation)
  await guest.sees('提交')
  await answer(guest, '单价').getByRole('textbox').fill('12.5')
  await answer(guest, '数量').getByRole('textbox').fill('3')
  // 12.5 × 3 = 37.5, worked out while the guest is typing, before anything is submitted.
  expect(await answer(guest, '金额').getByRole('textbox').inputValue()).toBe('37.5')
  // The cost was marked as hidden, so the guest isn't even asked for it.
  expect(await answer(guest, '成本').count()).toBe(0)
  await go(guest, () => guest.tap('提交'), '提交成功')

  // The record came from another phone, and the manager's page was loaded before that.
  await manager.page.reload()
  await manager.tap('12.5 [新单]')
  await press(manager, /^更改/)
  await manager.tap('已送')
  // The sheet offers “已送” as a choice, so the next check could find that text there instead of in
  // the record.
  await manager.page.locator('.van-action-sheet').waitFor({ state: 'hidden' })
  await manager.sees('已送')
  await manager.page.goBack()
  await manager.sees('12.5 [已送]')
  await go(manager, () => manager.tap('数据统计'), '数据统计')
  // One record out of one has this status, hence 100%, and the sum of the amounts is that record's
  // 37.5.
  await manager.page.getByRole('row', { name: '已送 1 100%' }).waitFor()
  await manager.page.getByRole('row', { name: '金额 37.5' }).waitFor()

  // Rename the first status to the second one's name, then the second one: in between, both have the same name.
  await manager.open(`/form/form/edit?${searchParams}`)
  // Statuses are picked by position because their names coincide for a while: 新单 and 已送 become 已送
  // and 已送, then 已送 and 已收. The existing record had the second status, so it must end as 已收 and
  // not stay with the first one's new name.
  for (const [index, status] of ['已送', '已收'].entries()) {
    await manager.page.locator('[data-field=statuses] button:not([aria-label])').nth(index).click()
    await manager.tap('编辑')
    await manager.type('请输入状态', status)
    await manager.tap('确定')
  }
  await manager.page.getByRole('switch', { name: '是否允许提交人编辑' }).click()
  await manager.tap('保存')
  await manager.sees(/已送 → 已收/)
  await manager.tap('改名，已有记录一起改')
  await manager.sees('保存成功')
  await manager.open(`/form/rec/main?${searchParams}`)
  await manager.sees('12.5 [已收]')

  await manager.open(`/form/form/edit?${searchParams}`)
  await manager.tap('查看人员')
  await manager.tap('团队用户')
  await manager.tap('保存')
  await manager.sees('保存成功')
  await manager.open(`/form/form/edit?${searchParams}`)
  const openTo = (part: string) => manager.page.locator(`[data-field=${part}]`).innerText()
  // The form fills in after the page opens. Once this part shows its text, both parts can be read
  // without waiting.
  await expect.poll(() => openTo('creators')).toContain('提交人员')
  expect([await openTo('creators'), await openTo('readers')], 'who may submit and who may read').toEqual([
    expect.stringContaining('所有人员'),
    expect.stringContaining('团队用户'),
  ])

  // People who submit this form can't edit their record afterwards: the app warns them first.
  await guest.open(`/form/rec/edit?${searchParams}`)
  await answer(guest, '单价').getByRole('textbox').fill('8')
  await guest.tap('提交')
  await guest.sees('提交后将不能更改,确定要提交吗?')
  await go(guest, () => guest.tap('提交'), '提交成功')
})

test('a list can show one status only, and a notice then goes only to those who submitted these records', async () => {
  const manager = await app.phone()
  await manager.signIn('林小满')
  await go(manager, () => manager.tap('小满今日'), '小满今日')
  await go(manager, () => manager.tap('设备报修'), '设备报修')
  // Waiting for a record that the filter will remove makes sure that the full list was there
  // first.
  await manager.sees('和面机 [已修好]')
  await manager.tap('点击搜索或筛选')
  await manager.tap('处理中')
  await manager.tap('确定')
  await manager.hasLoaded()
  expect(await manager.shown(/\[.+\]$/).allInnerTexts()).toEqual(['展示柜 [处理中]'])

  await go(manager, () => manager.tap('批量发通知'), '批量通知')
  await manager.type('请输入通知内容', '师傅明天上午来修')
  await manager.tap('发送通知')
  await manager.sees('发送成功')
  const sent = await (await fetch(`${app.server.address}/outside`)).text()
  // `[^→]*` keeps the match within one message: the recipient after the arrow and the text must
  // not be separated by another arrow.
  expect(/→ (\S+) [^→]*师傅明天上午来修/.exec(sent)?.[1], 'who gets the notice').toBe('周白露')
})

test('a record keeps a ticked option that its form no longer has, until somebody unticks it', async () => {
  const manager = await app.phone()
  await manager.signIn('林小满')
  const { ask, teamOf } = await openSamples(manager)
  const teamId = teamOf('form')
  const { userId: ownerUserId } = (await ask('/form/my/getSysInfo', { teamId })).obj.sysTeamUser
  // Both versions of the form use the same `fieldId`, so the stored value still belongs to the
  // field after its options change.
  const formWith = (fieldData: string) => ({
    ...{ teamId, formName: '订奶茶', ownerUserId },
    fieldList: [{ fieldId: 'extra', fieldName: '加料', fieldType: '多选框', fieldData }],
  })
  const { formId } = (await ask('/form/form/create', formWith('珍珠,椰果,布丁'))).obj
  const valueList = [{ fieldId: 'extra', value: '珍珠,布丁' }]
  const { recId } = (await ask('/form/rec/create', { formId, creatorUserName: '林小满', valueList })).obj
  await ask('/form/form/update', { formId, ...formWith('珍珠,椰果') })
  // The rounds follow on each other. Ticking 椰果 turns 珍珠,布丁 into 珍珠,椰果,布丁, although the form no
  // longer offers 布丁; unticking 布丁 then leaves 珍珠,椰果.
  for (const [option, expected] of [
    ['椰果', '珍珠,椰果,布丁'],
    ['布丁', '珍珠,椰果'],
  ] as const) {
    await manager.open(`/form/rec/edit?${new URLSearchParams({ teamId, formId, recId })}`)
    await manager.tap(option)
    await manager.tap('提交')
    await manager.sees('保存成功')
    expect((await ask('/form/rec/getInfo', { recId })).obj.valueList[0].value).toBe(expected)
  }
})

test('a text stays in a field that now asks for a date and time, until somebody chooses one', async () => {
  const manager = await app.phone()
  await manager.signIn('林小满')
  const { ask, teamOf } = await openSamples(manager)
  const teamId = teamOf('form')
  const { userId: ownerUserId } = (await ask('/form/my/getSysInfo', { teamId })).obj.sysTeamUser
  const formWith = (fieldType: string) => ({
    ...{ teamId, formName: '送蛋糕', ownerUserId },
    fieldList: [{ fieldId: 'at', fieldName: '送货时间', fieldType, fieldData: '' }],
  })
  const { formId } = (await ask('/form/form/create', formWith('单行框'))).obj
  const valueList = [{ fieldId: 'at', value: '下午3点' }]
  const { recId } = (await ask('/form/rec/create', { formId, creatorUserName: '林小满', valueList })).obj
  // The field keeps its id and changes its type, so the record now holds a text that is no date.
  await ask('/form/form/update', { formId, ...formWith('日期时间框') })
  const stored = async () => (await ask('/form/rec/getInfo', { recId })).obj.valueList[0].value
  const edit = () => manager.open(`/form/rec/edit?${new URLSearchParams({ teamId, formId, recId })}`)
  await edit()
  await manager.sees('下午3点')
  await manager.tap('提交')
  await manager.sees('保存成功')
  // Saving without touching the field must neither empty it nor replace it with a date.
  expect(await stored()).toBe('下午3点')
  await edit()
  await manager.tap('下午3点')
  await manager.tap('确定')
  await manager.tap('提交')
  await manager.sees('保存成功')
  // Confirming the picker as it opens is enough to replace the text, and its proposal is a full
  // hour.
  expect(await stored()).toMatch(/^\d{4}-\d\d-\d\d \d\d:00$/)
})

test('a long text takes three lines in the wide table, and as many as it needs on paper', async () => {
  const manager = await app.phone({ viewport: { width: 844, height: 390 } })
  await manager.signIn('林小满')
  const { ask, teamOf } = await openSamples(manager)
  const teamId = teamOf('form')
  const { userId: ownerUserId } = (await ask('/form/my/getSysInfo', { teamId })).obj.sysTeamUser
  const fieldList = [{ fieldId: 'story', fieldName: '经过', fieldType: '多行框', fieldData: '' }]
  const { formId } = (await ask('/form/form/create', { teamId, formName: '投诉', ownerUserId, fieldList })).obj
  // 13 characters sixty times make 780, far more than three lines hold.
  const story = '客人说蛋糕送到时已经化了。'.repeat(60)
  const valueList = [{ fieldId: 'story', value: story }]
  await ask('/form/rec/create', { formId, creatorUserName: '林小满', valueList })
  await manager.open(`/form/rec/main?${new URLSearchParams({ teamId, formId })}`)
  await manager.tap('横屏查看')
  /** Lines of the text: those that show, and all. How many it has depends on the machine's fonts. */
  const countLines = () =>
    manager.page.getByRole('cell', { name: story }).evaluate(({ firstElementChild: text }) => {
      const lineHeight = Number.parseFloat(getComputedStyle(text!).lineHeight)
      // `clientHeight` covers the visible part and `scrollHeight` the cut-off lines too. With
      // lines of 20 pixels, a visible height of 60 gives 3.
      return { shown: text!.clientHeight / lineHeight, all: text!.scrollHeight / lineHeight }
    })
  const { shown, all } = await countLines()
  expect(shown).toBe(3)
  await manager.page.emulateMedia({ media: 'print' })
  // On paper the visible lines must equal the full number counted on the screen, so nothing is cut
  // off and the text wraps as before.
  expect(await countLines()).toEqual({ shown: all, all })
})
