import { setImmediate } from 'node:timers/promises'

const longest = 20

/** For work that takes long on the server's one thread: called between its steps, it lets others in now and then. */
export function inSlices() {
  let began = performance.now()
  return async () => {
    if (performance.now() - began < longest) return
    await setImmediate()
    began = performance.now()
  }
}
