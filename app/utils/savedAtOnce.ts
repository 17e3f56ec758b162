import { computed, shallowRef } from 'vue'
import { showOutcome } from '../shell/stack'
import { formIds } from './formIds'
import { saveInOrder } from './saveInOrder'
import { HandledError } from './request'

/**
 * A choice that is shown at once and saved with every tap; quick taps are saved together. `saved` returns the value
 * that the page has loaded, which `save` must bring up to date. `save` must pass `formId` on: otherwise an earlier
 * choice whose reply was lost would count as somebody else's change.
 */
export function useSavedChoice<Choice extends string>(
  saved: () => Choice,
  save: (choice: Choice, form: { formId: string }) => Promise<unknown>,
) {
  const unsaved = shallowRef<Choice>()
  const ids = formIds()
  let isInLine = false

  async function saveOverEarlier(choice: Choice): Promise<void> {
    // With the same id, the server would only repeat its earlier reply, though others may have changed the choice
    // since.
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
    // An earlier save has failed, which has taken this choice off the screen.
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
