/*
 * Plays several people who work on shared projects, each with a phone of their own on one server,
 * and checks what reaches the others. The phones sign in once and are shared by the tests; the
 * third test leaves the manager's phone signed in as somebody else, so a test after it can't count
 * on the manager there. Where the order of events matters, a test holds back or breaks requests
 * with `page.route`, acts in the meantime, and then lets them go. Results are read from the pages
 * or asked of the server.
 */
import type { Route } from 'playwright'
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let manager: Phone, worker: Phone, colleague: Phone, outsider: Phone
let home: string
beforeAll(async () => {
  const app = await startApp()
  manager = await app.phone()
  worker = await app.phone()
  colleague = await app.phone()
  outsider = await app.phone()
  await Promise.all([
    manager.signIn('孙芒种'),
    worker.signIn('周白露'),
    colleague.signIn('赵立春'),
    outsider.signIn('郑新来'),
  ])
  await app.server.goPublic()
  home = `/proj/home/main?teamId=${(await openSamples(manager)).teamOf('proj')}`
})

const top = ({ page }: Phone) => page.locator('.page:not(.under)')
/**
 * Playwright refuses to click when a locator matches several elements, so the button of a hidden
 * dialog must not count.
 */
const confirm = ({ page }: Phone) => page.locator('.van-dialog__confirm').filter({ visible: true }).click()

/**
 * Creates a project with two chosen members and a first group. The dialog for groups stays open
 * after saving, ready for the next one, so it is closed at the end to leave the project's page
 * free for the caller.
 */
async function create(phone: Phone, name: string) {
  await phone.open(home)
  await phone.tap('创建')
  await phone.tap('空白模板')
  await phone.type('请输入', name)
  await phone.tap('成员')
  for (const name of ['周白露', '吴霜降']) await phone.tap(name)
  await phone.tap('确定(2)')
  await phone.tap('保存')
  await phone.tap('添加分组')
  await phone.type('分组名', '准备')
  await confirm(phone)
  await phone.sees('+ 添加任务')
  await phone.sees('保存成功，继续添加')
  await phone.tap('取消')
}

/** Adds two items to a checklist. Types each next name while the last one is being saved. The second save fails once. */
async function typeWhileSaving(phone: Phone) {
  const { page } = phone
  const name = page.getByPlaceholder('清单名称')
  // Playwright's own keyboard inserts finished text only. The DevTools session, which needs
  // Chromium, can leave a word half composed, as an input method for Chinese does.
  const keyboard = await page.context().newCDPSession(page)
  // Confirms the dialog and runs `typeOn` while the request is held. The handler must end by
  // continuing or aborting the route, or the save would hang. It catches one request only, so the
  // last save goes through untouched.
  async function saveAfter(typeOn: (route: Route) => Promise<unknown>) {
    await page.route('**/proj/bill/create', typeOn, { times: 1 })
    await confirm(phone)
  }

  // “比价” is typed while “付定金” is being saved, and “格” after that. The field must then hold “比价格”,
  // without the saved name in front and without losing what was typed early.
  await name.fill('付定金')
  await saveAfter(async (route) => {
    await page.keyboard.insertText('比价')
    await route.continue()
  })
  await phone.sees('付定金')
  await page.keyboard.insertText('格')
  await saveAfter(async (route) => {
    await keyboard.send('Input.imeSetComposition', { text: 'biao', selectionStart: 4, selectionEnd: 4 })
    await route.abort()
  })
  await phone.sees(/网络中断/)
  expect(await name.inputValue(), 'a word that isn’t complete yet').toBe('biao')
  // Finishing the word turns “biao” into “表”, and only now may the name that failed to save come
  // back in front: “比价格” + “表”. Putting it back earlier would disturb the word being composed.
  // Backspace then leaves “比价格” for another try.
  await page.keyboard.insertText('表')
  await expect.poll(() => name.inputValue()).toBe('比价格表')
  await page.keyboard.press('Backspace')
  await confirm(phone)
  await phone.sees('比价格')
}

test('members work on a shared project, and only its members see a private one', async () => {
  await create(manager, '春季市集')
  await manager.tap('+ 添加任务')
  // The field has the focus: the phone shows its keyboard without another tap.
  await manager.page.locator('[placeholder="任务名"]:focus').waitFor()
  await manager.type('任务名', '租摊位')
  await manager.tap('周白露')
  await confirm(manager)
  await manager.sees('保存成功，继续添加')
  await manager.type('任务名', '印传单')
  await confirm(manager)
  await manager.sees('印传单')
  await manager.tap('取消')

  // The worker finds the task, adds a checklist, sorts it, and completes the task.
  await worker.open(home)
  await worker.tap('任务')
  await worker.tap('租摊位')
  await worker.tap('清单')
  const addItem = async (item: string) => {
    await worker.type('清单名称', item)
    await confirm(worker)
    await worker.sees(item)
  }
  await typeWhileSaving(worker)
  await worker.tap('取消')
  await worker.tap('排序')
  // Moves the last item up: “付定金, 比价格” becomes “比价格, 付定金”. The item added next goes to the end,
  // which gives the order expected after the reload.
  await worker.page.getByRole('button', { name: '上移' }).last().click()
  // A new item reloads the task, which must not undo the sorting.
  await worker.tap('清单')
  await addItem('签合同')
  await worker.tap('取消')
  await worker.tap('完成排序')
  // A reload would cut off what is still being saved.
  await worker.hasLoaded()
  const address = worker.page.url()
  await worker.page.reload()
  await worker.sees('比价格')
  expect(await top(worker).innerText()).toMatch(/比价格[^]*付定金[^]*签合同/)
  await top(worker).getByRole('switch').click()
  const question = await worker.page.locator('.van-dialog').filter({ visible: true }).innerText()
  expect(question, 'without a gateway for notices').toContain('无法推送')
  await confirm(worker)
  await worker.sees('状态：已完成')

  await worker.tap('成员')
  for (const name of ['周白露', '吴霜降']) await worker.tap(name)
  await worker.tap('确定(2)')
  const members = top(worker).locator('.people-grid .person')
  await members.filter({ hasText: '吴霜降' }).click()
  await worker.tap('删除成员')
  // `allInnerTexts` below doesn't wait, so the removal has to be finished and the members loaded
  // again before they are read.
  await worker.shown('删除成员').waitFor({ state: 'hidden' })
  await worker.hasLoaded()
  expect(await members.allInnerTexts(), 'members of the task without the one who was removed').toEqual(['周白露'])
  await worker.tap('负责人')
  await worker.tap('赵立春')
  await top(worker).locator('.van-cell').filter({ hasText: '负责人赵立春' }).waitFor()

  // Somebody with the link reads, comments, and can do nothing else.
  await outsider.open(address)
  await outsider.sees('比价格')
  expect(await top(outsider).getByRole('switch').count()).toBe(0)
  await outsider.tap('评论')
  await outsider.type('评论', '我也想来摆摊')
  await outsider.tap('赵立春')
  await confirm(outsider)
  await outsider.sees(/我也想来摆摊 @赵立春/)

  for (const step of ['设置', '复制项目']) await manager.tap(step)
  await manager.page.getByRole('switch', { name: '复制任务并包含任务的成员' }).click()
  await confirm(manager)
  await manager.sees('复制成功')
  const { find } = await openSamples(worker)
  // The original task is finished by now, so `ifFinish: 'N'` leaves only the copy to be found. The
  // list is asked for as the worker, which shows that the membership was copied too.
  const copied = await find('proj', 'task/getMyJoinList', 'taskId', { taskName: '租摊位', ifFinish: 'N' })
  expect(copied, 'the copied task, with the worker as a member').toBeDefined()

  await create(manager, '涨价计划')
  await manager.tap('设置')
  await manager.tap('公开项目')
  await manager.tap('私有项目')
  await manager.sees('(仅项目成员访问和编辑)')
  await manager.tap('设为模板')
  const dialogs = manager.page.locator('.van-dialog').filter({ visible: true })
  const asked = await dialogs.innerText()
  expect(asked, 'before everybody can read a private project as a template').toContain('这是私有项目')
  await manager.tap('取消')
  await expect.poll(() => dialogs.count(), { message: 'dialogs after “取消”' }).toBe(0)
  const secret = manager.page.url()
  for (const [phone, knows] of [
    [worker, true],
    [colleague, false],
  ] as const) {
    await phone.open(home)
    await phone.sees('春季市集')
    // Wait for the new list: the page first shows the one that the device has cached.
    await phone.hasLoaded()
    // `Number` turns the flag into the expected count: 1 for the member, 0 for the colleague.
    expect(await phone.shown('涨价计划').count()).toBe(Number(knows))
  }
  await worker.tap('春季市集')
  await worker.tap('准备')
  expect(await worker.shown('删除').count(), 'actions on a group of somebody else’s project').toBe(0)
  // Missing from the list isn't enough: the address itself must be refused as well.
  await colleague.open(secret)
  await colleague.sees('您没有权限')
})

test('photos reach their task after its page has closed, and the person learns if one doesn’t', async () => {
  const { ask, find, teamOf } = await openSamples(manager)
  const { taskId, taskName } = (await find('proj', 'task/getList', 'taskId'))!
  const countFiles = async () => (await ask('/proj/task/getFullInfo', { taskId })).obj.task.fileList.length
  const before = await countFiles()
  const { page } = manager
  // A promise runs its function at once, so `letGo` is the real resolver before the route is set
  // up. Uploads wait until it is called; later ones pass without delay.
  let letGo = () => {}
  const isLetGo = new Promise<void>((resolve) => (letGo = resolve))
  await page.route('**/files', (route) => isLetGo.then(() => route.continue()))
  // Breaks the step after the upload: the file arrives, but the request that adds it to the task
  // fails, once per call.
  const loseNextSave = () => page.route('**/proj/taskFile/create', (route) => route.abort(), { times: 1 })
  await loseNextSave()

  const address = `/proj/task/info?${new URLSearchParams({ taskId: String(taskId), teamId: teamOf('proj') })}`
  await manager.openWithin(address)
  const photos = ['cash-1.png', 'cash-2.png'].map((name) => `server/content/pictures/${name}`)
  // The listener must be there before the tap that opens the chooser.
  page.once('filechooser', (chooser) => chooser.setFiles(photos))
  await manager.tap('附件')
  await manager.tap('拍照或相册')
  await manager.sees('上传中')
  await manager.leave()
  await manager.openWithin(address)
  await expect.poll(() => manager.shown('上传中').count(), { message: 'uploads on the reopened page' }).toBe(2)
  await manager.leave()
  letGo()
  // Both uploads go through, but one of the two saves was set up to fail. So the task gains one
  // file, and the question is about the other.
  await manager.sees(`任务“${taskName}”有文件上传失败`)
  expect(await countFiles()).toBe(before + 1)
  await manager.tap('取消')
  // The next visit must not bring the same question again: it would cover the button.
  await manager.openWithin(address)
  await manager.leave()
  await manager.openWithin(address)
  await loseNextSave()
  await manager.tap('上传失败，点击重试')
  await manager.sees('上传失败，点击重试')
  await manager.leave()
  // The retry on the page used up the second broken save. This one goes through, and brings the
  // count to two more than before.
  await manager.tap('重试')
  await expect.poll(countFiles).toBe(before + 2)
})

test('a photo that is still uploading when somebody else signs in isn’t saved in their name', async () => {
  const { find, teamOf } = await openSamples(manager)
  const { taskId } = (await find('proj', 'task/getList', 'taskId'))!
  const { page } = manager
  let letGo = () => {}
  const isLetGo = new Promise<void>((resolve) => (letGo = resolve))
  // `uploads++` gives 0 for the first request, which continues, and 1 for the second, which is
  // aborted. The route from the test before is still on this page, but Playwright asks the newest
  // handler first, and this one settles each request itself.
  let uploads = 0
  // The second upload fails, and would be tried again.
  await page.route('**/files', (route) => isLetGo.then(() => (uploads++ ? route.abort() : route.continue())))
  await manager.openWithin(`/proj/task/info?${new URLSearchParams({ taskId: String(taskId), teamId: teamOf('proj') })}`)
  const photos = ['cash-1.png', 'cash-2.png'].map((name) => `server/content/pictures/${name}`)
  page.once('filechooser', (chooser) => chooser.setFiles(photos))
  await manager.tap('附件')
  await manager.tap('拍照或相册')
  await manager.sees('上传中')

  await manager.openWithin('/office/login/login')
  await manager.tap('登录演示帐号')
  // The uploads may go on only once the other person is signed in; otherwise they would end under
  // the old name and prove nothing.
  await expect.poll(() => page.evaluate(() => localStorage.getItem('ALL.userId'))).toContain('100001')
  // Starts listening before the uploads are let go, so that no request slips by. Running into the
  // timeout is the good outcome: 2.5 seconds without a save or another attempt give false.
  const goesOn = page.waitForRequest(/taskFile\/create|getSignature/, { timeout: 2500 }).then(
    () => true,
    () => false,
  )
  letGo()
  expect(await goesOn).toBe(false)
  // `dispatchEvent` returns false if a listener called `preventDefault`, which is how a page makes
  // the browser ask before closing. True means that nothing holds the app open.
  const closes = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  expect(await page.evaluate(closes), 'the next person closes the app without a question').toBe(true)
})

type Row = Record<string, string>

test('a tap meant for one task never reaches another that has taken its place', async () => {
  const { ask, teamOf } = await openSamples(worker)
  const teamId = teamOf('proj')
  const { projectId } = (await ask('/proj/project/create', { teamId, projectName: '搬家' })).obj
  await ask('/proj/division/create', { projectId, divisionName: '准备' })
  const [{ divisionId }] = (await ask('/proj/project/getFullInfo', { projectId })).obj.divisionList
  const add = (taskName: string) => ask('/proj/task/create', { projectId, divisionId, taskName })
  await add('打包')
  await add('退押金')
  await worker.open(`/proj/task/main?teamId=${teamId}`)
  await worker.hasLoaded()

  // A finished task leaves its place only when the list has reloaded.
  let letGo = () => {}
  const isLetGo = new Promise<void>((resolve) => (letGo = resolve))
  await worker.page.route('**/proj/task/getMyOwnList', (route) => isLetGo.then(() => route.continue()))
  // Listens before the click and is awaited after it, so the second tap comes when the reload has
  // been sent but not answered.
  const reloading = worker.page.waitForRequest('**/proj/task/getMyOwnList')
  const finish = top(worker).getByLabel('完成：退押金')
  // The place is measured before the first tap. The second tap goes to these bare coordinates, 10
  // pixels inside the corner, because a locator would look for the named task instead of hitting
  // whatever is there now.
  const { x, y } = (await finish.boundingBox())!
  await finish.click()
  await reloading
  await worker.page.mouse.click(x + 10, y + 10)
  letGo()
  await worker.hasLoaded()
  const { list } = (await ask('/proj/task/getMyOwnList', { teamId, page: 1, rows: 100 })).obj
  const finished = list.filter((task: Row) => task.projectId === projectId && task.ifFinish === 'Y')
  // One finished task means that the second tap neither finished the other task nor reopened this
  // one.
  expect(finished.map(({ taskName }: Row) => taskName)).toEqual(['退押金'])
})
