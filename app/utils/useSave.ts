import { ref, watch, type Ref } from 'vue'
import type { EarlierSubmission } from '@/server/calls/refusal'
import { toast, whileBusy } from '../shell/busy'
import { confirm, tell } from '../shell/dialogs'
import { HandledError } from '../shell/handledError'
import { useFrame, usePage } from '../shell/page'
import { silenceNetworkNotice } from '../shell/failures'
import { storeInput } from '../shell/storedInput'
import { currentPage, refreshCurrentPage, replace, stack, type Query } from '../shell/stack'
import { untilOnTop } from '../shell/untilOnTop'
import { formIds } from './form/formIds'
import type { SavedRecordLink } from './form/lostReplies'
import { pause } from './pause'

const doubt = '网络中断，不知道是否已保存'
export const unknownOutcome = `${doubt}\n填写的内容还在，请重试`
const savedUnnoticed = '刚才网络中断，但内容已经保存，之后的修改还没有保存。'

/** Optional settings of `useSave`: what it shows while saving, and what happens afterwards. */
export interface SaveSettings<Reply> {
  busyText?: string
  /** Id or date of what is being saved, if the same form or dialog can save several records or days; see formIds.ts. */
  about?: () => string
  /**
   * For dialogs: whether the dialog is open. If it opens again after a lost reply, the person is asked whether they are
   * repeating that attempt.
   */
  isOpen?: Ref<boolean>
  /** Runs after saving, instead of showing the reply's message and closing the page. */
  then?: (reply: Reply) => unknown
  /** Set if sending twice never creates a second record; see server/README.md, "Forms that arrive twice". */
  createsNothing?: boolean
  /** Whether sending again replaces the record of the lost `reply`; see server/README.md, "Forms that arrive twice". */
  replacesSaved?: (reply: Reply) => boolean
}

/** Further settings, which only `useForm` passes. */
interface FormSettings<Reply> extends SaveSettings<Reply> {
  ids?: ReturnType<typeof formIds>
  /** Returns the record that an earlier attempt has saved, if a page can show it. */
  savedRecord?: (reply: Reply) => SavedRecordLink | undefined
  /** Called when the person keeps what an earlier attempt has saved: the input no longer counts as unsaved. */
  forgetInput?: () => void
  /** Returns the query of the form that opens after saving. If undefined, the page closes instead. */
  nextQuery?: () => Query | undefined
}

/**
 * Saves what a page or dialog holds, shows the reply's message and closes the page. `send` must include `formId` in the
 * request: it stays the same over several attempts, so that a lost reply never leads to two records. For whole forms,
 * use `useForm`.
 */
export function useSave<Sent extends Promise<{ msg: string }>>(
  send: (form: { formId: string }) => Sent,
  {
    busyText = '保存中...',
    about = () => '',
    isOpen,
    then,
    createsNothing,
    replacesSaved,
    ids = formIds(),
    savedRecord,
    forgetInput,
    nextQuery,
  }: FormSettings<Awaited<Sent>> = {},
) {
  const { close } = usePage()
  const { beforeSave, page } = useFrame()
  const isSaving = ref(false)
  if (isOpen) watch(isOpen, ids.reopen)

  const save = () => sendAfter(beforeSave)
  /** Saves again without the `beforeSave` handlers: the person has already answered the questions that they ask. */
  const saveAgain = () => sendAfter([])

  async function sendAfter(handlers: Iterable<() => unknown>) {
    if (isSaving.value) return
    isSaving.value = true
    try {
      for (const handler of handlers) await handler()
      const reply = await deliver(about())
      if (!reply) return
      // A dialog closes even while a link's page lies above. If it stayed open and the phone ended the app, the saved input
      // would come back as unsaved.
      if (then && stack.includes(page)) return await (isOpen ? then(reply) : finish(() => then(reply)))
      toast(reply.msg)
      // If the person has gone back meanwhile, refreshes the page that they are on now: it may show the record.
      if (!stack.includes(page)) return refreshCurrentPage()
      await untilOnTop(page)
      const query = nextQuery?.()
      if (query) return await replace(page.path, query)
      await pause(400)
      close()
    } finally {
      isSaving.value = false
    }
  }

  /** Runs what follows after saving. If a link interrupts its question, asks it again once the person is back. */
  async function finish(next: () => unknown): Promise<unknown> {
    await untilOnTop(page)
    try {
      return await next()
    } catch (error) {
      if (!(error instanceof HandledError && error.reason === 'interrupted')) throw error
      return finish(next)
    }
  }

  /**
   * Sends the request and returns its reply. Returns undefined if the person was taken to the record that an earlier
   * attempt had saved.
   */
  async function deliver(subject: string): Promise<Awaited<Sent> | undefined> {
    try {
      const reply = await whileBusy(busyText, async () => {
        const sending = send({ formId: ids.of(subject) })
        // After a crash, the next attempt needs this id, or the record could be saved twice.
        storeInput(stack)
        return await sending
      })
      page.isOutcomeUnknown = false
      ids.release(subject)
      return reply
    } catch (error) {
      if (!(error instanceof HandledError)) throw error
      if (error.reason === 'network') tellOutcomeUnknown(error)
      // If an earlier attempt had been saved, the server would say that instead.
      if (error.reason === 'outdated') page.isOutcomeUnknown = false
      if (!error.earlier) throw error
      error.isTold = true
      return settleEarlierAttempt(error.earlier, subject)
    } finally {
      storeInput(stack)
    }
  }

  function tellOutcomeUnknown(error: HandledError) {
    error.isTold = true
    page.isOutcomeUnknown = true
    silenceNetworkNotice()
    const isHere = stack.includes(page) && isOpen?.value !== false
    if (isHere) toast(unknownOutcome)
    else tell(`${doubt}。请先查看，需要时再重新填写`)
  }

  /**
   * Called if an earlier attempt was saved though its reply was lost, and the form has changed since. Sends the form
   * again if that updates or replaces the saved record. If it would do the work twice, such as create a second record,
   * first asks the person whether to open the saved one instead.
   */
  async function settleEarlierAttempt(
    { meaning, reply }: EarlierSubmission,
    subject: string,
  ): Promise<Awaited<Sent> | undefined> {
    page.isOutcomeUnknown = false
    const first = reply as Awaited<Sent>
    const record = currentPage() === page ? savedRecord?.(first) : undefined
    const action = record?.takesChanges ? '修改已保存的' : '查看已保存的'
    const question = createsNothing ? savedUnnoticed : `${savedUnnoticed}再提交一次会多出一份。`
    const ask = () => confirm(question, action, { cancelButtonText: '再提交一次' })
    const sendsAgain = meaning === 'change' || replacesSaved?.(first) || !(await ask())
    // Keep the id until the person has answered: if the phone drops the app before, the next try asks again.
    ids.release(subject)
    if (sendsAgain) return deliver(subject)
    forgetInput?.()
    if (record) return void (await record.open())
    refreshCurrentPage()
    return first
  }
  return { save, saveAgain, isSaving }
}

/** Returns a function that deletes the page's record after a confirmation, and closes the page. */
export function useDeletion(send: () => Promise<{ msg: string }>, question = () => '确定要删除吗?') {
  const { close } = usePage()
  return async function remove() {
    if (!(await confirm(question(), '删除'))) return
    try {
      const { msg } = await whileBusy('删除中...', send)
      toast(msg)
    } catch (error) {
      if (!(error instanceof HandledError && error.reason === 'gone')) throw error
      // Somebody else has already deleted the record. Without this, `request` would show the message a second time.
      error.isTold = true
      await tell(error.message)
    }
    close()
  }
}

interface RowDeletion {
  question?: string
  /** Shows no message after deleting. */
  isQuiet?: boolean
}

/** Deletes a row after a confirmation, then calls `reload`. */
export async function deleteRow(
  send: () => Promise<{ msg: string }>,
  reload: () => unknown,
  { question = '确定要删除吗?', isQuiet }: RowDeletion = {},
) {
  if (!(await confirm(question, '删除'))) return
  const { msg } = await whileBusy('删除中...', send, reload)
  if (!isQuiet) toast(msg)
}

/**
 * Waits for `saving`. If the server refuses a field, returns its message, for the open dialog to show. Otherwise
 * returns "", even after other errors: `request` tells the person about them.
 */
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
