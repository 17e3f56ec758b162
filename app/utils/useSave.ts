import { ref, type Ref } from 'vue'
import { toast, whileBusy } from '../shell/busy'
import { useFrame, usePage } from '../shell/page'
import { refreshShown, stack } from '../shell/stack'

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))
const newFormId = () => crypto.getRandomValues(new Uint32Array(4)).join('-')

interface SaveSettings<Reply> {
  busyText?: string
  /** What the caller of this page is handed; nothing when left out. */
  handBack?: (reply: Reply) => unknown
  /** Runs instead of showing the reply's message and going back to the caller. */
  then?: (reply: Reply) => unknown
}

/**
 * Saves what a form holds: says so, takes no second tap until the page has left, shows the reply's message,
 * calls the caller back and goes back. `send` gets the form's id and must pass it on: it stays the same
 * over retries, so that an answer lost on the way never makes two records.
 */
export function useSave<Reply extends { msg: string }>(
  send: (form: { formId: string }) => Promise<Reply>,
  { busyText = '保存中...', handBack, then }: SaveSettings<Reply> = {},
) {
  const { close } = usePage()
  const { beforeSave, page } = useFrame()
  const isSaving = ref(false)
  let formId = newFormId()

  async function save() {
    if (isSaving.value) return
    isSaving.value = true
    try {
      for (const handler of beforeSave) await handler()
      const reply = await whileBusy(busyText, () => send({ formId }))
      formId = newFormId()
      if (then && stack.includes(page)) return await then(reply)
      toast(reply.msg)
      // Whoever has gone back meanwhile finds there what was saved, and is led nowhere else.
      if (!stack.includes(page)) return refreshShown()
      await pause(400)
      close(handBack?.(reply))
    } finally {
      isSaving.value = false
    }
  }
  return { save, isSaving }
}

/**
 * Saves what a dialog holds, which stays open, with what was typed, until all has arrived.
 * Gives the dialog's `before-close`.
 */
export function useDialogSave(
  isOpen: Ref<boolean>,
  send: (form: { formId: string }) => Promise<{ msg: string }>,
  busyText?: string,
) {
  const { save } = useSave(send, {
    busyText,
    then({ msg }) {
      isOpen.value = false
      toast(msg)
    },
  })
  return async (action: string) => {
    if (action === 'confirm') await save().catch(() => undefined)
    return action === 'cancel'
  }
}
