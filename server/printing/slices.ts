import { setImmediate } from 'node:timers/promises'

const longest = 20

/**
 * For long work on the server's only thread: await the returned function between steps, and other calls get their turn
 * every 20 ms.
 */
export function createPause() {
  let began = performance.now()
  return async () => {
    if (performance.now() - began < longest) return
    await setImmediate()
    began = performance.now()
  }
}
