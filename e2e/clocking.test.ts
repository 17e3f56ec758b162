/*
 * Follows three phones through attendance: an administrator who sets the rules, a member who
 * clocks under them, and an owner whose page stays open overnight. The setup leaves administrator
 * and member on the same attendance page. The tests build on each other in order: the first sets
 * free clocking and the GPS point, and the later ones take the team id from the address of the
 * administrator's page. Positions and the browser's time are simulated, while the server keeps its
 * own time.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'

let app: Awaited<ReturnType<typeof startApp>>
let administrator: Phone
let member: Phone
let owner: Phone
beforeAll(async () => {
  app = await startApp()
  ;[administrator, member, owner] = [await app.phone(), await app.phone(), await app.phone()]
  await administrator.signIn('林小满')
  await member.signIn('孙芒种')
  // The owner clocks in later: everybody else in the sample company has already done so by nine.
  await owner.signIn('林小满')
  await app.server.goPublic()
  await administrator.tap('小满考勤')
  await administrator.tap('以后再看')
  await administrator.tap('确认')
  await member.open(administrator.page.url())
})

const top = ({ page }: Phone) => page.locator('.page:not(.under)')
const shop = { latitude: 31.2304, longitude: 121.4737 }
/**
 * 0.01 degrees of latitude further north, which is about 1.1 km and so well outside the 500 metres
 * that the message names.
 */
const farAway = { latitude: 31.2404, longitude: 121.4737 }

test('members can clock only near the shop, and are told how to allow the position', async () => {
  await administrator.tap('设置')
  await administrator.tap('团队设置')
  await administrator.tap('考勤设置')
  await administrator.page.getByRole('switch', { name: '自由打卡' }).click()
  await administrator.tap('保存')
  // Saving leads back to the settings page, and the next tap needs a button there.
  await expect.poll(administrator.title).toBe('团队设置')
  await administrator.tap('打卡方式')
  await administrator.tap('GPS打卡')
  await administrator.sees('请设置GPS打卡点')
  await administrator.tap('确认')
  await administrator.tap('添加GPS打卡点')
  await administrator.type('打卡点名称', '小满烘焙坊店面')
  await administrator.standAt(shop)
  await administrator.tap('获取当前经纬度')
  // The position arrives some time after the tap. Confirming earlier would submit the point with
  // empty coordinates.
  await expect.poll(() => administrator.page.getByPlaceholder('打卡点经度').inputValue()).not.toBe('')
  await administrator.hasLoaded()
  await administrator.tap('确定')
  await administrator.sees(/小满烘焙坊店面$/)
  await administrator.page.goBack()
  await administrator.sees('GPS打卡')

  const leave = top(member).getByRole('button', { name: '下班' })
  const clock = top(member).getByRole('button', { name: '打卡' })
  // No position has been granted to this phone yet, so the first attempt must end in the
  // explanation.
  await leave.click()
  await member.sees('尚未授权')
  await member.tap('去授权')
  await member.sees('请在浏览器的网站设置中允许本网站获取位置，然后回到这里')
  await member.standAt(farAway)
  await member.tap('确认')
  await clock.click()
  await member.sees(/您离打卡点还有\d+米，请到500米以内打卡/)
  await member.tap('确认')

  await member.standAt(shop)
  await member.page.evaluate(() => {
    const find = Geolocation.prototype.getCurrentPosition
    // Delays each successful answer by four seconds and passes the error callback and options on
    // unchanged. `find.call(this, …)` is needed because the native method refuses to run without
    // its Geolocation object.
    Geolocation.prototype.getCurrentPosition = function (found, ...others) {
      find.call(this, (position) => setTimeout(found, 4000, position), ...others)
    }
  })
  await clock.click()
  // The member already stands at the shop, but the new position is still on its way, so the app
  // judges by the distant one.
  await member.sees(/您离打卡点还有\d+米/)
  await member.tap('确认')
  // The position that came too late for the last tap counts for the next one.
  // Screen readers announce changes only in elements that were there before.
  const result = await top(member).locator('.clock [role=status]').elementHandle()
  await clock.click()
  await member.sees('继续打卡')
  // The handle is tied to the element found before the tap. Had the app replaced that element, the
  // result wouldn't appear in it.
  expect(await result!.innerText()).toMatch(/^打卡时间：\d\d:\d\d\s+打卡结果：/)
  await member.sees('下班时间：自由打卡')
  await member.page.goBack()
  await expect.poll(() => leave.innerText()).toMatch(/^下班\s+\d\d:\d\d$/)

  await member.tap('我的考勤')
  // The space after the number matters: on the 3rd, `^3 ` doesn't match the rows of the 30th and
  // 31st.
  const today = RegExp(`^${new Date().getDate()} `)
  await top(member).getByRole('row', { name: today }).waitFor()

  await administrator.page.goBack()
  await administrator.tap('今日')
  await administrator.tap(/ 周.$/)
  await administrator.page.locator('[type=date]').fill('2020-01-01')
  await administrator.tap('确定')
  await administrator.sees('没有数据')
})

test('a page that stays open offers to clock in again on the next working day', async () => {
  await owner.standAt(shop)
  const { page } = owner
  // Must come before the page is opened, so that its dates and timers follow the simulated clock
  // from the start.
  await page.clock.install()
  await owner.open(`/attend/home/main${new URL(administrator.page.url()).search}`)
  await owner.tap('以后再看')
  await owner.tap('确认')
  const arrive = top(owner).getByRole('button', { name: '上班' })
  await arrive.click()
  await top(owner).getByRole('button', { name: '打卡' }).click()
  await owner.sees('已打卡')

  // On a dead line, people would otherwise believe yesterday's times and not clock in.
  const passNightOffline = async () => {
    await page.context().setOffline(true)
    // The line is cut before the jump, so the refresh on the new day fails, and “重试” shows that it
    // was tried.
    await page.clock.fastForward('24:00:00')
    await owner.sees('重试')
  }
  await passNightOffline()
  expect(await owner.shown('已打卡').count()).toBe(0)
  await page.context().setOffline(false)
  await page.goBack()
  // The simulated clock moves the browser alone. For the server it is still the same day, so its
  // reply brings the time back.
  await expect.poll(() => arrive.innerText()).toMatch(/\d\d:\d\d$/)
  await passNightOffline()
  expect(await arrive.innerText()).toBe('上班')
  await page.context().setOffline(false)
  await arrive.click()
  await owner.sees('已打卡')

  // The server would still report today's clocking, so its reply is changed to that of a new
  // morning: not clocked in, no time. The other values stay as they came.
  await page.route('**/attend/rec/getTodayIn', async (route) => {
    const response = await route.fetch()
    const reply = await response.json()
    await route.fulfill({ response, json: { ...reply, obj: { ...reply.obj, ifAttendIn: 'N', myInTime: '' } } })
  })
  // This means ten minutes, not ten hours, time enough for the open page to ask again.
  await page.clock.fastForward('10:00')
  await top(owner).getByRole('button', { name: '上班打卡' }).waitFor()
})

test('in a team that clocks four times a day, clocking in the afternoon leaves the morning as it was', async () => {
  const { page } = administrator
  const teamId = new URL(page.url()).searchParams.get('teamId')!
  const data = { teamId, inTime: '无', outTime: '无', inTime2: '无', outTime2: '无' }
  await page.request.post('/attend/team/updateInOutTime2', { data })
  await administrator.open(`/attend/home/main?teamId=${teamId}`)
  const half = (name: string) => top(administrator).locator('.half', { hasText: name })
  await administrator.hasLoaded()
  // Read after loading has finished, because a half-filled page would be a wrong measure for the
  // comparison at the end.
  const morning = await half('上午').innerText()
  for (const way of ['上班', '下班']) {
    await half('下午').getByRole('button', { name: way }).click()
    // The wait starts before the tap, or a quick response could be missed.
    const isClocked = page.waitForResponse(/\/attend\/rec\/attend/)
    await top(administrator).getByRole('button', { name: '打卡' }).click()
    await isClocked
    await administrator.hasLoaded()
    await page.goBack()
  }
  await expect.poll(() => half('下午').innerText()).toMatch(/^下午\s+上班\s+\d\d:\d\d\s+下班\s+\d\d:\d\d$/)
  expect(await half('上午').innerText()).toBe(morning)
})
