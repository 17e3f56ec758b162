/*
 * Loads each chosen page once undisturbed, then once more for each path it posted to, with that
 * request aborted, and compares the texts. Four browser contexts with one person's session take
 * pages from a shared list and add to a shared list of faults, which must be empty at the end.
 * Setting `PAGES` to a regular expression chooses other pages than the default ones.
 */
import { writeFileSync } from 'node:fs'
import type { Request } from 'playwright'
import { expect, test } from 'vitest'
import { phoneWith, startApp, type Phone } from './app'
import { openPages, pages } from './pages'

/** Homes, and what people write on: with a record, and for a new one. */
const wanted = process.env.PAGES
  ? pages.filter((page) => new RegExp(process.env.PAGES!).test(page))
  : pages.filter((page) => /\/(home\/main|edit\w*)$/.test(page))

/** They lead on by themselves. */
const unseen = ['form/notice/info', 'office/home/main', 'salary/common/soterauth', 'vip/team/switch']

/** What the page says and holds below its title, line by line, without the time of day. */
const readPage = ({ page }: Phone) =>
  page.locator('.page:not(.under)').evaluate((shown: HTMLElement) => {
    const written = [...shown.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value)
    // Both elements must exist: without one of them this throws, and the test lists the error as a
    // fault of that address.
    const body = shown.querySelector('main')!.innerText + shown.querySelector('footer')!.innerText
    return [...body.split('\n'), ...written]
      .map((line) => line.replace(/\d\d:\d\d(:\d\d)?/g, '').trim())
      .filter((line) => line)
  })

/**
 * Requests other than POST give an empty path, which the loop in `faultsOf` skips.
 */
const postedTo = (request: Request) => (request.method() === 'POST' ? new URL(request.url()).pathname : '')

async function openAfresh(phone: Phone, address: string) {
  // A picture from the same origin is enough to reach `localStorage`, and the app isn't running
  // while its entries are removed.
  await phone.open('/icon.svg')
  // What the device remembers would stand in for what failed.
  await phone.page.evaluate(() => {
    // `Object.keys` returns a copy of the names, so removing entries during the loop skips none.
    for (const key of Object.keys(localStorage)) if (key !== 'ALL.userId') localStorage.removeItem(key)
    localStorage.setItem('ALL.attendIfShowGuide', '"N"')
  })
  await phone.open(address)
  await phone.hasLoaded()
}

/** What is wrong with the page while a call has failed, and after one tap on "重试"; for each of its calls. */
async function faultsOf(phone: Phone, address: string) {
  const asked = new Set<string>()
  const note = (request: Request) => asked.add(postedTo(request))
  phone.page.on('request', note)
  await openAfresh(phone, address)
  // Listening ends after the undisturbed load, so `asked` doesn't grow while the loop below goes
  // through it.
  phone.page.off('request', note)
  const whole = await readPage(phone)
  const faults: string[] = []
  for (const path of asked) {
    if (!path || path.startsWith('/center/userAccessLog/')) continue
    // Only the first request is lost. The tap on the retry button sends a second one, which gets
    // through.
    await phone.page.route(`**${path}`, (route) => route.abort(), { times: 1 })
    await openAfresh(phone, address)
    const meanwhile = await readPage(phone)
    // A line is also accepted if a dash stands in it before any digit: "合计:—" passes, but "3 —"
    // counts as a claim.
    const claims = meanwhile.filter((line) => !whole.includes(line) && !/加载失败|^[^\d]*—/.test(line))
    if (claims.length) faults.push(`${address} without ${path} says ${JSON.stringify(claims)}`)
    const retry = phone.page.locator('.page:not(.under) .load-failed').first()
    if (await retry.isVisible()) {
      await retry.click()
      await phone.hasLoaded()
    } else faults.push(`${address} without ${path} offers no other try`)
    const after = await readPage(phone)
    // Comparing the JSON texts makes the order of lines and repeated lines count too.
    if (JSON.stringify(after) !== JSON.stringify(whole))
      faults.push(
        `${address} after ${path} lacks ${JSON.stringify(whole.filter((line) => !after.includes(line)))}, has ${JSON.stringify(after.filter((line) => !whole.includes(line)))}`,
      )
  }
  return faults
}

test('one tap brings back whatever has failed, and nothing false stands there meanwhile', async () => {
  const app = await startApp({ STAFF_USER_IDS: '100001' })
  const lin = await app.phone()
  await lin.page.context().grantPermissions(['geolocation'])
  await lin.page.context().setGeolocation({ latitude: 30.25, longitude: 120.16 })
  await lin.signIn()
  const { addressOf } = await openPages(lin)
  const left = wanted.filter((page) => !unseen.includes(page))
  const faults: string[] = []
  const look = async () => {
    const phone = phoneWith(
      await (
        await lin.page
          .context()
          .browser()!
          .newContext({
            storageState: await lin.page.context().storageState(),
            baseURL: app.server.address,
            viewport: { width: 390, height: 844 },
            locale: 'zh-CN',
            timezoneId: 'Asia/Shanghai',
          })
      ).newPage(),
    )
    // `pop` runs without a pause between reading and removing, so no two loops get the same page.
    for (let page = left.pop(); page; page = left.pop()) {
      const address = await addressOf(page)
      // Keeps only the team, which opens the form for a new record: "/a/edit?recId=7&teamId=3"
      // becomes "/a/edit?teamId=3".
      const teamOnly = address.replace(/\?.*?(teamId=[^&]+).*/, '?$1')
      // Forms are checked with and without a record. An error becomes a fault of its address, so
      // that the loop goes on with the remaining pages.
      for (const each of /\/edit\w*$/.test(page) ? [address, teamOnly] : [address])
        faults.push(...(await faultsOf(phone, each).catch((error) => [`${each}: ${error}`])))
    }
  }
  await Promise.all([look(), look(), look(), look()])
  // This comes before the expectation, which would otherwise end the test without a written list.
  if (process.env.PAGES) writeFileSync('/tmp/faults.txt', faults.join('\n'))
  expect(faults).toEqual([])
})
