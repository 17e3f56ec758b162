import { computed, shallowRef } from 'vue'
import { showOutcome } from '../shell/stack'
import { formIds } from './formIds'
import { saveInOrder } from './saveInOrder'
import { HandledError } from './request'

/**
 * A choice that every tap saves. It shows at once, and stays so while the page reloads; taps that are quicker than the
 * line are saved together. `saved` reads what the page knows of the server; when `save` has ended, it knows of the choice.
 * `save` passes the `formId` on: otherwise an earlier choice whose reply was lost would be taken for somebody else's.
 */
export function useSavedChoice<Choice extends string>(
  saved: () => Choice,
  save: (choice: Choice, form: { formId: string }) => Promise<unknown>,
) {
  const unsaved = shallowRef<Choice>()
  const ids = formIds()
  let isInLine = false

  async function saveOverEarlier(choice: Choice): Promise<void> {
    // The server must not repeat its reply to the same choice, which others may have changed since.
    ids.reopen()
    try {
      await save(choice, { formId: ids.of('') })
      ids.release('')
    } catch (error) {
      if (!(error instanceof HandledError && error.earlier)) throw error
      error.isTold = true
      ids.release('')
      return saveOverEarlier(choice)
    }
  }

  async function saveNewest() {
    isInLine = false
    const choice = unsaved.value
    // What was chosen before a save failed is off the screen again.
    if (choice === undefined) return
    try {
      await saveOverEarlier(choice)
      if (unsaved.value === choice) unsaved.value = undefined
    } catch (error) {
      unsaved.value = undefined
      showOutcome(error)
      throw error
    }
  }

  return computed({
    get: () => unsaved.value ?? saved(),
    set(choice) {
      unsaved.value = choice
      if (!isInLine) void saveInOrder(saveNewest)
      isInLine = true
    },
  })
}
