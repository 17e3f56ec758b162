import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { chromium, type Browser, type BrowserContextOptions, type Locator, type Page } from 'playwright'
import sharp from 'sharp'
import { afterAll } from 'vitest'
import { findChromium } from '../scripts/findChromium.mjs'
import { freePort } from '../scripts/freePort.mjs'
import { copySamples } from '../server/testing/samples'
import { startServerProcess } from './launch'
import { stepTimeout } from './stepTimeout'
import { ignoredFieldMessages } from './unknownFields'

const started: (() => unknown)[] = []
const faults: string[] = []

/** Stops all servers and browsers, even if one of them failed to start. Fails if a page reported an error. */
afterAll(async () => {
  for (const close of started.reverse()) await close()
  if (faults.length) throw new Error(`Faults in the browser:\n${[...new Set(faults)].join('\n')}`)
})

/** Starts the built server in a process of its own, with a copy of the sample company. */
export async function startServer(settings: Record<string, string> = {}) {
  const { folder } = copySamples()
  const port = await freePort()
  const address = `http://127.0.0.1:${port}`
  started.push(() => rmSync(folder, { recursive: true }))
  let running = await startServerProcess(folder, port, { REPORT_UNKNOWN_FIELDS: '1', ...settings })
  async function stop(signal: NodeJS.Signals = 'SIGTERM') {
    if (running.exitCode !== null || running.signalCode) return
    running.kill(signal)
    await once(running, 'exit')
  }
  started.push(() => stop())

  return {
    address,
    folder,
    async start() {
      running = await startServerProcess(folder, port, { REPORT_UNKNOWN_FIELDS: '1', ...settings })
    },
    stop,
    /**
     * Restarts the server as a company would run it, with a public address: nothing simulates external services any more.
     * People stay signed in, but nobody else can sign in as a sample person.
     */
    async goPublic() {
      await stop()
      settings.PUBLIC_URL = address
      await this.start()
    },
    /** Sends a POST request without a browser, and returns the parsed reply. */
    async post(path: string, body: object = {}, session = '') {
      const headers = { 'content-type': 'application/json', cookie: `ASP.NET_SessionId=${session}` }
      return (await fetch(address + path, { method: 'POST', headers, body: JSON.stringify(body) })).json()
    },
  }
}

export async function openBrowser(args: string[] = []) {
  const browser = await chromium.launch({ executablePath: findChromium(), args })
  started.push(() => browser.close())
  return browser
}

/** Opens a browser context that behaves like one person's phone. */
export async function openContext(browser: Browser, options: BrowserContextOptions = {}) {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    ...options,
  })
  context.setDefaultTimeout(stepTimeout)
  context.on('weberror', (fault) => faults.push(fault.error().stack ?? fault.error().message))
  context.on('response', (reply) => faults.push(...ignoredFieldMessages(reply)))
  await context.addInitScript(reportWhatNeedsTap)
  return context
}

/**
 * Reports an error if the page opens a file chooser or a window, or copies a text, while it isn't handling a tap: iPhones
 * ignore that, but Chromium allows it. Runs in the browser.
 */
function reportWhatNeedsTap() {
  function check(what: string) {
    if (window.event?.type !== 'click') reportError(new Error(`On iPhones, only a tap may start this: ${what}`))
  }
  const { click } = HTMLElement.prototype
  HTMLElement.prototype.click = function (this: HTMLElement & { type?: string; target?: string }) {
    if (this.type === 'file') check('choosing a file')
    if (this.target === '_blank') check('opening a window')
    click.call(this)
  }
  const { open } = window
  window.open = (...given) => {
    check('opening a window')
    return open(...given)
  }
  // Browsers offer the clipboard on https pages and on the machine itself only.
  if (!('clipboard' in navigator)) return
  const { writeText } = Clipboard.prototype
  Clipboard.prototype.writeText = function (text) {
    check('copying a text')
    return writeText.call(this, text)
  }
}

/**
 * Starts a server and a browser. Each call of `phone` opens a separate phone, whose camera shows the file `seen.mjpeg`.
 */
export async function startApp(settings: Record<string, string> = {}) {
  const server = await startServer(settings)
  const cameraFile = join(server.folder, 'seen.mjpeg')
  const camera = ['ui-for-media-stream', 'device-for-media-stream'].map((name) => `--use-fake-${name}`)
  const browser = await openBrowser([...camera, `--use-file-for-fake-video-capture=${cameraFile}`])

  return {
    server,
    /** Sets the picture that the phones' cameras show. A camera that is already open keeps its picture. */
    showToCamera: (picture: ArrayBuffer) =>
      sharp(picture).resize(640, 480, { fit: 'contain', background: 'white' }).jpeg().toFile(cameraFile),
    async phone(options: BrowserContextOptions = {}) {
      const context = await openContext(browser, { baseURL: server.address, isMobile: true, ...options })
      context.on('console', (message) => {
        const isFault = message.type() === 'error' && !message.text().startsWith('Failed to load resource')
        if (isFault) faults.push(message.text())
      })
      return phoneWith(await context.newPage())
    },
  }
}

const home = '/office/home/main'

/** User agent of WeChat's own browser on a phone. */
export const weChatOnPhone =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X) Mobile/15E148 MicroMessenger/8.0.50'

/** Leaves out the middle of long texts. Their end has the dialogs and toasts, which are last in the document. */
function shorten(texts: string) {
  const line = texts.replace(/\s+/g, ' ')
  return line.length > 1000 ? `${line.slice(0, 500)} … ${line.slice(-500)}` : line
}

/** Actions of a person with a phone. They ignore hidden elements: pages below the top one stay in the document. */
export function phoneWith(page: Page) {
  const shown = (text: string | RegExp) => page.getByText(text, { exact: true }).filter({ visible: true })
  const title = page.locator('.page:not(.under) .van-nav-bar__title')
  /** Waits for a step. If it fails, adds to the error's message what the phone shows. */
  async function describeFailure(step: Promise<void>) {
    try {
      await step
    } catch (error) {
      const read = (part: Locator) => part.innerText({ timeout: 1000 }).catch(() => '')
      const [name, texts] = await Promise.all([read(title), read(page.locator('body'))])
      if (texts) (error as Error).message += `\nPage on top: ${name}\nVisible: ${shorten(texts)}`
      throw error
    }
  }
  let underWay = 0
  page.on('request', () => underWay++)
  page.on('requestfinished', () => underWay--)
  page.on('requestfailed', () => underWay--)
  return {
    page,
    shown,
    /** Moves the phone to a place, and allows the app to use its position. */
    async standAt(position: { latitude: number; longitude: number }) {
      await page.context().setGeolocation(position)
      await page.context().grantPermissions(['geolocation'])
      // The app accepts a position that the browser has cached: this call replaces it with the new one.
      await page.evaluate(() => new Promise((found) => navigator.geolocation.getCurrentPosition(found)))
    },
    /** Opens a page. The first try fails if the app is still going back after a save: then tries once more. */
    open: (path: string) =>
      page.goto(path).catch((error: Error) => {
        if (!error.message.includes('ERR_ABORTED')) throw error
        return page.goto(path)
      }),
    /**
     * Opens a page on top of the app's home, as if the browser's forward button led there. This is much faster than
     * `open`, which restarts the app.
     */
    async openWithin(path: string) {
      await this.leave()
      await page.evaluate(async (path) => {
        const { position } = history.state as { position: number }
        history.pushState({ position: position + 1, pageKey: path }, '', path)
        dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
        await new Promise((opened) => setTimeout(opened))
      }, path)
    },
    /** Goes back to the home, page by page, even if a dialog covers the buttons. */
    async leave() {
      if (!(await page.locator('.page').count())) await this.open(home)
      await page.locator('.page').first().waitFor({ state: 'attached' })
      for (let address = page.url(); new URL(address).pathname !== home; address = page.url()) {
        // After a save, the app goes back by itself: it may reach the home before this finds a button to tap.
        await page.waitForFunction((home) => {
          const back = document.querySelector<HTMLElement>('.page:not(.under) [aria-label="返回"]')
          if (location.pathname !== home) back?.click()
          return location.pathname === home || back
        }, home)
        await page.waitForFunction((left) => location.href !== left, address)
      }
    },
    /** Goes back to the home and waits until it has loaded. */
    async goHome() {
      await this.leave()
      await this.hasLoaded()
    },
    tap: (text: string | RegExp) => describeFailure(shown(text).last().click()),
    /** Taps a text or button twice. For the app, only a moment lies between the taps, however long `between` takes. */
    async doubleTap(target: string | Locator, between?: () => Promise<void>) {
      const part = typeof target === 'string' ? shown(target).last() : target
      await part.scrollIntoViewIfNeeded()
      await page.locator('.tapped-place').waitFor({ state: 'hidden' })
      const { x, y, width, height } = (await part.boundingBox())!
      const touchPoints = [{ x: x + width / 2, y: y + height / 2 }]
      const browser = await page.context().newCDPSession(page)
      const tap = async () => {
        await browser.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints })
        await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
      }
      await browser.send('Animation.enable')
      // The cover over the tapped place is an animation: on a busy machine, it would end before the second tap.
      await browser.send('Animation.setPlaybackRate', { playbackRate: 0.01 })
      await tap()
      if (between) {
        await between()
        // The cover after each tap lasts only 50 ms. Slowed down, it would hide that nothing covers what is new.
        await page.locator('.tapped-place').evaluate((cover) => cover.getAnimations()[0]?.finish())
      }
      await tap()
      await browser.send('Animation.setPlaybackRate', { playbackRate: 1 })
    },
    /** Puts one or more fingers on the screen, and moves each from its first point to its second. */
    async swipe(...fingers: [fromX: number, fromY: number, toX: number, toY: number][]) {
      const browser = await page.context().newCDPSession(page)
      const touch = (type: 'touchStart' | 'touchMove', share: number) =>
        browser.send('Input.dispatchTouchEvent', {
          type,
          touchPoints: fingers.map(([fromX, fromY, toX, toY], id) => ({
            id,
            x: fromX + (toX - fromX) * share,
            y: fromY + (toY - fromY) * share,
          })),
        })
      await touch('touchStart', 0)
      for (let step = 1; step <= 15; step++) await touch('touchMove', step / 15)
      await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    },
    type: (placeholder: string, text: string) =>
      page.getByPlaceholder(placeholder, { exact: true }).filter({ visible: true }).last().fill(text),
    /** Waits until the text is visible. */
    sees: (text: string | RegExp) => describeFailure(shown(text).last().waitFor()),
    /** Waits until the top page shows everything that it has requested. */
    async hasLoaded() {
      let isQuiet = false
      while (!isQuiet) {
        await page.waitForFunction(() => {
          const top = document.querySelector('.page:not(.under)')
          const isBusy = !!document.querySelector('.van-toast--unclickable')
          return !isBusy && top?.querySelector('.van-pull-refresh__track > *') && !top.querySelector('.load-waiting')
        })
        const wasQuiet = !underWay
        // Give the page time to handle the last reply: it may send further requests.
        await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 20))))
        isQuiet = wasQuiet && !underWay
      }
    },
    /** The title of the page on top. */
    title: () => title.innerText(),
    /** Signs in as the demo account, or as one of the sample people by name. */
    async signIn(name?: string) {
      await page.goto('/office/login/login')
      await shown(name ? '微信登录' : '登录演示帐号').click()
      if (name) await page.getByRole('link', { name }).click()
      // Waiting for the home isn't enough: on the way back from WeChat, the app shows it for a moment before the person
      // is signed in.
      await page.waitForFunction(() => localStorage.getItem('ALL.userId'))
      await page.waitForURL('**/office/home/main*')
    },
  }
}

export type Phone = ReturnType<typeof phoneWith>
