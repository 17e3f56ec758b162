/*
 * Checks in a current browser that the app works on the oldest phones, by deleting the functions
 * that those lack. A second, unchanged phone shows that polyfills are requested just where they
 * are needed. The lists of functions are computed once in Node and handed to a script that runs in
 * the page.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { featuresOf, platformObjects } from '../scripts/phoneFeatures.mjs'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

const lackingIn = (subject: object, isStatic = false) =>
  featuresOf(subject)
    .filter((feature) => !feature.isKnown && feature.isStatic === isStatic)
    .map(({ name }) => name)

/** Functions that this browser has and the oldest phones lack. */
const lacking = {
  globals: [...lackingIn(platformObjects), ...lackingIn(platformObjects.Window)],
  members: Object.entries<object>(platformObjects).map(
    ([owner, subject]) => [owner, lackingIn(subject, true), lackingIn(subject)] as const,
  ),
}

/** Removes what the oldest phones lack before any script of the app runs. */
const makeOld = ({ page }: Phone) =>
  page.context().addInitScript(({ globals, members }) => {
    const browser = globalThis as any
    // Members go before globals: once a global such as a constructor is deleted, its prototype
    // can't be reached by name any more.
    for (const [owner, statics, others] of members) {
      for (const name of statics) delete browser[owner]?.[name]
      for (const name of others) delete browser[owner]?.prototype?.[name]
    }
    for (const name of globals) delete browser[name]
  }, lacking)

function countPolyfillRequests({ page }: Phone) {
  // Returns a function, since the count keeps growing after this call.
  let count = 0
  page.on('request', (request) => request.url().includes('/filled-in') && count++)
  return () => count
}

test('on the oldest phones people add fields and send photos, and only these phones load polyfills', async () => {
  const app = await startApp()
  const [phone, recent] = [await app.phone(), await app.phone()]
  // The removal and the counting must be set up before signing in, or the requests made by then
  // would be missed.
  await makeOld(phone)
  const [polyfillRequests, requestsOfRecent] = [phone, recent].map(countPolyfillRequests)
  for (const each of [recent, phone]) await each.signIn()
  expect(requestsOfRecent!()).toBe(0)
  expect(polyfillRequests!()).toBeGreaterThan(0)

  const { teamOf } = await openSamples(phone)
  await phone.open(`/crm/cusfield/main?teamId=${teamOf('crm')}`)
  await phone.tap('新增自定义字段')
  await phone.type('请输入', '生日')
  await phone.tap('请选择')
  await phone.tap('日期框')
  await phone.tap('保存')
  // Waits until the form has closed, so that 生日 is looked for on the page behind it.
  await expect.poll(phone.title).not.toBe('自定义字段')
  await phone.sees('生日')

  const buffer = await sharp({ create: { width: 90, height: 60, channels: 3, background: '#b87' } })
    .jpeg()
    .toBuffer()
  phone.page.on('filechooser', (chooser) => chooser.setFiles({ name: 'a.jpg', mimeType: 'image/jpeg', buffer }))
  await phone.open(`/cash/rec/edit_out?teamId=${teamOf('cash')}`)
  await phone.tap('附件')
  await phone.tap('拍照或相册')
  await phone.page.locator('.files img').waitFor()
})
