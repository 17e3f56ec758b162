import { nextTick } from 'vue'
import { tell } from '../shell/dialogs'
import { showAnew } from '../shell/failures'
import { HandledError } from './request'

/**
 * Changes one part of what the page shows, such as a switch, a name or a date, which `part` reads there. That others have
 * changed something else of the record is no reason to ask the person.
 */
export async function changePart<Reply>(part: () => unknown, send: () => Promise<Reply>): Promise<Reply> {
  const before = JSON.stringify(part())
  try {
    return await send()
  } catch (error) {
    if (!(error instanceof HandledError) || error.reason !== 'outdated') throw error
    error.isTold = true
    await showAnew()
    // What the page hands to its components reaches them a moment later.
    await nextTick()
    if (JSON.stringify(part()) === before) return changePart(part, send)
    void tell(error.message)
    throw error
  }
}
