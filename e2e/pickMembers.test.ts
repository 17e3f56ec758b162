/*
 * Drives the lists in which members are picked through one phone, and checks what the pages show
 * or what the server has stored. The phone is opened once and the first test signs it in; the
 * later tests don't sign in themselves, so they must run after it. Some tests first change members
 * through `ask`, to get a name or a leaver that the lists have to cope with.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let phone: Phone
beforeAll(async () => {
  phone = await (await startApp()).phone()
})

/**
 * Keeps the cells that have an element with `aria-checked=true` inside, and reads their names from
 * the page on top. It reads at once, without waiting, hence the poll where it is used. The names
 * come in the order of the page.
 */
const tickedNames = () =>
  phone.page
    .locator('.page:not(.under) .member-list .van-cell', { has: phone.page.locator('[aria-checked=true]') })
    .locator('.name')
    .allInnerTexts()

test('ticked members stay ticked during a search and when the list is opened again', async () => {
  await phone.signIn()
  const { ask, teamOf } = await openSamples(phone)
  const teamId = teamOf('crm')
  const members = (await ask('/crm/user/getList', { teamId })).obj
  const { userId } = members.find(({ userName }: { userName: string }) => userName === '周白露')
  await ask('/crm/user/updateUserName', { teamId, userId, userName: '前台２号' })
  await phone.open(`/crm/user/main?teamId=${teamId}`)
  await phone.tap('孙芒种')
  await phone.tap('设置可看用户')

  // The first name has a full-width ２, which is typed the same way here. The second search gives
  // only the pinyin initials, wu shuang jiang → wsj. It doesn't match the first member, whose tick
  // must still count for the button to say 2.
  await phone.type('搜索', '前台２号')
  await phone.tap('前台２号')
  await phone.type('搜索', 'wsj')
  await phone.tap('吴霜降')
  // Going back with unsaved ticks brings up a question; “继续填写” stays in the list and keeps both
  // ticks.
  await phone.page.goBack()
  await phone.tap('继续填写')
  await phone.tap('保存(2)')
  await phone.sees('禁用')

  await phone.tap('设置可看用户')
  await phone.sees('保存(2)')
  await expect.poll(tickedNames).toEqual(['前台２号', '吴霜降'])
  // Nothing has changed since the list was opened, so going back leads straight to the member.
  await phone.page.goBack()
  await phone.sees('禁用')
})

test('a leaver can be chosen to filter customers, and saving who sees whose customers keeps the leaver', async () => {
  const { ask, teamOf } = await openSamples(phone)
  const teamId = teamOf('crm')
  const members: Record<'userId' | 'userName', string>[] = (await ask('/crm/user/getList', { teamId })).obj
  const idOf = (name: string) => members.find(({ userName }) => userName === name)!.userId
  const [viewer, leaver, colleague] = [idOf('吴霜降'), idOf('孙芒种'), idOf('赵立春')]
  // The permission comes first, so that the form below opens with a leaver's id already stored.
  await ask('/crm/user/updatePermitUserIds', { teamId, userId: viewer, permitUserIds: leaver })
  await ask('/crm/user/setUnValue', { teamId, userId: leaver })

  await phone.open(`/crm/user/edituserpermit?teamId=${teamId}&userId=${viewer}`)
  await phone.tap('赵立春')
  // The button counts just the colleague, yet two ids must be stored afterwards: the leaver isn't
  // counted, but must not get lost.
  await phone.tap('保存(1)')
  const visible = async () => (await ask('/crm/user/getInfo', { teamId, userId: viewer })).obj.permitUserIds.split(',')
  await expect.poll(async () => (await visible()).sort()).toEqual([leaver, colleague].sort())

  await phone.open(`/crm/cus/main_claim?teamId=${teamId}`)
  await phone.tap('点击搜索或筛选')
  await phone.tap('业务员')
  await phone.sees('已不在团队')
  await phone.tap('孙芒种')
  await phone.tap('确定')
  await phone.sees('湖畔书房')
  await phone.sees('合计:3个')
})

test('members who share a name are told apart by their group and phone number', async () => {
  const { ask, teamOf } = await openSamples(phone)
  const teamId = teamOf('attend')
  const { obj: members } = await ask('/attend/user/getList', { teamId })
  const { userId } = members.find(({ userName }: { userName: string }) => userName === '赵立春')
  await ask('/attend/user/updateUserName', { teamId, userId, userName: '林小满' })
  for (const list of [
    `/attend/user/pick?teamId=${teamId}`,
    `/attend/user/pick?ifMultiPick=Y&teamId=${teamId}`,
    `/attend/work/search?activeItem=全部&teamId=${teamId}`,
    `/appr/user/importuser?teamId=${teamOf('appr')}`,
  ]) {
    await phone.open(list)
    if (list.includes('importuser')) await phone.tap('小满考勤')
    await phone.sees(/林小满\s*手机尾号0000/)
    await phone.sees(/林小满\s*生产部/)
    expect(await phone.shown(/吴霜降\s*财务部/).count(), list).toBe(0)
  }
})

test('tapping a name replaces “everyone” with that person', async () => {
  const { page } = phone
  const teamId = (await openSamples(phone)).teamOf('workrept')
  await phone.open(`/workrept/rept/edit?reptType=日报&reptDate=2024-03-01&teamId=${teamId}`)
  const pickAgain = () => page.getByRole('button', { name: '添加抄送人' }).click()

  await pickAgain()
  await phone.tap('所有人')
  await phone.tap('确定')
  await phone.sees('所有人')
  await pickAgain()
  await phone.tap('周白露')
  await phone.tap('确定(1)')
  await phone.sees('周白露')
  expect(await phone.shown('所有人').count()).toBe(0)
})

test('a second tap on “everyone” unticks it for a folder, but not for a report', async () => {
  const { page } = phone
  const { teamOf } = await openSamples(phone)
  const chosen = page.locator('.page:not(.under) .chips').first()
  for (const [form, button, left] of [
    [`/filing/root/edit?type=share&teamId=${teamOf('filing')}`, '添加可下载的成员', ''],
    [`/workrept/rept/edit?reptType=周报&reptDate=2024-03-01&teamId=${teamOf('workrept')}`, '添加抄送人', '所有人'],
  ] as const) {
    await phone.open(form)
    // The first round ticks “everyone” in a freshly opened form, the second opens the list again
    // and taps the same entry. `left` is what the chips read after that second tap.
    for (const expected of ['所有人', left]) {
      await page.getByRole('button', { name: button }).click()
      await phone.tap('所有人')
      await phone.tap('确定')
      await expect.poll(async () => (await chosen.innerText()).trim(), { message: form }).toBe(expected)
    }
  }
})

test('a folder for everyone can leave out one person', async () => {
  const { page } = phone
  await phone.open(`/filing/root/edit?type=share&teamId=${(await openSamples(phone)).teamOf('filing')}`)
  const pickAgain = () => page.getByRole('button', { name: '添加可下载的成员' }).click()
  await pickAgain()
  await phone.tap('所有人')
  await phone.tap('确定')
  await pickAgain()
  await phone.tap('周白露')
  await phone.tap(/^确定/)
  const chosen = page.locator('.page:not(.under) .chips').first()
  // Until the choice is taken over, the chips still read “所有人”. Waiting for the name of a
  // remaining member makes sure that the check below, which reads only once, sees the new choice.
  await expect.poll(() => chosen.innerText()).toContain('吴霜降')
  expect(await chosen.innerText()).not.toMatch(/周白露|所有人/)
})
