/**
 * A form holds the fields of one record, and saves them all together. Only the server checks them: its messages appear
 * under the fields. Leaving the page with unsaved input asks first. The form also copes with other people's changes to
 * the record (othersChanges.ts), with lost replies (lostReplies.ts) and with drafts that the device stores
 * (formDraft.ts).
 */

import { onMounted, reactive, watch } from 'vue'
import { HandledError } from '../shell/handledError'
import { keepInput } from '../shell/keepInput'
import { useFrame } from '../shell/page'
import { stack, unsavedInput, type Query } from '../shell/stack'
import { useRequestState } from './requestState'
import { currentTime } from './currentDay'
import { useFormContent, type LoadedRecord } from './form/formContent'
import { storeDraftOnChange, useFormDraft } from './form/formDraft'
import { formIds, type UnansweredAttempts } from './form/formIds'
import { useLostReplies, type LostReplySettings } from './form/lostReplies'
import { mergeOthersChanges, type Dispute, type FormMergeSettings } from './form/othersChanges'
import { useProposedNumbers } from './form/proposedNumbers'
import { useSave, type SaveSettings } from './useSave'

interface Settings<Fields, Reply> extends Omit<SaveSettings<Reply>, 'isOpen'> {
  /**
   * Loads the record to edit. The reply needs every field of the form, because saving would erase what wasn't loaded.
   * Fields that only the form has are `null`.
   */
  load?: '' | false | (() => Promise<{ obj: LoadedRecord<Fields> }>)
  /** Loads what a new record begins with. The other fields stay blank. */
  prefill?: '' | false | (() => Promise<{ obj: Partial<LoadedRecord<Fields>> }>)
  /**
   * Name of the record's id, such as "cusId". The server's reply contains it, and a page with this id in its query
   * edits that record.
   */
  idName?: string
  /** Settings for a form that was changed after a save whose reply was lost. */
  afterLostReply?: LostReplySettings<Fields>
  /** How other people's changes to the record are merged into the form. */
  merge?: FormMergeSettings<Fields>
  /**
   * Set for forms that decide on a record, such as shipping or approving it. If others have changed the record, the
   * person must see that and tap again. Other forms merge the changes and save without asking.
   */
  decides?: boolean
  /**
   * Name under which the device stores a draft of the form. If there is one, the form opens with it instead of calling
   * `load` or `prefill`.
   */
  draftAs?: string
}

/** Input of a form, as it is stored while the app lies in the background. */
interface StoredForm<Fields> extends Partial<UnansweredAttempts> {
  record: Partial<Fields>
  /**
   * What the form had loaded, as JSON, and from which state of the database. Missing if the record was saved unnoticed:
   * then the form loads it, and `record` has the edits that were made since.
   */
  known?: string
  asOf?: string
  isOutcomeUnknown?: boolean
}

/**
 * Creates a form for a new record, or for the one that `load` returns. `blank` has the initial value of each field,
 * `send` saves them, and `RecordForm` shows the form.
 */
export function useForm<Fields extends object, Sent extends Promise<{ msg: string }>>(
  blank: Fields,
  send: (record: Fields & { formId: string }) => Sent,
  {
    load: loadRecord,
    prefill,
    idName,
    afterLostReply,
    merge = {},
    decides,
    draftAs,
    ...settings
  }: Settings<Fields, Awaited<Sent>> = {},
) {
  type Name = keyof Fields & string
  const { page } = useFrame()
  const draft = draftAs ? useFormDraft<Fields>(draftAs) : undefined
  const kept = keepInput(unsavedForm)
  const earlier = kept.earlier()
  const load = !draft?.isReady && (loadRecord || prefill)
  const content = useFormContent(blank, draft?.begun)
  const { record } = content
  const errors = reactive({}) as Partial<Record<Name, string>>
  const bound = new Set<string>()

  const { state: form, ask } = useRequestState({
    record,
    errors,
    /** Whether the server has refused fields in the latest attempt to save, and none of them was changed since. */
    hasNewErrors: false,
    /** Whether the form began blank or with a draft. False after `prefill`, too. */
    isNew: !load,
    isReady: !load && !earlier,
    isForm: true as const,
    /** Binds one field to its input: `<van-field v-bind="form.field('detail')" label="摘要" />`. */
    field<N extends Name>(name: N) {
      bound.add(name)
      const update = (value: Fields[N]) => (record[name] = value)
      const errorMessage = errors[name]
      return { name, 'data-field': name, modelValue: record[name], 'onUpdate:modelValue': update, errorMessage }
    },
    /**
     * Returns the server's message about an input that isn't bound by `field`, such as one of several inputs for the
     * same field. `part` is the name that the server uses for it.
     */
    errorOf(part: string) {
      bound.add(part)
      return errors[part as Name]
    },
    suggest: content.suggest,
    /**
     * Suggests dates and times again each hour, until the person begins to write: a blank form that stays open
     * overnight would otherwise date the first record of the morning to the day before.
     */
    suggestHourly(dates: () => Partial<Fields>) {
      watch(
        () => currentTime.value.slice(0, 13),
        () => {
          if (content.isChanged() || page.isOutcomeUnknown || isSaving.value) return
          const suggested = dates()
          // Also updates `blank`: its values fill the fields that the reply of `prefill` leaves out.
          Object.assign(blank, suggested)
          content.suggest(suggested)
        },
      )
    },
    ...useProposedNumbers(content),
    save: () => trySaving(sendFirst),
    /**
     * Saves again after the server has asked something, such as whether an option was renamed. The `beforeSave`
     * handlers don't run a second time.
     */
    saveAgain: () => trySaving(saveAgain),
    /** Fields that two people have changed differently. `DisputeSheet` (in `RecordForm`) asks whose version to take. */
    dispute: undefined as Dispute | undefined,
    /**
     * Saves, and then opens an empty form for the next record, by default with this page's query. `query` is passed by
     * name because the click event of `@click="form.saveAndGoOn"` would otherwise become the next form's query.
     */
    async saveAndGoOn({ query = page.query }: { query?: Query } = {}) {
      nextQuery = query
      await form.save().finally(() => (nextQuery = undefined))
    },
  })
  let nextQuery: Query | undefined

  /** Fills in what was typed before the app was loaded anew, or before the record was reopened. */
  function putBack() {
    const { record: typed, known, asOf, isOutcomeUnknown } = kept.takeEarlier() ?? {}
    Object.assign(record, typed)
    if (!known) return
    content.known = known
    form.asOf = asOf
    page.isOutcomeUnknown = isOutcomeUnknown
  }
  onMounted(() => {
    content.remember()
    if (load) return
    putBack()
    form.isReady = true
  })
  const isUnsaved = () => (content.isChanged() || page.isOutcomeUnknown) && !draft?.holds(record)
  function unsavedForm(): StoredForm<Fields> | false | undefined {
    return (
      isUnsaved() && {
        record,
        known: content.known,
        asOf: form.asOf,
        ...ids.unanswered,
        isOutcomeUnknown: page.isOutcomeUnknown || isSaving.value,
        ...form.dispute?.unmerged,
      }
    )
  }
  page.unsavedNotice = () => {
    // The record may not have loaded since the app was loaded anew.
    if (kept.earlier()) return unsavedInput
    if (!isUnsaved()) return ''
    return page.isOutcomeUnknown ? '网络中断，不知道填写的内容是否已保存' : unsavedInput
  }

  if (load) {
    ask(load, ({ obj }) => {
      Object.assign(record, content.fieldsOf(obj))
      content.remember()
      putBack()
      form.isReady = true
    })
    page.mergeOthersChanges = async () => form.isReady && mergeOthers(load)
  }
  const mergeOthers = (load: () => Promise<{ obj: Partial<LoadedRecord<Fields>> }>, busyText?: string) =>
    mergeOthersChanges(form, content, merge, (take) => ask(load, take), busyText)

  const ids = formIds(draft?.unanswered ?? earlier)
  const lostReplies = useLostReplies(page, content, ids.unanswered, idName, afterLostReply)
  const keepDraft = () => draft?.keep(record, ids.unanswered)
  if (draft) storeDraftOnChange(content, keepDraft)

  const {
    save: sendFirst,
    saveAgain,
    isSaving,
  } = useSave(
    ({ formId }) => {
      const sending = send({ ...record, formId })
      lostReplies.watchSending(sending)
      keepDraft()
      sending.then(
        () => {
          replaceErrors({})
          draft?.forget()
        },
        () => undefined,
      )
      return sending
    },
    {
      ...settings,
      ids,
      savedRecord: lostReplies.savedRecord,
      nextQuery: () => nextQuery,
      forgetInput() {
        content.remember()
        draft?.forget()
      },
    },
  )

  /** Replaces all errors at once: if the old ones vanished while saving, the fields would jump up and down again. */
  function replaceErrors(mistakes: Readonly<Record<string, string>>) {
    for (const name of Object.keys(errors) as Name[]) if (!(name in mistakes)) delete errors[name]
    Object.assign(errors, mistakes)
  }

  async function trySaving(send: () => Promise<unknown>): Promise<void> {
    form.hasNewErrors = false
    try {
      await send()
    } catch (error) {
      if (load && !decides && error instanceof HandledError && error.reason === 'outdated') {
        error.isTold = true
        await mergeOthers(load, settings.busyText ?? '保存中...')
        return trySaving(saveAgain)
      }
      if (stack.includes(page) && error instanceof HandledError) {
        if (bound.has(error.field ?? '')) error.isTold = true
        if (await form.proposeAnew(error.field ?? '')) return trySaving(saveAgain)
        const marked = Object.entries(error.mistakes).filter(([name]) => bound.has(name))
        replaceErrors(Object.fromEntries(marked))
        form.hasNewErrors = marked.length > 0
      }
      throw error
    }
  }

  watch(
    () => ({ ...record }),
    (now, before) => {
      const [parts, formerParts] = [partsOf(now), partsOf(before)]
      for (const name of Object.keys(errors) as Name[]) {
        const isUnchanged = name in now ? now[name] === before[name] : parts && parts[name] === formerParts?.[name]
        if (isUnchanged) continue
        delete errors[name]
        form.hasNewErrors = false
      }
    },
  )
  return form
}

/**
 * Values of inputs that share one field of the record, such as `own: { 100123: '…' }`, by the server's names for them.
 * Returns undefined if the record has no such field.
 */
function partsOf(record: object): Record<string, unknown> | undefined {
  const shared = Object.values(record).filter((value) => value?.constructor === Object)
  return shared.length ? Object.assign({}, ...shared) : undefined
}
