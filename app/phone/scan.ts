import { createApp } from 'vue'
import { loadOnDemand } from '../shell/lazyParts'

/** Lets the person scan or type one bar code or QR code. Returns undefined if they cancel. */
export async function scan() {
  let found: string | undefined
  await scanRepeatedly((code) => {
    found = code
    return false
  })
  return found
}

/**
 * Lets the person scan several codes, until they close the scanner. After each code it pauses for a second.
 *
 *     await scanRepeatedly(async (code) => `${(await addOrCountUp(code)).prodName} 已添加`)
 *
 * `handle` may return a message to show, or `false` to close the scanner. If it throws, the scanner closes and
 * `scanRepeatedly` throws the same error.
 */
export async function scanRepeatedly(handle: (code: string) => unknown) {
  const { default: Scanner } = await loadOnDemand(() => import('../components/scanner/Scanner.vue'))
  const root = document.querySelector('#app')!.appendChild(document.createElement('div'))
  await new Promise<void>((resolve, reject) => {
    let end = resolve
    const take = async (code: string) => {
      try {
        return await handle(code)
      } catch (error) {
        end = () => reject(error)
        return false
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
}
