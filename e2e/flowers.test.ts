/*
 * Follows flowers from the person who gives them to the one who receives them and to an
 * administrator, each on a phone of their own. The tests share one team on one server, so flowers
 * given in one test still count in the next. The administrator's `samples` also serve to change
 * the team's settings, which the last test does at its end because the lower limit would stop
 * later flowers.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let giver: Phone, receiver: Phone, administrator: Phone
let teamId: string
let samples: Samples
beforeAll(async () => {
  const app = await startApp()
  giver = await app.phone()
  receiver = await app.phone()
  administrator = await app.phone()
  await giver.signIn('周白露')
  await receiver.signIn('吴霜降')
  await administrator.signIn('林小满')
  samples = await openSamples(administrator)
  teamId = samples.teamOf('star')
})

const top = ({ page }: Phone) => page.locator('.page:not(.under)')

test('“取消” at the last question sends no flower', async () => {
  await giver.open(`/star/home/main?teamId=${teamId}`)
  await giver.tap('送花')
  await giver.tap('孙芒种')
  await top(giver).getByRole('button', { name: '送花', exact: true }).click()
  await giver.page.getByRole('dialog').getByText('取消', { exact: true }).click()
  await giver.hasLoaded()
  // `count` doesn't wait: a message that is still on its way would be missed without `hasLoaded`
  // before.
  expect(await giver.shown('送花成功').count(), 'a flower was given although “取消” was tapped').toBe(0)
})

test('a person’s page shows the rank of the period from which it was opened', async () => {
  // The receiver of this flower is the administrator, whose id is taken from the storage of their
  // own page.
  const receiverId = await administrator.page.evaluate(() => JSON.parse(localStorage.getItem('ALL.userId')!))
  const { ask } = await openSamples(giver)
  // Sent through the giver's phone, so that it comes from 周白露. It belongs to the current month, so
  // last month's list must lead to a page without a rank ("—"), even though that page counts one
  // flower.
  await ask('/star/star/send', { teamId, receiverId, reason: '谢谢', ifRealName: 'Y' })
  await administrator.open(`/star/home/main?teamId=${teamId}`)
  await administrator.tap('本月')
  await administrator.tap('上月')
  await administrator.hasLoaded()
  await administrator.tap('林小满')
  await administrator.sees('收到1朵')
  await administrator.sees('林小满 排名:—')
})

test('only administrators see who gave an anonymous flower, and nobody gives more flowers than the month allows', async () => {
  await giver.open(`/star/home/main?teamId=${teamId}`)
  await giver.tap('送花')
  await giver.tap('吴霜降')
  await giver.type('请输入', '对账时替我找回了两张小票')
  // Reads the state once without waiting for a change, so the box must react to the tap at once.
  const isTicked = () => top(giver).locator('[role=checkbox]').isChecked()
  expect(await isTicked(), '“匿名送花” is ticked at first').toBe(false)
  await giver.tap('匿名送花')
  expect(await isTicked(), '“匿名送花” is ticked after a tap').toBe(true)
  // The page and its dialog both have a "送花" button. The first one opens the question, the second
  // one answers it.
  await top(giver).getByRole('button', { name: '送花', exact: true }).click()
  await giver.page.getByRole('dialog').getByText('送花', { exact: true }).click()
  await giver.sees('送花成功')
  await giver.tap('确认')
  await giver.sees('选择收花人')

  await receiver.open(`/star/track/main?teamId=${teamId}`)
  const flower = top(receiver).locator('.record').first()
  await flower.getByText(/^匿名 送出/).waitFor()
  await flower.getByRole('button', { name: '点赞和评论' }).click()
  await receiver.tap('点赞')
  await flower.locator('.likes').getByText('吴霜降').waitFor()
  await flower.getByRole('button', { name: '点赞和评论' }).click()
  await receiver.tap('评论')
  await receiver.type('评论', '不客气，是哪位？')
  await receiver.tap('确定')
  await flower.getByText('不客气，是哪位？').waitFor()

  await flower.locator('.title').click()
  await receiver.sees('花朵详情')
  await receiver.sees('匿名 送出')
  expect(await receiver.shown('查看收花人').count()).toBe(0)
  // The administrator opens the very address that the receiver sees. The additional button can
  // then only come from the person's rights.
  const { pathname, search } = new URL(receiver.page.url())
  await administrator.open(pathname + search)
  await administrator.tap('查看收花人')
  await administrator.sees('匿名送花人：周白露')

  // The giver has already given at least one flower this month, so a limit of 1 is reached before
  // the next one. The giver's page was opened earlier and must still learn of it.
  await samples.ask('/star/team/updateMonthStarQty', { teamId, qty: 1 })
  await giver.tap('孙芒种')
  await giver.sees('本月送花数已达到上限')
  await giver.tap('确认')
  await giver.sees('选择收花人')
})
