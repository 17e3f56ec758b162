import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type axe from 'axe-core'
import { beforeAll, expect, test } from 'vitest'
import { phoneWith, startApp, type Phone } from './app'
import { createAddressFinder, pagesOfGroup, type PageGroup } from './pages'

const checker = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/**
 * Pages that aren't tested: the home, which `openWithin` can't open, two that redirect, and one with notices that only
 * an external service could send.
 */
const skipped = ['form/notice/info', 'office/home/main', 'salary/common/soterauth', 'vip/team/switch']

const options: axe.RunOptions = {
  resultTypes: ['violations'],
  preload: false,
  // This rule is slow and finds nothing serious.
  rules: { region: { enabled: false } },
}

/** Finds rows that look tappable but ignore taps on their middle, end, icons or pictures. Runs in the page. */
function deadRows() {
  const middleOf = (part: Element) => {
    const { left, top, width, height } = part.getBoundingClientRect()
    return [left + width / 2, top + height / 2] as const
  }
  const answers = ([x, y]: readonly [number, number]) =>
    !!document.elementFromPoint(x, y)?.closest('button, a, input, textarea, .own-tap, .van-cell--clickable')
  const rows = document.querySelectorAll<HTMLElement>(
    '.page:not(.under) :is(.record:has(> .head button.title), .van-cell--clickable)',
  )
  return [...rows]
    .filter((row) => {
      row.scrollIntoView({ block: 'center' })
      const signs = row.querySelectorAll('.van-icon, .van-tag, .van-image, .van-checkbox, img')
      const end = [row.getBoundingClientRect().right - 20, middleOf(row)[1]] as const
      return ![end, ...[row, ...signs].map(middleOf)].every(answers)
    })
    .map((row) => `swallows taps: ${row.innerText}`)
}

/** Finds icons that draw nothing: the build leaves out those whose full name isn't in the code. Runs in the page. */
function missingIcons() {
  return [...document.querySelectorAll('.van-icon:not(:has(img))')]
    .filter((icon) => getComputedStyle(icon, '::before').content === 'none')
    .map((icon) => `draws nothing: ${icon.className}`)
}

/** Finds people's pictures that are squeezed, stretched or cut. Runs in the page. */
function distortedPictures() {
  return [...document.querySelectorAll<HTMLElement>('.page:not(.under) :is(.van-image--round, .van-image--round img)')]
    .map((picture) => ({ picture, box: picture.getBoundingClientRect() }))
    .filter(({ box }) => Math.abs(box.width - box.height) > 0.5)
    .map(({ picture, box }) => `isn't round: ${picture.className}, ${box.width} × ${box.height}`)
}

/** Pages on which a pop-up is opened and tested, too: one from each side of the screen, by the text that opens it. */
const popups: Record<string, string | RegExp> = {
  'vip/report/saleAmtReport': /^\d{4}-\d\d-\d\d$/,
  'vip/sale/editamt': '减:折扣',
  'vip/sd/main': '点击搜索或筛选',
}

/** Heights in pixels of the bars that phones lay over the app: the iPhone's clock and Android's navigation buttons. */
const bars = { top: 59, bottom: 48 }

/** Finds buttons, links and fields that lie under the phone's bars, which take their taps. Runs in the page. */
function coveredByBars({ top, bottom }: typeof bars) {
  const tappable = 'button, a, input, .van-field, [role]:not([role=tablist], .van-popup, .van-overlay)'
  const covered = new Set<Element>()
  for (const y of [top / 2, top - 2, innerHeight - bottom + 2, innerHeight - bottom / 2]) {
    for (let x = 5; x < innerWidth; x += 10) {
      const part = document.elementFromPoint(x, y)?.closest(tappable)
      if (part) covered.add(part)
    }
  }
  return [...covered].map((part) => `lies under the phone’s bars: ${part.outerHTML.slice(0, 200)}`)
}

export function testAccessibility(group: PageGroup) {
  let app: Awaited<ReturnType<typeof startApp>>
  let lin: Phone
  let sampled: Awaited<ReturnType<typeof createAddressFinder>>
  beforeAll(async () => {
    // Without tiles for maps, a page with a map leads to a list of places instead. Any picture will do.
    app = await startApp({ STAFF_USER_IDS: '100001', MAP_TILE_URL: '/icon.svg?{z}/{x}/{y}' })
    lin = await app.phone()
    await lin.page.context().grantPermissions(['geolocation'])
    await lin.page.context().setGeolocation({ latitude: 30.25, longitude: 120.16 })
    await lin.signIn()
    sampled = await createAddressFinder(lin)
    await addRecords()
    await app.server.goPublic()
  })

  /** Adds records that some pages need but the sample company lacks. */
  async function addRecords() {
    const { ask, teamOf, ids } = sampled.samples
    const crm = { teamId: teamOf('crm') }
    await ask('/crm/remind/create', { ...crm, subject: '回访', remindDate: '2099-01-01 09:00' })
    const other = { ...crm, jxcTeamId: teamOf('jxc'), mobile: '13800000000' }
    await ask('/crm/bindJxc/sendSmsForBind', other)
    const messages = await (await fetch(`${app.server.address}/outside`)).text()
    await ask('/crm/bindJxc/updateJxc', { ...other, code: /验证码是(\d{6})/.exec(messages)![1] })
    await ask('/crm/marketActCus/create', {
      ...(await ids('crm', 'marketact/getList')),
      ...(await ids('crm', 'cus/getList')),
    })
    const detail = '灯箱的尺寸要先和物业确认，'.repeat(5)
    await ask('/appr/applyReply/create', { ...(await ids('appr', 'apply/getList')), detail })
    await ask('/attend/outsign/create', { teamId: teamOf('attend'), location: '云栖咖啡', gpsJD: 120.16, gpsWD: 30.25 })
  }

  /** Finds what makes a page hard to read or use: pale text, buttons without a name or inside others… */
  async function faults(phone: Phone, page: string) {
    const address = await sampled.addressOf(page)
    await phone.openWithin(address)
    await phone.hasLoaded()
    const found = await phone.page.evaluate(async (options) => {
      const { axe: check } = globalThis as unknown as { axe: typeof axe }
      const { violations } = await check.run(options)
      const refusals = [...document.querySelectorAll<HTMLElement>('.page:not(.under) .load-failed, .van-dialog')]
        .map((refusal) => refusal.innerText)
        .filter((text) => /^(部分内容加载失败|加载失败|提示)/.test(text))
      return [
        ...refusals,
        ...violations
          .filter(({ impact }) => impact === 'serious' || impact === 'critical')
          .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`)),
      ]
    }, options)
    for (const find of [deadRows, missingIcons, distortedPictures]) found.push(...(await phone.page.evaluate(find)))
    if (popups[page]) {
      await phone.tap(popups[page])
      await phone.hasLoaded()
    }
    found.push(...(await phone.page.evaluate(coveredByBars, bars)))
    const { pathname } = new URL(phone.page.url())
    if (!address.startsWith(pathname)) found.push(`leads to ${pathname}`)
    return found.map((fault) => `${address} ${fault}`)
  }

  test('every page passes the accessibility checks, and its rows react to taps', async () => {
    const left = pagesOfGroup(group).filter((page) => !skipped.includes(page))
    const found: string[] = []
    async function look() {
      const phone = phoneWith(await lin.page.context().newPage())
      const browser = await phone.page.context().newCDPSession(phone.page)
      await browser.send('Emulation.setSafeAreaInsetsOverride', { insets: bars })
      await phone.goHome()
      // Text that is still fading in would count as too pale.
      await phone.page.addStyleTag({ content: '* { transition: none !important; animation: none !important }' })
      await phone.page.evaluate(checker)
      for (let page = left.pop(); page; page = left.pop()) found.push(...(await faults(phone, page)))
    }
    await Promise.all([look(), look(), look()])
    expect(found).toEqual([])
  })
}
