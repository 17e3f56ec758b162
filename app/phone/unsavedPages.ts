import { browserHistory, callbackNeededBy, router, type PageBelow } from '../shell/stack'
import type { StackedPage } from '../shell/stackedPage'
import { earlierInput, earlierPages, earlierTime, forgetEarlierInput } from '../shell/storedInput'

const day = 86_400_000

/**
 * If something was unsaved when the phone ended the app, at most a day ago, writes the pages that were open into the
 * browser's history, which was lost with the app. `start` then opens them like those from before a reload.
 */
export function bringBackUnsavedPages() {
  // The key of a picker's input begins with the key of the form that had opened it.
  const isUnsaved = (page: { key: string }) =>
    Object.keys(earlierInput).some((inputKey) => earlierInput[inputKey] && inputKey.split(' ')[0] === page.key)
  // Without this, the stored input would grow with each start of the app.
  if (!earlierPages.some(isUnsaved) || Date.now() - earlierTime > day) return forgetEarlierInput()

  const isPicker = ({ route }: { route: string }) =>
    callbackNeededBy({ query: router.resolve(route).query as StackedPage['query'] })
  // Pickers on top would close at once, because their callers no longer wait for a choice.
  const opened = earlierPages.slice(0, earlierPages.findLastIndex((page) => !isPicker(page)) + 1)
  const pagesBelow: PageBelow[] = []
  for (const { key, route } of opened) {
    browserHistory[pagesBelow.length ? 'push' : 'replace'](route, { pageKey: key, pagesBelow: [...pagesBelow] })
    pagesBelow.push({ key, route, position: history.state.position })
  }
}
