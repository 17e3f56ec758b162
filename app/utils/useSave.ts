import { ref, watch, type Ref } from 'vue'
import type { Earlier } from '@/server/calls/refusal'
import { toast, whileBusy } from '../shell/busy'
import { confirm, tell } from '../shell/dialogs'
import { useFrame, usePage } from '../shell/page'
import { silenceNetworkNotice } from '../shell/failures'
import { currentPage, refreshShown, replace, stack, type Query } from '../shell/stack'
import { formIds } from './formIds'
import type { SavedRecord } from './lostReplies'
import { HandledError } from './request'

const savedUnnoticed = '刚才没有收到回复，其实已经保存，后来填写的不在其中。'
const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

export interface SaveSettings<Reply> {
  busyText?: string
  /** What it is done to, such as a record's id, where the same form or dialog serves several; see formIds.ts. */
  about?: () => string
  /** The dialog that it stands in. Each opening is told apart. */
  isOpen?: Ref<boolean>
  /** What the caller of this page is handed; nothing when left out. */
  handBack?: (reply: Reply) => unknown
  /** How many pages close after saving, where it may be more than this one. */
  pagesToClose?: (reply: Reply) => Promise<number>
  /** Runs instead of showing the reply's message and going back to the caller. */
  then?: (reply: Reply) => unknown
  /** Whether an empty form follows, for the next record, instead of going back to the caller. */
  startsAnew?: () => boolean
  /** The query of that form, where it doesn't begin with what this page was told. */
  nextQuery?: Query
}

/** What a whole form knows beside. */
interface FormSettings<Reply> extends SaveSettings<Reply> {
  ids?: ReturnType<typeof formIds>
  /** The record that an earlier try has saved, where a page shows it. */
  savedRecord?: (reply: Reply) => SavedRecord | undefined
  /** Nothing that the form holds is to be saved any more. */
  giveUp?: () => void
}

/**
 * Saves what a page or dialog holds: says so, takes no second tap until the page has left, shows the reply's message,
 * calls the caller back and goes back. `send` gets the form's id and must pass it on: it stays the same
 * over retries, so that an answer lost on the way never makes two records. Who has changed the form meanwhile is led to what
 * was saved, unless they choose to send it once more. `useForm` does it for whole forms.
 */
export function useSave<Sent extends Promise<{ msg: string }>>(
  send: (form: { formId: string }) => Sent,
  {
    busyText = '保存中...',
    about = () => '',
    isOpen,
    handBack,
    pagesToClose,
    then,
    startsAnew,
    nextQuery,
    ids = formIds(),
    savedRecord,
    giveUp,
  }: FormSettings<Awaited<Sent>> = {},
) {
  const { close } = usePage()
  const { beforeSave, page } = useFrame()
  const isSaving = ref(false)
  if (isOpen) watch(isOpen, ids.reopen)

  const save = () => sendAfter(beforeSave)
  /** Once more, without asking again what the person has answered before the first try. */
  const saveAgain = () => sendAfter([])

  async function sendAfter(handlers: Iterable<() => unknown>) {
    if (isSaving.value) return
    isSaving.value = true
    try {
      for (const handler of handlers) await handler()
      const reply = await deliver(about())
      if (!reply) return
      if (then && stack.includes(page)) return await then(reply)
      toast(reply.msg)
      // Whoever has gone back meanwhile finds there what was saved, and is led nowhere else.
      if (!stack.includes(page)) return refreshShown()
      if (startsAnew?.()) return await (nextQuery ? replace(page.path, nextQuery) : replace(page.fullPath))
      const [pages] = await Promise.all([pagesToClose?.(reply), pause(400)])
      page.holdsUnsaved = undefined
      close(handBack?.(reply), pages)
    } finally {
      isSaving.value = false
    }
  }

  /** Gives nothing when the person was led to the record that an earlier try had saved. */
  async function deliver(subject: string): Promise<Awaited<Sent> | undefined> {
    try {
      const reply = await whileBusy(busyText, async () => await send({ formId: ids.of(subject) }))
      page.isOutcomeUnknown = false
      ids.release(subject)
      return reply
    } catch (error) {
      if (!(error instanceof HandledError)) throw error
      if (error.reason === 'network') tellOutcomeUnknown(error)
      if (!error.earlier) throw error
      error.isTold = true
      ids.release(subject)
      return askWhatIsMeant(error.earlier, subject)
    }
  }

  function tellOutcomeUnknown(error: HandledError) {
    error.isTold = true
    page.isOutcomeUnknown = true
    silenceNetworkNotice()
    const isHere = stack.includes(page)
    const doubt = '没有收到回复，不知道是否已保存'
    if (isHere) toast(`${doubt}\n填写的内容还在，请重试`)
    else tell(`${doubt}。请先查看，需要时再重新填写`)
  }

  /** An earlier try was saved after all. Nobody but the person knows whether they mean the same thing now. */
  async function askWhatIsMeant({ meaning, reply }: Earlier, subject: string): Promise<Awaited<Sent> | undefined> {
    const first = reply as Awaited<Sent>
    const record = currentPage() === page ? savedRecord?.(first) : undefined
    const act = record?.takesChanges ? '修改已保存的' : '查看已保存的'
    const ask = () => confirm(savedUnnoticed, act, { cancelButtonText: '再提交一次' })
    if (meaning === 'change' || !(await ask())) return deliver(subject)
    page.isOutcomeUnknown = false
    giveUp?.()
    if (record) return void (await record.open())
    refreshShown()
    return first
  }
  return { save, saveAgain, isSaving }
}

/** Deletes the record that a page shows, when the person really wants to, and closes the page. */
export function useDeletion(send: () => Promise<{ msg: string }>, question = () => '确定要删除吗?') {
  const { close } = usePage()
  const { page } = useFrame()
  return async function remove() {
    if (!(await confirm(question(), '删除'))) return
    try {
      const { msg } = await whileBusy('删除中...', send)
      toast(msg)
    } catch (error) {
      if (!(error instanceof HandledError && error.reason === 'gone')) throw error
      // Somebody else was quicker.
      error.isTold = true
      await tell(error.message)
    }
    page.holdsUnsaved = undefined
    close()
  }
}

interface RowDeletion {
  question?: string
  /** The row is simply gone, and nothing more is said. */
  isQuiet?: boolean
}

/** Deletes a row of what a page shows, when the person really wants to; then `reload` shows what is left. */
export async function deleteRow(
  send: () => Promise<{ msg: string }>,
  reload: () => unknown,
  { question = '确定要删除吗?', isQuiet }: RowDeletion = {},
) {
  if (!(await confirm(question, '删除'))) return
  const { msg } = await whileBusy('删除中...', send)
  if (!isQuiet) toast(msg)
  await reload()
}

/** What the server has against a dialog's fields; it stands there, not in a second dialog over the first. */
export async function fieldErrorOf(saving: Promise<unknown>) {
  try {
    await saving
  } catch (error) {
    if (!(error instanceof HandledError && error.field)) return ''
    error.isTold = true
    return error.message
  }
  return ''
}

/**
 * Saves what a dialog holds, which stays open, with what was typed, until all has arrived.
 * Gives the dialog's `before-close`, and what is wrong with its fields.
 */
export function useDialogSave(
  isOpen: Ref<boolean>,
  send: (form: { formId: string }) => Promise<{ msg: string }>,
  { busyText, about }: Pick<SaveSettings<unknown>, 'busyText' | 'about'> = {},
) {
  const { save } = useSave(send, {
    ...{ busyText, about, isOpen },
    then({ msg }) {
      isOpen.value = false
      toast(msg)
    },
  })
  const mistake = ref('')
  watch(isOpen, () => (mistake.value = ''))
  async function mayClose(action: string) {
    if (action === 'confirm') mistake.value = await fieldErrorOf(save())
    return action === 'cancel'
  }
  return { mayClose, mistake }
}
