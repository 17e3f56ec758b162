import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { afterAll } from 'vitest'
import { freePort } from '../scripts/freePort.mjs'
import { stepTimeout } from './stepTimeout'

const closing: (() => unknown)[] = []
afterAll(async () => {
  for (const close of closing.reverse()) await close()
})

/** Key under which WebDriver sends references to elements. */
const elementKey = 'element-6066-11e4-a52e-4f735466cecf'
type Element = { [elementKey]: string }

/**
 * Opens the app in WebKit, the engine of Safari and of every iPhone app. Unlike Chromium, WebKit lets a page choose a
 * file, copy a text or open a window only while it handles a tap.
 */
export async function openWebKit(address: string) {
  const port = await freePort()
  const screen = ['--auto-servernum', '--server-args=-screen 0 800x900x24']
  const driver = spawn('xvfb-run', [...screen, 'WebKitWebDriver', `--port=${port}`], { detached: true })
  closing.push(async () => {
    // `xvfb-run` doesn't pass signals on: end the whole process group.
    process.kill(-driver.pid!)
    await once(driver, 'exit')
  })

  async function send<Value>(method: string, path: string, body?: object): Promise<Value> {
    const reply = await fetch(`http://127.0.0.1:${port}/${path}`, { method, body: body && JSON.stringify(body) })
    const { value } = (await reply.json()) as { value: Value & { error?: string; message?: string } }
    if (!reply.ok) throw new Error(`${path}: ${value.error} ${value.message}`)
    return value
  }

  /** Tries something again until it returns a value. */
  async function until<Value>(what: string, attempt: () => Promise<Value>) {
    const end = Date.now() + stepTimeout
    while (Date.now() < end) {
      const value = await attempt()
      if (value) return value
      await new Promise((later) => setTimeout(later, 100))
    }
    throw new Error(`Not in WebKit within a minute: ${what}`)
  }

  await until('the driver', () => fetch(`http://127.0.0.1:${port}/status`).catch(() => undefined))
  const { sessionId } = await send<{ sessionId: string }>('POST', 'session', { capabilities: {} })
  const session = `session/${sessionId}`
  closing.push(() => send('DELETE', session))
  await send('POST', `${session}/window/rect`, { x: 0, y: 0, width: 390, height: 844 })
  const open = (path: string) => send('POST', `${session}/url`, { url: address + path })

  const run = <Value>(script: string, ...args: unknown[]) =>
    send<Value>('POST', `${session}/execute/sync`, { script, args })

  /** Returns the last visible element with exactly this text or placeholder, once it has stopped moving. */
  const find = (text: string) =>
    until(text, () =>
      run<Element | null>(
        `const isMeant = (element) => [element.textContent.trim(), element.placeholder].includes(arguments[0])
        const isVisible = (element) => element.checkVisibility({ visibilityProperty: true })
        const found = [...document.querySelectorAll('body *')].filter((it) => isMeant(it) && isVisible(it)).at(-1)
        const spot = found && JSON.stringify(found.getBoundingClientRect())
        const hasStopped = spot === window.lastSpot
        window.lastSpot = spot
        return hasStopped ? found : null`,
        text,
      ),
    )

  async function tap(text: string) {
    const finger = { type: 'pointer', id: 'finger', parameters: { pointerType: 'touch' } }
    const actions = [
      // After a tap has changed the screen, the app ignores further taps at the same place for a moment.
      { type: 'pause', duration: 400 },
      { type: 'pointerMove', origin: await find(text), x: 0, y: 0 },
      { type: 'pointerDown', button: 0 },
      { type: 'pointerUp', button: 0 },
    ]
    await send('POST', `${session}/actions`, { actions: [{ ...finger, actions }] })
  }

  const enter = async (element: Element, text: string) =>
    send('POST', `${session}/element/${element[elementKey]}/value`, { text })

  return {
    open,
    back: () => send('POST', `${session}/back`, {}),
    run,
    tap,
    sees: find,
    type: async (placeholder: string, text: string) => enter(await find(placeholder), text),
    /** Taps a text that opens the file chooser, and chooses a file there. */
    async chooseFile(text: string, file: string) {
      // WebDriver cancels each file chooser at once. This shows that one has opened; the app mustn't notice it.
      await run(
        `window.opened = null
        const hide = (event) => (event.stopImmediatePropagation(), (window.opened = event.target))
        addEventListener('cancel', hide, { capture: true, once: true })`,
      )
      await tap(text)
      const input = await until('a file chooser', () => run<Element | null>('return window.opened'))
      await enter(input, file)
    },
  }
}
