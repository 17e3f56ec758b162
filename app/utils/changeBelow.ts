import { watch } from 'vue'
import { tell } from '../shell/dialogs'
import { HandledError } from '../shell/handledError'
import { back, currentPage, stack } from '../shell/stack'
import type { SeenState } from '../shell/stackedPage'
import { stateShownBy } from './seen'

/**
 * Changes records that the page below shows, such as those ticked there. `send` must add `seen` to the body of its
 * request. If others have changed the records since that page loaded, goes back to it and says so.
 */
export async function changeBelow<Reply>(send: (seen: SeenState) => Promise<Reply>) {
  try {
    return await send({ asOf: stateShownBy(stack.slice(0, -1)) })
  } catch (error) {
    if (error instanceof HandledError && error.reason === 'outdated') {
      error.isTold = true
      watch(currentPage, () => tell(error.message), { once: true })
      back()
    }
    throw error
  }
}
