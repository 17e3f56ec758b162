/*
 * Checks what becomes of unsaved input when the phone drops the app, a reply gets lost or another
 * person signs in. The tests share one phone, one server and its samples, so records stay from
 * test to test, and searches use texts of their own. Input goes in through the page, while
 * samples.ask reads or changes records behind its back, as another person would. The last two
 * tests change who is signed in, so tests that need the first sign-in have to stand before them.
 */
import type { Dialog } from 'playwright'
import { beforeAll, expect, test } from 'vitest'
import { phoneWith, startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let phone: Phone
let samples: Samples
beforeAll(async () => {
  phone = await (await startApp()).phone()
  await phone.signIn()
  samples = await openSamples(phone)
})

/** Does what a cheap phone does with an app in the background: drops it, and loads it anew. */
async function dropApp() {
  await reload()
  await phone.hasLoaded()
}

/** Ends the app as a crash does: it isn't told, and can't store anything any more. */
async function crash() {
  // Capturing on window comes before listeners on the document, so those don't hear that the page
  // is being hidden. The reload takes this listener away again. Playwright sends the function as
  // source text, so it can't use variables from outside it.
  const silence = () => addEventListener('visibilitychange', (event) => event.stopImmediatePropagation(), true)
  await phone.page.evaluate(silence)
  await dropApp()
}

/**
 * Doesn't wait for hasLoaded, for tests that look at or touch a page while it is still loading.
 */
const reload = () => agreeing(() => phone.page.reload())

/** Does something that would lose unsaved input, and agrees when the browser asks. */
async function agreeing(leave: () => Promise<unknown>) {
  // With a listener in place, Playwright leaves dialogs to it, and an unanswered one would block
  // the page. The constant lets off() remove the very same function.
  const agree = (question: Dialog) => question.accept()
  phone.page.on('dialog', agree)
  await leave()
  phone.page.off('dialog', agree)
}

test('a form keeps what was typed, saves no second record, and notices changes by others', async () => {
  const { page } = phone
  const teamId = samples.teamOf('cash')
  const detail = page.getByPlaceholder('请输入摘要').filter({ visible: true })
  await phone.open(`/cash/rec/edit_out?teamId=${teamId}`)
  await page.getByLabel('￥').fill('30')
  await detail.fill('打车去湖滨')
  // The request reaches the server and is carried out there, but the reply is lost, so the phone
  // can't know about the record.
  await page.route(
    '**/cash/rec/create',
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await phone.tap('保存')
  await phone.sees(/网络中断/)
  await dropApp()
  expect(await detail.inputValue()).toBe('打车去湖滨')
  await detail.fill('打车去湖滨送货')
  await phone.tap('保存')
  await phone.sees(/再提交一次会多出一份/)
  await dropApp()
  await phone.tap('保存')
  await phone.tap('修改已保存的')
  await phone.page.waitForURL('**recId=*')
  await phone.tap('保存')
  await phone.sees('保存成功')
  const { list } = (await samples.ask('/cash/rec/getList', { teamId, detail: '打车去湖滨' })).obj
  expect(list).toHaveLength(1)

  const { recId } = list[0]
  const saved = async () => (await samples.ask('/cash/rec/getInfo', { recId })).obj
  await phone.open(`/cash/rec/edit_out?teamId=${teamId}&recId=${recId}`)
  await detail.fill('打车回来')
  // Another person changes the amount, this phone the text. As the changes touch different fields,
  // saving joins them without a question: the phone's text and 45.00.
  await samples.ask('/cash/rec/update', { ...(await saved()), inOut: 'out', amount: '45' })
  // The phone drops the app a second time before the form has loaded.
  await page.route('**/cash/rec/getInfo', (route) => route.abort(), { times: 1 })
  // This load ends with an error and a retry button, and the typed text has to outlast it although
  // the form never got ready.
  await reload()
  await phone.sees('重试')
  await dropApp()
  await phone.tap('保存')
  await phone.sees('保存成功')
  expect(await saved()).toMatchObject({ detail: '打车回来', amount: '45.00' })
})

test('if the app is dropped before the person has chosen between two versions, saving asks again', async () => {
  const { page } = phone
  const teamId = samples.teamOf('cash')
  const record = { inOut: 'out', detail: '打车', amount: '30', recDate: '2024-03-01' }
  const { recId } = (await samples.ask('/cash/rec/create', { teamId, ...record })).obj
  await phone.open(`/cash/rec/edit_out?teamId=${teamId}&recId=${recId}`)
  await phone.type('请输入摘要', '打车回来')
  // Now both sides have changed the same text, from 打车 to two different ones, so saving can't join
  // them and asks.
  await samples.ask('/cash/rec/update', { recId, ...record, detail: '打车送货', amount: '40' })
  await phone.tap('保存')
  await phone.sees('有人也改了这些内容')
  await dropApp()
  expect(await page.getByPlaceholder('请输入摘要').inputValue()).toBe('打车回来')
  // The amount moves on from 40 to 45 after the question was first asked. The result must have
  // 45.00, so choosing one's own version keeps the typed text but takes the untouched amount from
  // the newest record.
  await samples.ask('/cash/rec/update', { recId, ...record, detail: '打车送货', amount: '45' })
  await phone.tap('保存')
  await phone.tap('保存我填的')
  await phone.sees('保存成功')
  expect((await samples.ask('/cash/rec/getInfo', { recId })).obj).toMatchObject({ detail: '打车回来', amount: '45.00' })
})

test('a new customer stays at its step, with the typed address and the chosen salesperson', async () => {
  const { page } = phone
  const teamId = samples.teamOf('crm')
  await phone.standAt({ latitude: 30.25, longitude: 120.16 })
  await phone.open(`/crm/cus/edit?teamId=${teamId}`)
  await phone.hasLoaded()
  await page.getByLabel('客户名称').fill('晨光花店')
  await phone.tap('下一步')
  await phone.hasLoaded()
  const address = page.getByLabel('地址', { exact: true })
  await address.fill('湖滨路8号')
  await phone.tap('业务员')
  await phone.tap('周白露')
  let answer = () => {}
  // The promise's function runs at once, so answer is the real resolve from here on. Requests for
  // the team wait for it, and once it is called, later ones pass without delay.
  const isAnswered = new Promise<void>((resolve) => (answer = resolve))
  await page.route('**/crm/team/getInfo', async (route) => {
    await isAnswered
    await route.continue()
  })
  await reload()
  // The tap comes while the form still waits for the team's data. When that arrives, it must not
  // wipe out the restored step, address or salesperson.
  await address.click()
  answer()
  await phone.hasLoaded()
  await phone.tap('保存')
  await phone.tap('暂不创建')
  const { list } = (await samples.ask('/crm/cus/getList', { teamId, cusName: '晨光花店', page: 1, rows: 9 })).obj
  expect(list).toMatchObject([{ address: '湖滨路8号', salesName: '周白露' }])
})

test('marked holidays stay in their year, and aren’t lost without a question', async () => {
  const { page } = phone
  const teamId = samples.teamOf('attend')
  await phone.open(`/attend/team/editleaveday?teamId=${teamId}`)
  const nextYear = page.getByLabel('下一年').filter({ visible: true })
  await nextYear.click()
  await phone.hasLoaded()
  const year = new Date().getFullYear() + 1
  await phone.sees(`${year}年`)
  await phone.sees(`${year}年${new Date().getMonth() + 1}月`)
  // Marking a day makes unsaved input that belongs to the shown year. If the test runs in 2030,
  // year is 2031, and moving on to 2032 has to ask before the mark is lost.
  await page.getByRole('button', { name: '10', exact: true }).click()
  await dropApp()
  await phone.sees(`${year}年`)
  await nextYear.click()
  await phone.tap('离开')
  await phone.sees(`${year + 1}年`)
})

test('after a crash, unsaved input comes back, but not what was saved', async () => {
  const { page } = phone
  const teamId = samples.teamOf('cash')
  const detail = page.getByPlaceholder('请输入摘要')
  await phone.open(`/cash/rec/edit_out?teamId=${teamId}`)
  await page.getByLabel('￥').fill('30')
  await detail.fill('打车去车站')
  await dropApp()
  // The text has just been restored and not typed again. It must survive a crash nonetheless, so
  // restoring it must not use it up.
  await crash()
  expect(await detail.inputValue()).toBe('打车去车站')

  await detail.fill('打车去机场')
  let isSaved = () => {}
  const saving = new Promise<void>((resolve) => (isSaved = resolve))
  // The server handles the request, but the page gets neither a reply nor an error. Awaiting
  // saving makes sure that the server has answered before the crash.
  await page.route('**/cash/rec/create', (route) => route.fetch().then(isSaved), { times: 1 })
  await phone.tap('保存')
  await saving
  await crash()
  expect(await detail.inputValue()).toBe('打车去机场')
  await phone.tap('保存')
  await phone.sees('保存成功')
  expect((await samples.ask('/cash/rec/getList', { teamId, detail: '打车去机场' })).obj.list).toHaveLength(1)

  // A crash gives no chance to clean up, so the stored text must already be gone once the save has
  // succeeded.
  await crash()
  expect(await detail.inputValue()).toBe('')
})

test('a comment comes back until it is sent or given up, and is saved once', async () => {
  const { page } = phone
  const { taskId } = (await samples.find('proj', 'task/getList', 'taskId'))!
  const comment = page.getByPlaceholder('评论', { exact: true })
  /** Drops the app, and opens the box for comments again. */
  async function dropAndWrite() {
    await dropApp()
    await phone.tap('评论')
  }
  await phone.open(`/proj/task/info?${new URLSearchParams({ taskId: String(taskId), teamId: samples.teamOf('proj') })}`)
  await phone.tap('评论')
  await comment.fill('摊位费已付')
  await reload()
  await phone.sees('上次填写的内容还在')
  await dropAndWrite()
  await expect.poll(() => comment.inputValue()).toBe('摊位费已付')
  // The comment reaches the server, then its reply is dropped. Sending it again after the reload
  // must not add a second one, which the count of 1 below shows.
  await page.route('**/proj/reply/create', (route) => route.fetch().then(() => route.abort()), { times: 1 })
  await phone.tap('确定')
  await phone.sees(/^网络中断/)
  await dropAndWrite()
  await phone.sees(/^网络中断，不知道是否已保存/)
  await phone.tap('确定')
  await comment.waitFor({ state: 'hidden' })
  const { replyList } = (await samples.ask('/proj/task/getFullInfo', { taskId })).obj.task
  expect(replyList.filter(({ detail }: { detail: string }) => detail === '摊位费已付')).toHaveLength(1)

  await dropAndWrite()
  expect(await comment.inputValue(), 'after sending').toBe('')
  await comment.fill('算错了')
  await dropAndWrite()
  // Giving up must itself delete the stored comment, as the crash that follows leaves no later
  // chance.
  await phone.tap('取消')
  await crash()
  await phone.tap('评论')
  expect(await comment.inputValue(), 'after giving up').toBe('')
})

test('what was typed in a customer’s menu comes back there, each text in its own field', async () => {
  const { page } = phone
  const followUp = page.getByPlaceholder('快速填写跟进')
  const reason = page.getByPlaceholder('取消原因')
  async function dropAndOpenMenu() {
    await dropApp()
    await page.locator('.record').first().getByLabel('更多').click()
  }
  await phone.open(`/crm/cus/main_claim?teamId=${samples.teamOf('crm')}`)
  await dropAndOpenMenu()
  await phone.tap('打电话')
  await phone.tap('拜访')
  await followUp.fill('周五再联系')
  await dropAndOpenMenu()
  await expect.poll(() => followUp.inputValue()).toBe('周五再联系')
  await phone.sees('拜访')
  // An emptied field is a change as well: the older text must not come back. The reason goes into
  // another field of the same menu, so a mix-up between the two would show.
  await followUp.fill('')
  await phone.tap('丢公海')
  await reason.fill('不在我的片区')
  await dropAndOpenMenu()
  expect(await followUp.inputValue()).toBe('')
  await phone.tap('丢公海')
  await expect.poll(() => reason.inputValue()).toBe('不在我的片区')
})

test('a form says that a photo wasn’t uploaded yet when the app was dropped', async () => {
  const { page } = phone
  await phone.open(`/cash/rec/edit_out?teamId=${samples.teamOf('cash')}`)
  // This handler does nothing, so the upload neither ends nor fails, and the app is dropped in the
  // middle of it.
  await page.route('**/files', () => {}, { times: 1 })
  page.once('filechooser', (chooser) => chooser.setFiles('server/content/pictures/cash-1.png'))
  await phone.tap('附件')
  await phone.tap('拍照或相册')
  await phone.sees('上传中')
  await dropApp()
  await phone.sees('有文件还没有上传，请重新添加')
})

test('a stock count stays, but a note that was being made from it closes', async () => {
  const { page } = phone
  await phone.open(`/stock/stocktake/main?teamId=${samples.teamOf('stock')}`)
  await phone.tap('手动添加')
  await page.getByRole('button', { name: '添加高筋面粉' }).click()
  await phone.tap('确定')
  const count = page.getByLabel('高筋面粉的盘点数')
  await count.fill('99')
  await phone.tap(/生成盘盈单/)
  await phone.sees('入库单')
  await dropApp()
  await expect.poll(() => count.inputValue()).toBe('99')
  await phone.tap(/生成盘盈单/)
  await phone.tap('保存')
  await phone.sees('保存成功')
  await expect.poll(() => page.locator('.van-badge').filter({ visible: true }).count()).toBe(0)
})

test('a picker closes, but has its input when it is opened again, until the person has chosen or left', async () => {
  const { page } = phone
  const add = page.getByRole('button', { name: '添加高筋面粉' })
  await phone.open(`/stock/stocktake/main?teamId=${samples.teamOf('stock')}`)
  await phone.tap('手动添加')
  await add.click()
  await phone.sees('已选:1')
  // Round one drops the app once, finds 1 item and adds another. Round two drops it twice in a
  // row, the second time with the picker closed, and must find 2. So the choice has to outlast a
  // reload after which nobody opened the picker.
  for (const drops of [1, 2]) {
    for (let drop = 0; drop < drops; drop++) {
      await dropApp()
      await expect.poll(phone.title).toBe('库存盘点')
    }
    await phone.tap('手动添加')
    await phone.sees(`已选:${drops}`)
    await add.click()
  }
  // Leaving the picker on purpose throws the choice away, unlike a drop: on reopening, no count is
  // shown.
  await page.goBack()
  await phone.tap('离开')
  await phone.tap('手动添加')
  await add.waitFor()
  expect(await phone.shown(/^已选:/).count()).toBe(0)
})

test('what people define or choose above a form is back when they open that page again', async () => {
  const { page } = phone
  const shownField = (label: string) => page.getByLabel(label, { exact: true }).filter({ visible: true })
  const ticked = (name: string) => page.getByRole('checkbox', { name, checked: true }).filter({ visible: true })
  const button = (name: string) => page.getByRole('button', { name }).filter({ visible: true })
  const group = `/check/group/edit?teamId=${samples.teamOf('check')}`
  const crm = samples.teamOf('crm')
  const tag = '爱吃辣'
  await samples.ask('/crm/custag/create', { teamId: crm, tag })
  const { cusId } = (await samples.ask('/crm/cus/getList', { teamId: crm, page: 1, rows: 1 })).obj.list[0]
  // Each case opens something above a form, fills it in and tells how to see that the input is
  // back. With stays, it is already open after the reload; the others need open() a second time.
  const cases = [
    {
      form: `/form/form/edit?teamId=${samples.teamOf('form')}`,
      open: () => button('添加内容项').click(),
      fill: () => phone.type('请输入', '口味'),
      isBack: () => expect.poll(() => shownField('名称').inputValue()).toBe('口味'),
    },
    {
      form: `/crm/cusfield/main?teamId=${crm}`,
      open: () => phone.tap(/新增|添加/),
      fill: () => shownField('字段名称').fill('口味'),
      isBack: () => expect.poll(() => shownField('字段名称').inputValue()).toBe('口味'),
    },
    {
      form: group,
      open: () => button('成员').click(),
      fill: () => phone.tap('周白露'),
      isBack: () => phone.sees('确定(1)'),
    },
    {
      form: group,
      open: () => button('巡检点').click(),
      fill: () => phone.tap(/XJ-001/),
      isBack: () => ticked('大门').waitFor(),
    },
    {
      form: `/crm/cus/edit?teamId=${crm}&cusId=${cusId}`,
      open: () => phone.tap('标签'),
      fill: () => phone.tap(tag),
      isBack: () => ticked(tag).waitFor(),
    },
    {
      form: `/crm/user/main?teamId=${crm}`,
      open: async () => {
        await phone.tap('孙芒种')
        await phone.tap('设置可看用户')
      },
      fill: () => phone.tap('周白露'),
      isBack: () => phone.sees('保存(1)'),
      stays: true,
    },
  ]
  for (const { form, open, fill, isBack, stays } of cases) {
    await phone.open(form)
    await phone.hasLoaded()
    await open()
    await phone.hasLoaded()
    await fill()
    await dropApp()
    if (!stays) await open()
    await isBack()
  }
})

test('an approval rule comes back if the app is dropped while its approvers are chosen', async () => {
  const { page } = phone
  const chooseApprover = () => page.getByRole('button', { name: '添加审批人' }).filter({ visible: true }).click()
  const newRule = () => page.getByRole('button', { name: '添加条件审批' }).click()
  await phone.open(`/appr/form/edit?teamId=${samples.teamOf('appr')}`)
  await phone.hasLoaded()
  await newRule()
  await phone.tap('申请人')
  await chooseApprover()
  await phone.tap('周白露')
  await chooseApprover()
  // This name shows that the picker is open again, so the drop comes with one approver chosen and
  // another being chosen.
  await phone.sees('吴霜降')
  await dropApp()
  await newRule()
  await phone.sees('周白露')
  await phone.tap('确定')
  await newRule()
  await phone.sees('审批人')
  expect(await phone.shown('周白露').count()).toBe(0)
})

test('a field that was typed for one list of a form doesn’t come back in the other', async () => {
  const add = (noun: string) => phone.page.getByRole('button', { name: `添加${noun}`, exact: true }).click()
  const name = phone.page.getByLabel('名称', { exact: true })
  await phone.open(`/appr/form/edit?teamId=${samples.teamOf('appr')}`)
  await phone.hasLoaded()
  await add('明细表内容项')
  await name.fill('单价')
  await dropApp()
  // Both lists ask for a name in a field with the same label, so the stored text has to be tied to
  // its list: empty here, 单价 in the other.
  await add('内容项')
  expect(await name.inputValue()).toBe('')
  await phone.page.goBack()
  await add('明细表内容项')
  await expect.poll(() => name.inputValue()).toBe('单价')
})

test('going back while a form is being saved asks first, and the question closes once it is saved', async () => {
  const { page } = phone
  const teamId = samples.teamOf('cash')
  let answer = () => {}
  await page.route('**/cash/rec/create', async (route) => {
    // Each save gets its own promise, and answer lets the current one go on. That keeps the form
    // in its saving state for as long as the test needs.
    await new Promise<void>((resolve) => (answer = resolve))
    await route.continue()
  })
  await phone.open(`/cash/rec/edit_out?teamId=${teamId}`)
  await phone.type('请输入摘要', '打车')
  await phone.tap('保存')
  await phone.sees(/中\.\.\.$/)
  await page.goBack()
  await phone.tap('继续填写')
  answer()
  // Without an amount the record isn't saved, so the form has to stay open with its text.
  await phone.sees('请输入金额')
  expect(await page.getByPlaceholder('请输入摘要').inputValue()).toBe('打车')

  await page.getByLabel('￥').fill('30')
  await phone.tap('保存')
  await phone.sees(/中\.\.\.$/)
  await page.goBack()
  await phone.sees('继续填写')
  // This time the save succeeds while the question is open. Nobody answers it: it has to close by
  // itself.
  answer()
  await phone.sees('保存成功')
  await phone.shown('继续填写').waitFor({ state: 'hidden' })
  // The phone is shared, and this route would hold up saves in later tests.
  await page.unroute('**/cash/rec/create')
})

test('after signing in again on WeChat’s page, only the person who had typed something finds it', async () => {
  const { page } = phone
  const detail = page.getByPlaceholder('请输入摘要')
  // The first person types the same input both times. The pair says who signs in afterwards and
  // what that person should find in the field.
  for (const [name, found] of [
    ['吴霜降', '打车去码头'],
    ['周白露', ''],
  ] as const) {
    await phone.signIn('吴霜降')
    await phone.open(`/cash/rec/edit_out?teamId=${samples.teamOf('cash')}`)
    await detail.fill('打车去码头')
    await page.getByLabel('￥').fill('30')
    // Ends the session without the page noticing, so it is the save that leads to the new sign-in.
    await page.context().clearCookies({ name: 'ASP.NET_SessionId' })
    await phone.tap('保存')
    await phone.tap('微信登录')
    await page.getByRole('link', { name }).waitFor()
    // The person goes back without signing in, and tries again.
    await page.goto(`/office/login/login?state=${new URL(page.url()).searchParams.get('state')}`)
    await reload()
    await phone.tap('微信登录')
    await page.getByRole('link', { name }).click()
    await page.waitForURL('**/cash/rec/edit_out?*')
    await phone.hasLoaded()
    expect(await detail.inputValue(), name).toBe(found)
  }
})

test('if somebody else signs in while a page is dropped, it opens without what was typed', async () => {
  const { page } = phone
  await phone.signIn('吴霜降')
  await phone.open(`/cash/rec/edit_out?teamId=${samples.teamOf('cash')}`)
  const detail = page.getByPlaceholder('请输入摘要')
  await detail.fill('打车去码头')
  await agreeing(() => page.goto('about:blank'))
  // A tab of the same context shares its cookies, so signing in there changes the person for the
  // dropped page too.
  const otherTab = phoneWith(await page.context().newPage())
  await otherTab.signIn('周白露')
  await page.goBack()
  await phone.hasLoaded()
  expect(await detail.inputValue()).toBe('')
})
