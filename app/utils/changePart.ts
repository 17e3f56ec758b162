import { nextTick } from 'vue'
import { tell } from '../shell/dialogs'
import { showOthersChanges } from '../shell/failures'
import { joinChanges } from './joinChanges'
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
    await showWhatChanged(error)
    if (JSON.stringify(part()) === before) return changePart(part, send)
    void tell((error as HandledError).message)
    throw error
  }
}

/** What somebody has made of a list of people: their ids, joined by commas. */
interface PeopleChange {
  before: string
  chosen: string
}

/** Changes a list of people, which `shown` reads on the page: whom others have added or removed meanwhile stays so. */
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

/** Goes on only where others were quicker. */
async function showWhatChanged(error: unknown) {
  if (!(error instanceof HandledError) || error.reason !== 'outdated') throw error
  error.isTold = true
  await showOthersChanges()
  // What the page hands to its components reaches them a moment later.
  await nextTick()
}
