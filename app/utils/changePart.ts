import { nextTick } from 'vue'
import { tell } from '../shell/dialogs'
import { showOthersChanges } from '../shell/failures'
import { HandledError } from '../shell/handledError'
import { mergeChanges } from './form/mergeChanges'

/**
 * Saves one part of the record on the page, such as a switch or a date. `part` returns its current value on the page.
 * If others have changed this part, the person is told. If they have only changed other parts, `send` is called again.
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

/**
 * Saves a changed list of people, together with other people's changes to it. `shown` reads the current list on the
 * page.
 */
export async function saveChosenPeople<Reply>(
  shown: () => string,
  change: PeopleChange,
  send: (userIds: string) => Promise<Reply>,
): Promise<Reply> {
  const versions = { before: listOf(change.before), mine: listOf(change.chosen), theirs: listOf(shown()) }
  try {
    return await send(mergeChanges(versions).merged.people.join())
  } catch (error) {
    await showWhatChanged(error)
    return saveChosenPeople(shown, change, send)
  }
}
const listOf = (userIds: string) => ({ people: userIds.split(',').filter(Boolean) })

/** If others have changed the record, reloads it, so that the caller can try again. Rethrows any other error. */
async function showWhatChanged(error: unknown) {
  if (!(error instanceof HandledError) || error.reason !== 'outdated') throw error
  error.isTold = true
  await showOthersChanges()
  // Waits until components have their new props: the caller may read the record from them.
  await nextTick()
}
