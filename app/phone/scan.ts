import { createApp } from 'vue'
import { tell } from '../shell/dialogs'
import { HandledError } from '../shell/handledError'
import { loadOnDemand } from '../shell/lazyParts'

/** Lets the person scan or type one bar code or QR code. Returns undefined if they cancel. */
export async function scan() {
  let found: string | undefined
  await scanRepeatedly((code) => {
    found ??= code
    return false
  })
  return found
}

/**
 * Lets the person scan several codes, until they close the scanner. After each code, the camera pauses for a second.
 *
 *     await scanRepeatedly(async (code) => `${(await addOrCountUp(code)).prodName} 已添加`)
 *
 * `handle` gets one code after the other, even those that still wait when the scanner closes. It may return a message
 * to show, or `false` to close the scanner.
 *
 * If `handle` throws a `HandledError` for a code that the camera has read, the scanner closes and the message appears. For
 * a typed code, the scanner stays open and shows the message, which appears again at the end.
 */
export async function scanRepeatedly(handle: (code: string) => unknown) {
  const { default: Scanner } = await loadOnDemand(() => import('../components/scanner/Scanner.vue'))
  const root = document.querySelector('#app')!.appendChild(document.createElement('div'))
  const faults: string[] = []
  await new Promise<void>((resolve, reject) => {
    let end = resolve
    let isOffline = false
    const take = async (code: string, isTyped: boolean, isClosed: boolean) => {
      try {
        // Without a connection, each of the last codes would keep the page busy for up to a minute.
        if (isClosed && isOffline) throw new HandledError('network')
        const answer = await handle(code)
        isOffline = false
        return answer
      } catch (error) {
        isOffline = error instanceof HandledError && error.reason === 'network'
        const fault = takeFault(error, code)
        if (fault) faults.push(fault)
        else end = () => reject(error)
        // A scanner at a counter goes on typing: if the sheet closed, the next codes would be lost.
        return isTyped && fault
      }
    }
    const onClosed = () => {
      scanner.unmount()
      root.remove()
      end()
    }
    const scanner = createApp(Scanner, { take, onClosed })
    scanner.mount(root)
  })
  if (faults.length) await tell(faults.join('\n'))
}

/**
 * Returns why a code wasn't added, and keeps `request` from telling it, too. Returns false for errors that only `request`
 * can handle, such as a missing right. If the session has expired, `request` has already opened the sign-in page below
 * the scanner.
 */
function takeFault(error: unknown, code: string) {
  if (!(error instanceof HandledError) || !['error', 'network', 'sessionTimeout'].includes(error.reason)) return false
  error.isTold = true
  const cause = error.reason === 'sessionTimeout' ? '登录已过期' : '网络连接失败'
  return error.message || `${cause}，没有添加“${code}”`
}
