import { currentPage } from './stack'
import type { StackedPage } from './stackedPage'

/**
 * Waits while another page lies above this one: a link from another app can open one at any time. Never resolves if this
 * page has been closed.
 */
export async function untilOnTop(page: StackedPage) {
  if (currentPage() !== page) await new Promise<void>((shown) => page.onShow.push(shown))
}
