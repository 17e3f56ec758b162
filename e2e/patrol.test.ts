/*
 * Checks inspection rounds from both sides: a manager sets up points and groups and reads the
 * report, while an inspector scans or chooses points and submits results. The simulated camera
 * belongs to the app and shows a bar code that the server draws. The first test counts today's
 * rounds step by step, so its order matters. The second creates its own points and group through
 * the server's endpoints.
 */
import sharp from 'sharp'
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let inspector: Phone
let manager: Phone
let teamId: string
let samples: Samples
beforeAll(async () => {
  app = await startApp()
  await showCodeToCamera('XJ-001')
  ;[inspector, manager] = [await app.phone(), await app.phone()]
  // 周白露 also checked points yesterday, which must not count as today's.
  await inspector.signIn('周白露')
  await manager.signIn('赵立春')
  samples = await openSamples(manager)
  teamId = samples.teamOf('check')
})

async function showCodeToCamera(code: string) {
  const picture = await fetch(`${app.server.address}/common/getBarCode?code=${code}&fileType=.jpg`)
  await app.showToCamera(await picture.arrayBuffer())
}

const top = ({ page }: Phone) => page.locator('.page:not(.under)')

async function tickAll() {
  // all() doesn't wait for buttons to appear, so the point's items must be on the page before this
  // is called.
  for (const tick of await top(inspector)
    .getByRole('button', { name: /：正常$/ })
    .all())
    await tick.click()
}
/**
 * Pass another answer if the submission is expected to be refused.
 */
async function submit(answer = '巡检成功') {
  await inspector.tap('提交')
  await inspector.sees(answer)
}
/**
 * The number may stand on a line of its own, hence \s*. As nothing else may precede it, a count of
 * 1 doesn't match 11次.
 */
const expectRounds = (count: number) =>
  expect.poll(() => top(inspector).innerText()).toMatch(RegExp(`今日已巡检\\s*${count}次`))

test('inspectors check points by scanning or choosing them, add required photos, and can’t check another team’s points', async () => {
  await manager.open(`/check/point/main?ifSet=true&teamId=${teamId}`)
  await manager.tap('新增巡检点')
  await top(manager).getByLabel('编号').fill('XJ-006')
  await top(manager).getByLabel('名称').fill('配料间')
  await manager.tap('添加项目')
  // The dialog stays open after each item for the next one, until 取消 closes it.
  for (const item of ['地面干燥', '冰箱关好']) {
    await manager.type('填写巡检要求、巡检方法、注意事项', item)
    await manager.tap('确定')
    await manager.sees('保存成功，继续添加')
  }
  await manager.tap('取消')
  // The deleted item must not reach the inspector, who later sees just 冰箱关好 at this point.
  await manager.page.getByLabel('更多：地面干燥').click()
  await manager.tap('删除')
  await manager.tap('上传图片')
  await manager.tap('必填')
  await manager.tap('保存')
  await manager.sees('XJ-006')

  await inspector.open(`/check/home/main?teamId=${teamId}`)
  await expectRounds(0)
  await inspector.tap('扫码巡检')
  await inspector.sees('XJ-001 大门')
  await inspector.tap('提交')
  // count() doesn't wait, so loading has to finish before the questions are counted.
  await inspector.hasLoaded()
  const question = inspector.shown('巡检项目中存在未勾选或异常项目，是否继续提交')
  expect(await question.count(), 'questions when nothing is ticked yet').toBe(1)
  await inspector.tap('取消')
  for (const item of ['门锁完好', '门口没有杂物']) {
    await inspector.tap(item)
    // The remark on the first item, 已处理, must not turn up in the dialog of the second.
    expect(await inspector.page.getByPlaceholder('巡检说明').inputValue(), `remark on ${item}`).toBe('')
    await inspector.type('巡检说明', '已处理')
    await inspector.tap('确定')
  }
  // The overall result follows the items: one faulty item sets it to 异常, and ticking all as normal
  // takes that back. Once the inspector has chosen 异常 by hand, ticking must no longer change it.
  const isBad = () => top(inspector).getByRole('radio', { name: '异常' }).isChecked()
  const markFaulty = () => top(inspector).getByRole('button', { name: '门锁完好：异常' }).click()
  await markFaulty()
  await expect.poll(isBad).toBe(true)
  await tickAll()
  await expect.poll(isBad).toBe(false)
  await inspector.tap('异常')
  await markFaulty()
  await tickAll()
  expect(await isBad(), 'whether a result chosen by hand stays').toBe(true)
  await submit()
  await expectRounds(1)

  for (const [index, point] of ['XJ-002', 'XJ-003', 'XJ-005'].entries()) {
    await inspector.tap('手动选择')
    await inspector.tap(`NO:${point}`)
    // The heading starts with the number, unlike the entry NO:XJ-002 in the list, so this waits
    // for the point itself.
    await inspector.sees(RegExp(`^${point} `))
    await tickAll()
    await submit()
    // XJ-001 is already counted, so index 0 leads to 2 rounds and the last of these points to 4.
    await expectRounds(index + 2)
  }

  await inspector.tap('手动选择')
  await inspector.tap('NO:XJ-006')
  await inspector.sees('冰箱关好')
  expect(await inspector.shown('地面干燥').count(), 'a deleted item').toBe(0)
  await tickAll()
  // The manager made photos required, so the first attempt must fail.
  await submit('请上传图片')
  await inspector.tap('确认')
  const chooser = inspector.page.waitForEvent('filechooser')
  await inspector.tap('上传图片视频')
  await inspector.tap('图片')
  const photo = sharp({ create: { width: 900, height: 900, channels: 3, background: '#987' } }).jpeg()
  await (await chooser).setFiles({ name: 'a.jpg', mimeType: 'image/jpeg', buffer: await photo.toBuffer() })
  // Go on while the photo is still being uploaded.
  await inspector.tap('异常')
  await submit()
  await expectRounds(5)
  await inspector.tap('今日已巡检')
  await expect.poll(() => top(inspector).locator('.record').count(), { message: 'checks listed as today’s' }).toBe(5)

  // A code that is no point of this team.
  await showCodeToCamera('TEAM-2')
  const colleague = await app.phone()
  await colleague.signIn('吴霜降')
  await colleague.open(`/check/home/main?teamId=${teamId}`)
  await colleague.tap('扫码巡检')
  await colleague.sees('这个码不是本团队的巡检点')

  await manager.open(`/check/report/main?teamId=${teamId}`)
  await manager.tap('周白露')
  await manager.sees('自定义日期')
  await manager.shown('XJ-001 大门').first().click()
  await manager.sees('巡检项目')
  await manager.page.goBack()
  await manager.tap('XJ-006 配料间')
  await manager.tap('删除')
  // The button on the page has the same label, so the last match is the one that confirms.
  await manager.shown('删除').last().click()
  await manager.sees('自定义日期')
  await expect.poll(() => manager.shown('XJ-006 配料间').count()).toBe(0)
})

test('adding a point or a member to an inspection group keeps the others, even points that the list hasn’t loaded', async () => {
  // Creates 30 points, YX-10 to YX-39, more than the list shows at first.
  for (let index = 10; index < 40; index++) {
    const point = { pointNo: `YX-${index}`, pointName: `夜巡点${index}` }
    await samples.ask('/check/point/create', { teamId, ...point })
  }
  const { list } = (await samples.ask('/check/point/getList', { teamId, keyword: 'YX-39' })).obj
  const { userId } = (await samples.find('check', 'user/getList', 'userId', { userName: '周白露' }))!
  const group = { groupName: '夜巡', pointIds: list[0].pointId, userIds: userId }
  await samples.ask('/check/group/create', { teamId, ...group })
  const groups = (await samples.ask('/check/group/getList', { teamId, keyword: '夜巡' })).obj.list

  await manager.open(`/check/group/edit?teamId=${teamId}&groupId=${groups[0].groupId}`)
  await manager.sees('NO:YX-39')
  await manager.tap('巡检点')
  await manager.tap('NO:YX-10')
  // Makes sure that the group's point really isn't in the loaded list; otherwise the test would
  // prove nothing about keeping it.
  expect(await manager.shown('NO:YX-39').count()).toBe(0)
  await manager.tap('确定')
  await manager.sees('夜巡点10')
  await manager.sees('夜巡点39')

  await manager.tap('成员')
  await manager.tap('吴霜降')
  await manager.tap(/^确定/)
  // 周白露 was the group's one member before, and choosing 吴霜降 must not drop her.
  await expect.poll(() => top(manager).locator('.person').allInnerTexts()).toEqual(['吴霜降', '周白露'])
})
