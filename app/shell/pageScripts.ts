import { shallowReactive, type Component } from 'vue'
import { loaderOf, router, type StackedPage } from './stack'
import { isWaiting } from './waiting'

/** What draws a page, for its frame; `LoadState` stands in for it until it is there. */
export function usePageScript(page: StackedPage) {
  const script = shallowReactive({
    component: undefined as Component | undefined,
    get isThere(): boolean {
      return !!this.component
    },
    hasFailed: false,
    retry: load,
  })

  async function load() {
    script.hasFailed = false
    try {
      script.component = (await page.load()).default
    } catch {
      script.hasFailed = true
      reloadIfOutdated()
    }
  }
  return script
}

/** The server has the scripts of its newest app only. */
async function reloadIfOutdated() {
  const ownScript = document.querySelector('script[src]')!.getAttribute('src')!
  const reply = await fetch('/').catch(() => undefined)
  if (reply?.ok && !(await reply.text()).includes(ownScript)) window.location.reload()
}

const fetched = new Set<string>()
let fetching = Promise.resolve()

/** Fetches what the person may open next, once the page on screen has all it asked for: the tap finds it there. */
export function fetchAhead(routes: string[]) {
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
