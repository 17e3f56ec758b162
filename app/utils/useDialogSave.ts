import { ref, watch, type Ref } from 'vue'
import { toast } from '../shell/busy'
import { keepInput } from '../shell/keepInput'
import { stack } from '../shell/stack'
import { storeInput } from '../shell/storedInput'
import { formIds } from './form/formIds'
import { fieldErrorOf, unknownOutcome, useSave, type SaveSettings } from './useSave'

/**
 * Saves `draft`, the input in a `van-dialog`, and closes the dialog only if that succeeds. If the phone drops the app, the
 * person finds the input when they open the dialog again, unless it begins with another `draft` than before.
 * A watcher that resets `draft` when the dialog opens must be created before this call, or it erases that input.
 *
 * Returns `save`, `mayClose` for the dialog's `before-close`, and `mistake`, the server's message about a field.
 */
export function useDialogSave<Draft extends object>(
  isOpen: Ref<boolean>,
  draft: Ref<Draft>,
  send: (form: Draft & { formId: string }) => Promise<{ msg: string }>,
  settings: Pick<SaveSettings<unknown>, 'busyText' | 'about' | 'createsNothing'> = {},
) {
  const ids = formIds()
  const mistake = ref('')
  /** Whether the draft was sent, but got no reply. */
  let isOutcomeUnknown = false

  function sendDraft(form: { formId: string }) {
    isOutcomeUnknown = true
    return send({ ...draft.value, ...form }).catch((error) => {
      isOutcomeUnknown = error.reason === 'network'
      throw error
    })
  }
  function close({ msg }: { msg: string }) {
    isOpen.value = false
    toast(msg)
  }
  const { save: trySaving } = useSave(sendDraft, { ...settings, ids, isOpen, then: close })

  const inText = () => JSON.stringify(draft.value)
  const first = ref('')
  const isChanged = () => isOpen.value && inText() !== first.value
  const kept = keepInput(
    () => isChanged() && { draft: draft.value, attempts: ids.inDialog(), isOutcomeUnknown },
    () => `${settings.about?.() ?? ''} ${first.value}`,
  )
  function putBack() {
    const earlier = kept.takeEarlier()
    if (!earlier) return
    draft.value = earlier.draft
    ids.resume(earlier.attempts)
    isOutcomeUnknown = earlier.isOutcomeUnknown
    if (isOutcomeUnknown) toast(unknownOutcome)
  }
  function begin() {
    mistake.value = ''
    isOutcomeUnknown = false
    first.value = inText()
    if (isOpen.value) putBack()
  }
  watch(isOpen, begin, { immediate: true })
  // After a crash, input that was sent or given up would otherwise come back.
  watch(isOpen, () => isOpen.value || storeInput(stack))

  const save = async () => void (mistake.value = await fieldErrorOf(trySaving()))
  async function mayClose(action: string) {
    if (action === 'confirm') await save()
    return action === 'cancel'
  }
  return { save, mayClose, mistake }
}
