import { pageLoaderOf, router } from './stack'
import { isWaiting } from './waiting'

const fetched = new Set<string>()
let fetching = Promise.resolve()

/** Loads the scripts of pages that the person may open next, once the page on screen has finished loading. */
export function prefetchPages(routes: string[]) {
  const { connection } = navigator as { connection?: { saveData?: boolean } }
  if (connection?.saveData) return
  // Loads one at a time, so that the person's own requests needn't wait.
  for (const route of routes) {
    if (fetched.has(route)) continue
    fetched.add(route)
    fetching = fetching
      .then(untilQuiet)
      .then(pageLoaderOf(router.resolve(route)))
      .then(undefined, () => void fetched.delete(route))
  }
}

async function untilQuiet() {
  do await new Promise((resolve) => setTimeout(resolve, 400))
  while (isWaiting.value)
}
