// Operates the running app and takes a picture: node scripts/look.mjs <address> <picture.png> [<step> <value>]…
// Steps are the functions in `does`, for example: as "孙芒种" tap "小满记账" text ""
import { chromium } from 'playwright'
import { findChromium } from './findChromium.mjs'

const [address, picture, ...steps] = process.argv.slice(2)
const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage({
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 1,
  hasTouch: true,
  locale: 'zh-CN',
})
page.on(
  'console',
  (message) => ['error', 'warning'].includes(message.type()) && console.log(`console: ${message.text()}`),
)
page.on('pageerror', (error) => console.log(`error: ${error.message}`))
let files = []
page.on('filechooser', (chooser) => chooser.setFiles(files))
const settle = () => page.waitForLoadState('networkidle').then(() => page.waitForTimeout(350))

const does = {
  /** Signs in as one of the sample people, or with "demo" as the demo account. */
  async as(name) {
    await page.goto(`${address}/office/login/login`)
    await page
      .getByText(name === 'demo' ? '登录演示帐号' : '微信登录', { exact: true })
      .last()
      .click()
    if (name !== 'demo') await page.getByRole('link', { name }).click()
    await page.waitForURL('**/office/home/main*')
  },
  open: (path) => page.goto(address + path),
  tap: (text) => page.getByText(text, { exact: true }).filter({ visible: true }).last().click(),
  click: (selector) => page.locator(selector).filter({ visible: true }).last().click(),
  type: (what) =>
    page
      .getByPlaceholder(what.split('=')[0], { exact: true })
      .filter({ visible: true })
      .last()
      .fill(what.slice(what.indexOf('=') + 1)),
  /** Sets the files to upload when the page asks for some: paths, separated by commas. */
  files: (paths) => (files = paths.split(',')),
  back: () => page.goBack(),
  wait: (milliseconds) => page.waitForTimeout(Number(milliseconds)),
  shot: (file) => page.screenshot({ path: file }),
  text: async () => console.log(await page.locator('.page:not(.under)').innerText()),
}
try {
  for (let step = 0; step < steps.length; step += 2) {
    await does[steps[step]](steps[step + 1])
    await settle()
  }
} finally {
  await page.screenshot({ path: picture })
  console.log(page.url())
  await browser.close()
}
