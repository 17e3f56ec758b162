import { ref, watch, type Ref } from 'vue'
import { toast } from '../shell/busy'
import { formIds } from './form/formIds'
import { keepInput } from './keepInput'
import { fieldErrorOf, unknownOutcome, useSave, type SaveSettings } from './useSave'

/**
 * Saves `draft`, the input in a `van-dialog`, and closes the dialog only if that succeeds. If the phone drops the app, the
 * person finds the input when they open the dialog again, unless it begins with another `draft` than before.
 *
 * Returns `mayClose` for the dialog's `before-close`, and `mistake`, the server's message about a field.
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
  const { save } = useSave(sendDraft, { ...settings, ids, isOpen, then: close })

  const inText = () => JSON.stringify(draft.value)
  const first = ref('')
  const isChanged = () => isOpen.value && inText() !== first.value
  const takeInput = keepInput(
    () => `${settings.about?.() ?? ''} ${first.value}`,
    () => (isChanged() ? { draft: draft.value, attempts: ids.inDialog(), isOutcomeUnknown } : undefined),
  )
  function putBack() {
    const stored = takeInput()
    if (!stored) return
    draft.value = stored.draft
    ids.resume(stored.attempts)
    isOutcomeUnknown = stored.isOutcomeUnknown
    if (isOutcomeUnknown) toast(unknownOutcome)
  }
  function begin() {
    mistake.value = ''
    isOutcomeUnknown = false
    first.value = inText()
    if (isOpen.value) putBack()
  }
  watch(isOpen, begin, { immediate: true })

  async function mayClose(action: string) {
    if (action === 'confirm') mistake.value = await fieldErrorOf(save())
    return action === 'cancel'
  }
  return { mayClose, mistake }
}
