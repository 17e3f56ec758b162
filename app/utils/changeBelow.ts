import { watch } from 'vue'
import { tell } from '../shell/dialogs'
import { back, currentPage, stack } from '../shell/stack'
import { HandledError } from './request'
import { stateShownBy, type SeenState } from './seen'

/**
 * Changes from a page of its own what the page below it shows, such as records that were ticked there. Where others were
 * quicker, the person goes back and sees what it is now.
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
