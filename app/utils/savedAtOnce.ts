import { computed, shallowRef } from 'vue'
import { HandledError } from '../shell/handledError'
import { refreshIfOutcomeUnknown } from '../shell/stack'
import { formIds } from './form/formIds'
import { saveInOrder } from './saveInOrder'

/**
 * Returns a writable ref for a choice that is saved without a button. A new choice shows at once; several quick taps
 * lead to a single save. `saved` returns the choice as the page has loaded it, and `save` must update that value.
 * `save` must also send `formId`: otherwise an earlier choice whose reply was lost would count as somebody else's
 * change.
 */
export function useSavedChoice<Choice extends string>(
  saved: () => Choice,
  save: (choice: Choice, form: { formId: string }) => Promise<unknown>,
) {
  const unsaved = shallowRef<Choice>()
  const ids = formIds()
  let isInLine = false

  async function saveOverEarlier(choice: Choice): Promise<void> {
    // Each save needs a new `formId`. For a known one, the server would only repeat its earlier reply, though others
    // may have changed the choice since.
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
    // Nothing is left to save: the last save has already stored this choice, or it has failed and the page shows the
    // former choice again.
    if (choice === undefined) return
    try {
      await saveOverEarlier(choice)
      if (unsaved.value === choice) unsaved.value = undefined
    } catch (error) {
      unsaved.value = undefined
      refreshIfOutcomeUnknown(error)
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
