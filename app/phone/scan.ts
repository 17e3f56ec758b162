import { createApp } from 'vue'
import { loadOnDemand } from '../shell/lazyParts'

/** Reads one code, by the camera or typed; nothing when the person changes their mind. */
export async function scan() {
  let found: string | undefined
  await scanAll((code) => {
    found = code
    return false
  })
  return found
}

/**
 * Reads one code after the other until the person has done, with a second's rest after each.
 *
 *     await scanAll(async (code) => `${(await addOrCountUp(code)).prodName} 已添加`)
 *
 * `handle` may say what became of the code, or end the scanning with `false`; it ends too when `handle` throws.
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
