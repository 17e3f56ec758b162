import { onMounted, reactive, watch } from 'vue'
import { useFrame } from '../shell/page'
import { currentPage, replace, stack } from '../shell/stack'
import { whileBusy } from '../shell/busy'
import { useAsking } from './asking'
import { disputedRows } from './fieldText'
import { joinChanges, type JoinSettings } from './joinChanges'
import { getValue, setValue } from './localstore'
import { HandledError } from './request'
import { useSave, type SaveSettings } from './useSave'

type Found<Fields> = { [Name in keyof Fields]?: Fields[Name] | null }

/** What two people have made of the same fields, some of which belong together. */
export interface Dispute {
  /** Each with the names of its fields, and the field that they are in. */
  rows: { names: string[]; within: string; mine: string; theirs: string }[]
  labels: Readonly<Record<string, string | undefined>>
  choose(whose: 'mine' | 'theirs'): void
}

type EntryOf<Value> = Value extends readonly (infer Entry)[] ? Entry : never

interface Settings<Fields, Reply> extends Omit<SaveSettings<Reply>, 'startsAnew'>, JoinSettings<Fields> {
  /** Gives the record to change. Left out for a new one. */
  load?: '' | false | (() => Promise<{ obj: Found<Fields> }>)
  /**
   * The form decides on what is loaded, such as by shipping or approving it. What others have changed is shown before a
   * second tap counts; other forms take it over and save by themselves.
   */
  decides?: boolean
  /** What fields are called that have no label of their own in the form, for whoever has to choose between two texts. */
  labels?: Partial<Record<keyof Fields, string>>
  /** An entry of the form's list in words, for the same choice. */
  entryText?: (entry: EntryOf<Fields[keyof Fields]>) => string
  /**
   * What the reply to a new record and the page's query both call its id: with it the page changes the record. Who has
   * corrected the form after an unnoticed save then corrects the record.
   */
  idName?: string
  /** The page that shows the record, where the form can't change what it has sent off, such as an application. */
  shownAt?: string
  /** Whether the person may change what they have just created. */
  mayCorrect?: () => boolean
  /** Fields that stay as they were first saved. */
  fixed?: (keyof Fields)[]
  /** After saving, an empty form follows for the next record. */
  goesOn?: boolean
  /**
   * The name under which the device keeps, letter by letter, what is typed. It is there again the next time, whatever
   * happened meanwhile, until it has been saved; `load` isn't asked then.
   */
  draftAs?: string
}

/**
 * A record that the person writes. Its fields begin as in `blank`, or as `load` finds them; `send` saves them.
 * `RecordForm` shows the form. What the server has against a field stands under it, and whoever leaves the page with
 * something unsaved is asked first. What others have changed in the record meanwhile is kept; where both have changed the
 * same, the person chooses.
 */
export function useForm<Fields extends object, Sent extends Promise<{ msg: string }>>(
  blank: Fields,
  send: (record: Fields & { formId: string }) => Sent,
  {
    load,
    decides,
    idName,
    shownAt,
    mayCorrect = () => true,
    fixed = [],
    labels = {},
    entryText,
    goesOn,
    draftAs,
    entries,
    together,
    ...settings
  }: Settings<Fields, Awaited<Sent>> = {},
) {
  type Name = keyof Fields & string
  const { page } = useFrame()
  const kept = draftAs && getValue<(Partial<Fields> & { formId?: string }) | null>(page.query.teamId ?? '', draftAs)
  if (kept) load = undefined
  const { formId: sentAs, ...draft } = kept || {}
  let formId = sentAs
  const record = reactive({ ...blank, ...draft }) as Fields
  const errors = reactive({}) as Partial<Record<Name, string>>
  const bound = new Set<string>()

  const { asked: form, ask } = useAsking({
    record,
    errors,
    isNew: !load,
    isThere: !load,
    isForm: true as const,
    /** Binds one field to its input: `<van-field v-bind="form.field('detail')" label="摘要" />`. */
    field<N extends Name>(name: N) {
      bound.add(name)
      const update = (value: Fields[N]) => (record[name] = value)
      const errorMessage = errors[name]
      return { name, 'data-field': name, modelValue: record[name], 'onUpdate:modelValue': update, errorMessage }
    },
    /** What the server has against a part of some field, which it knows by a name of its own. */
    errorOf(part: string) {
      bound.add(part)
      return errors[part as Name]
    },
    /** Fills in what the person would probably choose; alone it needn't be saved. */
    suggest(fields: Partial<Fields>) {
      const isUntouched = !isChanged()
      Object.assign(record, asTyped(fields))
      if (isUntouched) remember()
    },
    /** Fills in a number that is free, and the next one when somebody takes it before this form is saved. */
    async propose<N extends Name>(name: N, next: () => Promise<{ obj: Fields[N] }>) {
      const { obj: value } = await next()
      proposed.set(name, { value, next })
      if (!record[name]) form.suggest({ [name]: value } as unknown as Partial<Fields>)
    },
    /** Whether the field had a proposed number that was free no more, and has got another. */
    async proposeAnew(name: string) {
      const proposal = proposed.get(name)
      if (!proposal || record[name as Name] !== proposal.value) return false
      const { obj: value } = await proposal.next()
      if (value === proposal.value) return false
      Object.assign(proposal, { value })
      record[name as Name] = value
      return true
    },
    save: () => trySaving(sendFirst),
    /** What both have changed, until the person has chosen: `DisputeSheet`, which is part of `RecordForm`, asks. */
    dispute: undefined as Dispute | undefined,
    /** Saves, and goes on with an empty form for the next record. */
    async saveAndGoOn() {
      isGoingOn = true
      await form.save().finally(() => (isGoingOn = false))
    },
  })
  let isGoingOn = false
  const proposed = new Map<string, { value: Fields[Name]; next: () => Promise<{ obj: Fields[Name] }> }>()

  let known = JSON.stringify(record)
  const remember = () => (known = JSON.stringify(record))
  const isChanged = () => JSON.stringify(record) !== known
  /** Inputs hold texts: a number that comes back as one hasn't been touched. */
  const asTyped = (fields: Partial<Fields>) =>
    Object.fromEntries(
      Object.entries(fields).map(([name, value]) => [
        name,
        typeof value === 'number' && blank[name as Name] === '' ? String(value) : value,
      ]),
    ) as Partial<Fields>
  const fieldsOf = (found: Found<Fields>) =>
    asTyped(
      Object.fromEntries(
        Object.entries(blank).map(([name, value]) => [name, found[name as Name] ?? value]),
      ) as Partial<Fields>,
    ) as Fields
  onMounted(remember)
  if (!draftAs) page.holdsUnsaved = () => isChanged() && !isSaving.value

  if (load) {
    ask(load, ({ obj }) => {
      Object.assign(record, fieldsOf(obj))
      remember()
      Object.assign(record, page.corrections)
      form.isThere = true
    })
    page.catchUp = async () => form.isThere && joinOthersChanges(load)
  }

  /** Takes over what others have changed since the form was loaded, and asks where the person has changed it too. */
  async function joinOthersChanges(load: () => Promise<{ obj: Found<Fields> }>, busyText = '加载中...') {
    const before = JSON.parse(known) as Fields
    await whileBusy(busyText, () => ask(load, ({ obj }) => (known = JSON.stringify(fieldsOf(obj)))))
    const [mine, theirs] = [JSON.parse(JSON.stringify(record)), JSON.parse(known)] as [Fields, Fields]
    const { joined, yielding, disputed } = joinChanges({ before, mine, theirs }, { entries, together })
    Object.assign(record, joined)
    if (!disputed.length) return
    const whose = await new Promise<'mine' | 'theirs'>((choose) => {
      form.dispute = { rows: disputedRows(disputed, joined, yielding, entryText), labels, choose }
    })
    form.dispute = undefined
    if (whose === 'theirs') Object.assign(record, yielding)
  }

  /** The contents that were sent without a reply. One of them may have been saved. */
  let unanswered = formId ? [JSON.stringify(blank)] : []
  const isUncertain = (name: string, value: unknown) =>
    unanswered.some((tried) => JSON.stringify(JSON.parse(tried)[name]) !== JSON.stringify(value))

  function savedRecord({ obj }: { msg: string; obj?: unknown }) {
    const id = idName && mayCorrect() && (obj as Record<string, unknown> | null)?.[idName]
    if (!id) return undefined
    if (shownAt) {
      return { takesChanges: false, open: () => replace(shownAt, { teamId: page.query.teamId, [idName]: String(id) }) }
    }
    const changes = Object.entries(record).filter(([name, value]) => isUncertain(name, value))
    const takesChanges = !changes.some(([name]) => fixed.includes(name as Name))
    return {
      takesChanges,
      async open() {
        await replace(page.path, { ...page.query, [idName]: String(id) })
        if (takesChanges) currentPage()!.corrections = Object.fromEntries(changes)
      },
    }
  }

  const {
    save: sendFirst,
    saveAgain,
    isSaving,
  } = useSave(
    (number) => {
      const tried = JSON.stringify(record)
      if (draftAs) keepDraft(number.formId)
      const sent = send({ ...record, ...number })
      sent.then(
        () => {
          known = tried
          unanswered = []
          if (draftAs) forgetDraft()
        },
        (error) => {
          if (!(error instanceof HandledError)) return
          if (error.reason === 'network') unanswered.push(tried)
          if (error.earlier?.meaning === 'change' && unanswered.length === 1) known = unanswered[0]!
          else if (error.earlier && draftAs) forgetDraft()
        },
      )
      return sent
    },
    { ...settings, formId, savedRecord, startsAnew: () => goesOn || isGoingOn },
  )

  /** With the number under which it was last sent: saved unnoticed, it makes no second record the next time either. */
  function keepDraft(number = formId) {
    formId = number
    setValue(page.query.teamId ?? '', draftAs!, { ...record, formId })
  }
  const forgetDraft = () => setValue(page.query.teamId ?? '', draftAs!, null)
  if (draftAs) {
    let hasBegun = false
    watch(
      () => JSON.stringify(record),
      () => {
        hasBegun ||= isChanged()
        if (hasBegun) keepDraft()
      },
    )
  }

  async function trySaving(send: () => Promise<unknown>): Promise<void> {
    try {
      await send()
    } catch (error) {
      if (load && !decides && error instanceof HandledError && error.reason === 'outdated') {
        error.isTold = true
        await joinOthersChanges(load, settings.busyText ?? '保存中...')
        return trySaving(saveAgain)
      }
      if (stack.includes(page) && error instanceof HandledError) {
        if (bound.has(error.field ?? '')) error.isTold = true
        if (await form.proposeAnew(error.field ?? '')) return trySaving(saveAgain)
        const marked = Object.entries(error.mistakes).filter(([name]) => bound.has(name))
        Object.assign(errors, Object.fromEntries(marked))
      }
      throw error
    }
  }
  watch(
    () => ({ ...record }),
    (now, before) => {
      for (const name of Object.keys(errors) as Name[]) {
        if (now[name] !== before[name] || !(name in now)) delete errors[name]
      }
    },
  )
  return form
}
