/*
 * Lets a test file check that untouched editors close without a question about unsaved content.
 * Importing it also registers the `beforeAll` that starts the app, signs in and opens the samples.
 * Three phones in one browser context, sharing a session, work through a product's editors
 * together.
 */
import { beforeAll, expect, test } from 'vitest'
import { phoneWith, startApp, type Phone } from './app'
import { openSamples } from './samples'

/**
 * The pages on which people write, by product: for something new and, where an id is named, for a record of the sample
 * team. That is found in the section's `getList`, or in the list that is named beside the address.
 */
type Editors = Record<string, (string | [address: string, list: string, which?: object])[]>

let app: Awaited<ReturnType<typeof startApp>>
let phones: Phone[]
let samples: Awaited<ReturnType<typeof openSamples>>
beforeAll(async () => {
  app = await startApp()
  const lin = await app.phone()
  await lin.signIn()
  // The two further pages belong to the context of `lin`, so they need no sign-in of their own.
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

export function leavesUnasked(editors: Editors) {
  test.each(Object.keys(editors))(
    'whoever opens an editor of %s and touches nothing leaves unasked',
    async (product) => {
      const asking: string[] = []
      // A copy, because the phones empty it.
      const left = editors[product]!.slice()
      async function look(phone: Phone) {
        // `pop` runs without a pause between reading and removing, so no two phones get the same
        // entry. An empty list gives undefined and ends the loop.
        for (let editor = left.pop(); editor; editor = left.pop()) {
          const [address, list, which] =
            typeof editor === 'string' ? [editor, `${editor.split('/')[0]}/getList`] : editor
          const named = await nameRecord(product, [address, list, which])
          await phone.openWithin(
            `/${product}/${named}${named.includes('?') ? '&' : '?'}teamId=${samples.teamOf(product)}`,
          )
          await phone.hasLoaded()
          const page = phone.page.locator('.page:not(.under)')
          await page.locator('input, textarea, .van-button').first().waitFor()
          await page.getByLabel('返回').click()
          const asked = phone.page.getByRole('dialog').filter({ hasText: '还没有保存' })
          const hasLeft = phone.page.waitForURL('**/office/home/main*').then(() => false)
          if (!(await Promise.race([hasLeft, asked.waitFor().then(() => true)]))) continue
          asking.push(address)
          // Answers the question, so that the dialog doesn't stand in the way of this phone's next
          // editor.
          await phone.tap('离开')
        }
      }
      await Promise.all(phones.map(look))
      expect(asking).toEqual([])
    },
  )
}
