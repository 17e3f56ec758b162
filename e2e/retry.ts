import type { Request } from 'playwright'
import { expect, test } from 'vitest'
import { openContext, phoneWith, startApp, type Phone } from './app'
import { createAddressFinder, pagesOfGroup, type PageGroup } from './pages'

/** The app's home page isn't tested: `openWithin` opens all pages on top of it. */
const skipped = ['office/home/main']
const isHomeOrForm = (page: string) => /\/(home\/main|edit\w*)$/.test(page) && !skipped.includes(page)

/**
 * Returns the texts and field values of the top page, line by line. Leaves out times of day, which change meanwhile.
 */
const readPage = ({ page }: Phone) =>
  page.locator('.page:not(.under)').evaluate((shown) => {
    const texts = [...shown.querySelectorAll<HTMLElement>(':scope > main, :scope > footer')]
      .map(({ innerText }) => innerText)
      .concat([...shown.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value))
    return texts
      .flatMap((text) => text.split('\n'))
      .map((line) => line.replace(/\d\d:\d\d(:\d\d)?/g, '').trim())
      .filter(Boolean)
  })

/**
 * Clears what the app has cached, which would hide a failure, and opens a page. The first request to the path `failing`
 * gets lost.
 */
async function openWithEmptyStorage(phone: Phone, address: string, failing = '') {
  // The running app remembers the team: only after a restart does it request the team again.
  const startsAnew = failing.endsWith('/team/getInfo')
  await (startsAnew ? phone.open('/icon.svg') : phone.goHome())
  await phone.page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key !== 'ALL.userId') localStorage.removeItem(key)
    localStorage.setItem('ALL.attendIfShowGuide', '"N"')
  })
  if (failing) await phone.page.route(`**${failing}`, (route) => route.abort(), { times: 1 })
  await (startsAnew ? phone.open(address) : phone.openWithin(address))
  await phone.hasLoaded()
}

/**
 * Returns the paths of the requests with which a page loads its data. Returns none if the page only shows a message,
 * for example because the address lacks the id of a record.
 */
async function callsOf(phone: Phone, address: string) {
  const calls = new Set<string>()
  const collect = (request: Request) => {
    const { pathname } = new URL(request.url())
    if (request.method() === 'POST' && !pathname.startsWith('/center/userAccessLog/')) calls.add(pathname)
  }
  await phone.goHome()
  phone.page.on('request', collect)
  await openWithEmptyStorage(phone, address)
  phone.page.off('request', collect)
  return (await phone.page.getByRole('dialog').isVisible()) ? [] : [...calls]
}

async function faultsOf(phone: Phone, address: string) {
  const faults: object[] = []
  const calls = await callsOf(phone, address)
  const whole = await readPage(phone)
  const isNew = (line: string) => !whole.some((known) => known.includes(line)) && !/加载失败|—/.test(line)
  for (const call of calls) {
    await openWithEmptyStorage(phone, address, call)
    const claims = (await readPage(phone)).filter(isNew)
    const retry = phone.page.locator('.page:not(.under) .load-failed').first()
    const mayRetry = await retry.isVisible()
    if (mayRetry) await retry.click()
    await phone.hasLoaded()
    const after = await readPage(phone)
    const isWhole = JSON.stringify(after) === JSON.stringify(whole)
    if (claims.length || !mayRetry || !isWhole) faults.push({ address, call, claims, mayRetry, whole, after })
  }
  return faults
}

/** Tests that a page shows no wrong data if one of its requests fails, and that one tap loads what is missing. */
export function testRetry(group: PageGroup) {
  test('if a request fails, the page shows no wrong data, and one tap loads what is missing', async () => {
    const { phone } = await startApp({ STAFF_USER_IDS: '100001' })
    const lin = await phone()
    await lin.signIn()
    const { addressOf } = await createAddressFinder(lin)
    const storageState = await lin.page.context().storageState()
    const left = pagesOfGroup(group).filter(isHomeOrForm)
    const faults: object[] = []

    async function look() {
      const baseURL = new URL(lin.page.url()).origin
      const geolocation = { latitude: 30.25, longitude: 120.16 }
      const options = { baseURL, storageState, geolocation, permissions: ['geolocation'] }
      const own = phoneWith(await (await openContext(lin.page.context().browser()!, options)).newPage())
      for (let page = left.pop(); page; page = left.pop()) {
        const address = await addressOf(page)
        const teamId = new URLSearchParams(address.split('?')[1]).get('teamId')
        faults.push(...(await faultsOf(own, address)))
        if (!page.endsWith('main')) faults.push(...(await faultsOf(own, `${address.split('?')[0]}?teamId=${teamId}`)))
      }
    }
    await Promise.all([look(), look(), look()])
    expect(faults).toEqual([])
  })
}
