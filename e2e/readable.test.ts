/*
 * Runs axe on the main pages and collects serious and critical violations, so that one failure
 * lists them all. The login page comes first, while nobody is signed in; the other pages need the
 * session that follows.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type axe from 'axe-core'
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'

let app: Awaited<ReturnType<typeof startApp>>
let phone: Phone
beforeAll(async () => {
  app = await startApp()
  phone = await app.phone()
})

/**
 * Read as text because it has to run inside the page: evaluating it there defines the global
 * `axe`, anew after each page load.
 */
const checker = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** What keeps somebody from reading or using the page: pale text, buttons without a name or inside others… */
async function faults(path: string) {
  await phone.open(path)
  await phone.page.waitForLoadState('networkidle')
  await phone.page.evaluate(checker)
  const { violations } = await phone.page.evaluate(() => (globalThis as unknown as { axe: typeof axe }).axe.run())
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${path} ${id}: ${html}`))
}

test('everybody can read and use the main pages', async () => {
  const found = await faults('/office/login/login')
  await phone.signIn('林小满')
  await phone.tap('小满记账')
  await expect.poll(phone.title).toBe('小满记账')
  // The address of the opened team carries the parameters that the other pages of this product are
  // opened with.
  const { searchParams } = new URL(phone.page.url())
  const office = ['home', 'project', 'setting', 'mysetting'].map((section) => `/office/${section}/main`)
  const cash = ['home/main', 'rec/edit_out', 'rec/search', 'report/main', 'type/main', 'team/main', 'user/main']
  for (const path of [...office, ...cash.map((page) => `/cash/${page}?${searchParams}`)]) {
    found.push(...(await faults(path)))
  }
  expect(found).toEqual([])
})
