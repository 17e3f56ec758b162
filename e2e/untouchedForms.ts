import type { Response } from 'playwright'
import { beforeAll, expect, test } from 'vitest'
import { phoneWith, startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

/**
 * Addresses of forms, by product. An address that ends with the name of an id, such as "cus/edit?cusId", opens a sample
 * record: the first one that "cus/getList" returns, or the list endpoint given after the address.
 */
type Editors = Record<string, (string | [address: string, list: string, which?: object])[]>

let app: Awaited<ReturnType<typeof startApp>>
let phones: Phone[]
let samples: Samples
beforeAll(async () => {
  app = await startApp()
  const lin = await app.phone()
  await lin.signIn()
  phones = [lin, ...[await lin.page.context().newPage(), await lin.page.context().newPage()].map(phoneWith)]
  samples = await openSamples(lin)
})

async function nameRecord(product: string, [address, list, which]: [string, string, object?]) {
  const idName = /\w+Id$/.exec(address)?.[0]
  if (!idName) return address
  const found = await samples.find(product, list, idName, which)
  if (!found) throw new Error(`There is no sample record for ${address}`)
  return `${address}=${found[idName]}`
}

/** Forms that are opened but not saved: they save something else than they load, or need more input first. */
const changing = ['lead/edittocus?cusId', 'sd/edit?saleId', 'user/editsuper?userId']

/** Fields that every save changes, such as who has saved and when. */
const writtenAnew = /^(asOf|edit(Date|or(Id|Name|AvatarUrl)?)|replyList)$/
/** Ignored in comparisons: saving goods without opening stock sets this field to their purchase price. */
const openingPrice = 'initPrice'
const isEmpty = (value: unknown) => value === '' || value === null || (value as { value?: string }).value === ''

/** Returns a record without empty fields and without those that may change although nobody edited them. */
const contentOf = (record: unknown) =>
  JSON.parse(
    JSON.stringify(record, (name, value) => {
      if (writtenAnew.test(name) || name === openingPrice) return undefined
      return value instanceof Array ? value.filter((each) => !isEmpty(each)) : isEmpty(value) ? undefined : value
    }),
  )

/** Opens a form, taps "保存", and returns its records as they were before and as they are now. */
async function saveUntouched({ page }: Phone, open: () => Promise<unknown>) {
  const loaded: [path: string, body: object, reply: Promise<{ obj: unknown }>][] = []
  const load = (response: Response) => {
    const path = new URL(response.url()).pathname
    if (/(?<!team|my)\/getInfo$/i.test(path)) loaded.push([path, response.request().postDataJSON(), response.json()])
  }
  page.on('response', load)
  await open()
  page.off('response', load)
  const button = page.locator('.page:not(.under)').getByRole('button', { name: /^(保存|发布|提交上传)$/ })
  if (!loaded.length || !(await button.count())) return
  const before = await Promise.all(loaded.map(async ([, , reply]) => contentOf((await reply).obj)))
  const isUpdate = (response: Response) => /\/(update|save)\w*$/i.test(response.url())
  const [answer] = await Promise.all([page.waitForResponse(isUpdate), button.click()])
  expect(await answer.json()).toMatchObject({ state: 'success' })
  const now = await Promise.all(loaded.map(async ([path, body]) => contentOf((await samples.ask(path, body)).obj)))
  return { before, now }
}

/**
 * Tests that forms in which nothing was changed close without a question, and that saving them leaves the record as it
 * was.
 */
export function testUntouchedForms(formsByProduct: Editors) {
  test.each(Object.keys(formsByProduct))(
    'untouched forms of %s close without a question, and saving them leaves the record as it was',
    async (product) => {
      const asking: string[] = []
      const left = formsByProduct[product]!.slice()
      async function look(phone: Phone) {
        for (let editor = left.pop(); editor; editor = left.pop()) {
          const [address, list, which] =
            typeof editor === 'string' ? [editor, `${editor.split('/')[0]}/getList`] : editor
          const named = await nameRecord(product, [address, list, which])
          const inTeam = `/${product}/${named}${named.includes('?') ? '&' : '?'}teamId=${samples.teamOf(product)}`
          const open = () => phone.openWithin(inTeam).then(() => phone.hasLoaded())
          await open()
          const page = phone.page.locator('.page:not(.under)')
          await page.locator('input, textarea, .van-button').first().waitFor()
          await page.getByLabel('返回').click()
          const asked = phone.page.getByRole('dialog').filter({ hasText: '还没有保存' })
          const hasLeft = phone.page.waitForURL('**/office/home/main*').then(() => false)
          if (await Promise.race([hasLeft, asked.waitFor().then(() => true)])) {
            asking.push(address)
            await phone.tap('离开')
          }
          const saved = named !== address && !changing.includes(address) && (await saveUntouched(phone, open))
          if (saved) expect(saved.now, `${address}, saved as it was`).toEqual(saved.before)
        }
      }
      await Promise.all(phones.map(look))
      expect(asking).toEqual([])
    },
  )
}
