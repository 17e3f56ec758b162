import { nextTick } from 'vue'
import { tell } from '../shell/dialogs'
import { showOthersChanges } from '../shell/failures'
import { joinChanges } from './joinChanges'
import { HandledError } from './request'

/**
 * Changes one part of the record on the page, such as a switch or a date, which `part` reads there. If others have
 * changed only other parts, tries again by itself.
 */
export async function changePart<Reply>(part: () => unknown, send: () => Promise<Reply>): Promise<Reply> {
  const before = JSON.stringify(part())
  try {
    return await send()
  } catch (error) {
    await showWhatChanged(error)
    if (JSON.stringify(part()) === before) return changePart(part, send)
    void tell((error as HandledError).message)
    throw error
  }
}

/** Ids of a list of people, joined by commas, before and after the person changed it. */
interface PeopleChange {
  before: string
  chosen: string
}

/** Saves a changed list of people, and merges in others' changes. `shown` reads the current list on the page. */
export async function changePeople<Reply>(
  shown: () => string,
  change: PeopleChange,
  send: (userIds: string) => Promise<Reply>,
): Promise<Reply> {
  const versions = { before: listOf(change.before), mine: listOf(change.chosen), theirs: listOf(shown()) }
  try {
    return await send(joinChanges(versions).joined.people.join())
  } catch (error) {
    await showWhatChanged(error)
    return changePeople(shown, change, send)
  }
}
const listOf = (userIds: string) => ({ people: userIds.split(',').filter(Boolean) })

/** If others have changed the record, reloads it, so that the caller can try again. Rethrows any other error. */
async function showWhatChanged(error: unknown) {
  if (!(error instanceof HandledError) || error.reason !== 'outdated') throw error
  error.isTold = true
  await showOthersChanges()
  // Components get their new props a moment later.
  await nextTick()
}
