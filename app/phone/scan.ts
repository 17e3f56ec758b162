import { createApp } from 'vue'
import { loadOnDemand } from '../shell/lazyParts'

/** Reads one code, scanned or typed. Returns undefined if the person cancels. */
export async function scan() {
  let found: string | undefined
  await scanAll((code) => {
    found = code
    return false
  })
  return found
}

/**
 * Reads codes until the person closes the scanner, with a pause of a second after each.
 *
 *     await scanAll(async (code) => `${(await addOrCountUp(code)).prodName} 已添加`)
 *
 * `handle` may return a message to show, or `false` to close the scanner. If it throws, the scanner closes and
 * `scanAll` throws the same error.
 */
export async function scanAll(handle: (code: string) => unknown) {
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
