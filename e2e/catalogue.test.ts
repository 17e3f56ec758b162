/*
 * Drives one signed-in phone through the goods lists and forms of several products and checks what
 * gets saved, searched and shown. The setup opens the phone, arranges a picture for whatever file
 * chooser appears, signs in and opens the samples, which supply team ids and direct questions to
 * the server. The tests share this phone and its data, so each begins by opening its own list.
 * Several of them act in the browser and then ask the server what was really stored.
 */
import sharp from 'sharp'
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let lin: Phone
let samples: Samples
beforeAll(async () => {
  lin = await (await startApp()).phone()
  const transparent = { width: 300, height: 300, channels: 4, background: 'transparent' } as const
  const buffer = await sharp({ create: transparent }).webp().toBuffer()
  // Registered once for the page, so it answers the picture button of the goods form as well as
  // the one in the description editor.
  lin.page.on('filechooser', (chooser) => chooser.setFiles({ name: 'tea.webp', mimeType: 'image/webp', buffer }))
  await lin.signIn()
  samples = await openSamples(lin)
})

/**
 * Leaves out pages marked `under`, whose rows and fields could match too. Locators are resolved at
 * each use, so one made before a navigation finds the new top page afterwards.
 */
const top = () => lin.page.locator('.page:not(.under)')

async function openGoods(product: string) {
  const teamId = samples.teamOf(product)
  await lin.open(`/${product}/prod/main?teamId=${teamId}`)
  return teamId
}

test.each([
  { product: 'stock', goods: '商品', name: '商品名称', picture: '商品图片' },
  { product: 'vip', goods: '商品', name: '名称', picture: '图片' },
  { product: 'lend', goods: '物品', name: '物品名称', picture: '物品图片' },
])('goods in $product are saved with picture, category and unit', async ({ product, goods, name, picture }) => {
  const { page, tap, sees } = lin
  await openGoods(product)
  await tap(`新增${goods}`)
  await top().getByLabel(name, { exact: true }).fill('玫瑰花茶')
  await top().getByRole('button', { name: picture }).click()
  const drawn = await page.request.get((await top().locator('.van-field img').getAttribute('src'))!)
  // The minimum covers the whole red channel, so a single darker pixel would fail the test.
  expect((await sharp(await drawn.body()).stats()).channels[0]!.min, 'transparent pictures lie on white').toBe(255)
  await tap('点击选择分类')
  // The label varies by product: 新增分类, 新增商品分类 and 新增物品分类 all match.
  await tap(/^新增(商品|物品)?分类$/)
  await top().locator('input').fill('饮品')
  await tap('保存')
  await tap('饮品')
  await tap('点击选择单位')
  await tap('个')
  await tap('保存')
  await sees('保存成功')
  // In this product the form stays open after saving, ready for more goods, so the test itself
  // must return to the list.
  if (product === 'vip') await page.goBack()

  await page.getByRole('tab', { name: '饮品' }).click()
  await expect.poll(() => top().locator('.record').allInnerTexts()).toEqual([expect.stringContaining('玫瑰花茶')])
  await page.getByRole('button', { name: '玫瑰花茶的图片' }).waitFor()
  // The next goods begin with the same category and unit.
  await tap(`新增${goods}`)
  await sees('饮品')
  await sees('个')
})

test('a list is searched when its search box is left, but a tap on a row still opens that row', async () => {
  const teamId = await openGoods('lend')
  const rows = top().locator('.record')
  const search = top().getByPlaceholder('搜索')
  await search.fill('投影')
  await search.blur()
  await expect.poll(() => rows.allInnerTexts()).toEqual([expect.stringContaining('投影仪')])
  // Emptying the box first brings back the row that is tapped below. The second fill then leaves a
  // term that hasn't been searched yet.
  await search.fill('')
  await search.fill('投影')
  // A search during the tap would remove the row before the finger leaves it.
  await rows.filter({ hasText: '裱花袋' }).click({ delay: 200 })
  await expect.poll(() => top().getByLabel('物品名称', { exact: true }).inputValue()).toBe('裱花袋')
  await lin.page.goBack()
  await expect.poll(() => rows.allInnerTexts()).toEqual([expect.stringContaining('投影仪')])

  await lin.open(`/lend/prod/pick?teamId=${teamId}`)
  await search.fill('投影')
  // This tap doesn't start the search yet: other goods could move under the finger, which may tap again.
  await lin.page.getByRole('button', { name: '添加裱花袋' }).click()
  // Tapping the title takes the focus from the search box without touching any goods, and now the
  // search runs.
  await top().locator('.van-nav-bar__title').click()
  await expect.poll(() => rows.allInnerTexts()).toEqual([expect.stringContaining('投影仪')])
})

test('a new purchase price applies to the opening stock only if the person wants that', async () => {
  await openGoods('stock')
  const { prodId } = (await samples.find('stock', 'prod/getList', 'prodId', { prodName: '六寸蛋糕盒' }))!
  const saved = async () => (await samples.ask('/stock/prod/getInfo', { prodId })).obj
  // The order matters: the first round sets both prices to 4, and the second raises the purchase
  // price to 5 while the opening price must stay at that 4.
  for (const [inPrice, answer, initPrice] of [
    ['4', '按新价格', '4'],
    ['5', '保持原价', '4'],
  ] as const) {
    await lin.tap('六寸蛋糕盒')
    await top().getByLabel('入库价格').fill(inPrice)
    await lin.tap('保存')
    await lin.tap(answer)
    await expect.poll(saved, { message: answer }).toMatchObject({ inPrice, initPrice })
  }
})

test('after a service was added, the form is ready for another service', async () => {
  const { tap, sees, shown } = lin
  await openGoods('vip')
  await tap('新增商品')
  await top().getByLabel('名称', { exact: true }).fill('洗车')
  await tap('商品')
  await tap('服务')
  await tap('保存')
  await sees('保存成功')
  await expect.poll(() => top().getByLabel('名称', { exact: true }).inputValue()).toBe('')
  await sees('服务')
  // The form keeps the kind 服务 for the next entry, so the field for opening stock must stay away
  // too.
  expect(await shown('期初库存数量').count()).toBe(0)
})

test('customers see the description of goods with its formatting and picture', async () => {
  const { page, tap, sees } = lin
  const teamId = await openGoods('vip')
  for (const flag of ['So', 'OnlineSo']) await samples.ask(`/vip/team/setEnable${flag}`, { teamId })
  // The page was loaded before the two settings changed, so it has to fetch them anew.
  await page.reload()
  await tap('吐司')
  await tap('图文介绍')
  const format = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await page.getByLabel('图文内容').click()
  await format('标题2')
  await page.keyboard.type('现烤')
  await page.keyboard.press('Enter')
  await format('清单')
  await page.keyboard.type('不加防腐剂')
  await page.getByRole('checkbox', { name: '不加防腐剂' }).check()
  await format('图片')
  await page.getByLabel('图文内容').locator('img').waitFor()
  await tap('保存')
  await sees('保存成功')
  await page.waitForURL('**/vip/prod/main*')

  const { obj } = await samples.ask('/vip/prod/getList', { teamId, ifValue: 'Y', keyword: '吐司' })
  // The description is stored percent-encoded.
  expect(decodeURIComponent(obj.list[0].detail)).toContain('不加防腐剂')
  await lin.open(`/vip/prod/info?teamId=${teamId}&prodId=${obj.list[0].prodId}`)
  const text = top().locator('.rich-text')
  await text.locator('h2', { hasText: '现烤' }).waitFor()
  await text.locator('li[data-checked=true]', { hasText: '不加防腐剂' }).waitFor()
  // `decode()` resolves to undefined once the picture can be drawn and rejects if it can't, so a
  // broken picture fails here.
  expect(await text.locator('img').evaluate((picture: HTMLImageElement) => picture.decode())).toBeUndefined()
})
