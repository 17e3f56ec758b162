import { loaderOf, router } from './stack'
import { isWaiting } from './waiting'

const fetched = new Set<string>()
let fetching = Promise.resolve()

/** Fetches what the person may open next, once the page on screen has all it asked for: the tap finds it there. */
export function prefetchPages(routes: string[]) {
  const { connection } = navigator as { connection?: { saveData?: boolean } }
  if (connection?.saveData) return
  // One after the other, so that what the person does meanwhile needn't wait.
  for (const route of routes) {
    if (fetched.has(route)) continue
    fetched.add(route)
    fetching = fetching
      .then(untilQuiet)
      .then(loaderOf(router.resolve(route)))
      .then(undefined, () => void fetched.delete(route))
  }
}

async function untilQuiet() {
  do await new Promise((resolve) => setTimeout(resolve, 400))
  while (isWaiting.value)
}
