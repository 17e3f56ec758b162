import { computed, shallowRef } from 'vue'
import { showOutcome } from '../shell/stack'

let lastSave: Promise<unknown> = Promise.resolve()

/** Begins when all that was handed over before has ended: the last save wins, and none takes another for a stranger's. */
export function inTurn<Reply>(save: () => Promise<Reply>) {
  const reply = lastSave.then(save)
  lastSave = reply.catch(() => undefined)
  return reply
}

/**
 * A choice that every tap saves. It shows at once, and stays so while the page reloads; taps that are quicker than the
 * line are saved together. `saved` reads what the page knows of the server; when `save` has ended, it knows of the choice.
 */
export function useSavedChoice<Choice extends string>(saved: () => Choice, save: (choice: Choice) => Promise<unknown>) {
  const unsaved = shallowRef<Choice>()
  let isInLine = false

  async function saveNewest() {
    isInLine = false
    const choice = unsaved.value
    // What was chosen before a save failed is off the screen again.
    if (choice === undefined) return
    try {
      await save(choice)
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
      if (!isInLine) void inTurn(saveNewest)
      isInLine = true
    },
  })
}
