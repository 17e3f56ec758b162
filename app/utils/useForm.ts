import { onMounted, reactive, watch } from 'vue'
import { useFrame } from '../shell/page'
import { stack } from '../shell/stack'
import { useAsking } from './asking'
import { getValue, setValue } from './localstore'
import { HandledError } from './request'
import { useSave, type SaveSettings } from './useSave'

interface Settings<Fields, Reply> extends Omit<SaveSettings<Reply>, 'startsAnew'> {
  /** Gives the record to change. Left out for a new one. */
  load?: '' | false | (() => Promise<{ obj: { [Name in keyof Fields]?: Fields[Name] | null } }>)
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
 * something unsaved is asked first.
 */
export function useForm<Fields extends object, Sent extends Promise<{ msg: string }>>(
  blank: Fields,
  send: (record: Fields & { formId: string }) => Sent,
  { load, goesOn, draftAs, ...settings }: Settings<Fields, Awaited<Sent>> = {},
) {
  type Name = keyof Fields & string
  const { page } = useFrame()
  const draft = draftAs ? getValue<Partial<Fields> | null>(page.query.teamId ?? '', draftAs) : undefined
  if (draft) load = undefined
  const record = reactive({ ...blank, ...draft }) as Fields
  const errors = reactive({}) as Partial<Record<Name, string>>
  const bound = new Set<string>()

  const { asked: form, ask } = useAsking({
    record,
    errors,
    isNew: !load,
    isThere: !load,
    /** Binds one field to its input: `<van-field v-bind="form.field('detail')" label="摘要" />`. */
    field<N extends Name>(name: N) {
      bound.add(name)
      const update = (value: Fields[N]) => (record[name] = value)
      return { name, modelValue: record[name], 'onUpdate:modelValue': update, errorMessage: errors[name] }
    },
    /** What the server has against a part of some field, which it knows by a name of its own. */
    errorOf(part: string) {
      bound.add(part)
      return errors[part as Name]
    },
    /** Fills in what the person would probably choose; alone it needn't be saved. */
    suggest(fields: Partial<Fields>) {
      const isUntouched = !isChanged()
      Object.assign(record, fields)
      if (isUntouched) remember()
    },
    save,
    /** Saves, and goes on with an empty form for the next record. */
    async saveAndGoOn() {
      isGoingOn = true
      await save().finally(() => (isGoingOn = false))
    },
  })
  let isGoingOn = false

  let known = JSON.stringify(record)
  const remember = () => (known = JSON.stringify(record))
  const isChanged = () => JSON.stringify(record) !== known
  onMounted(remember)
  if (!draftAs) page.holdsUnsaved = () => isChanged() && !isSaving.value

  if (load) {
    ask(load, ({ obj }) => {
      for (const name of Object.keys(blank) as Name[]) record[name] = obj[name] ?? blank[name]
      remember()
      form.isThere = true
    })
  }

  const { save: sendOnce, isSaving } = useSave(
    (form) => {
      const sent = send({ ...record, ...form })
      sent.then(remember, () => undefined)
      if (draftAs) sent.then(() => keepDraft(null)).catch(() => undefined)
      return sent
    },
    { ...settings, startsAnew: () => goesOn || isGoingOn },
  )

  const keepDraft = (draft: Fields | null) => setValue(page.query.teamId ?? '', draftAs!, draft)
  if (draftAs) {
    let hasBegun = false
    watch(
      () => JSON.stringify(record),
      () => {
        hasBegun ||= isChanged()
        if (hasBegun) keepDraft(record)
      },
    )
  }

  async function save() {
    try {
      await sendOnce()
    } catch (error) {
      const isShown = stack.includes(page)
      if (isShown && error instanceof HandledError && error.field && bound.has(error.field)) {
        error.isTold = true
        errors[error.field as Name] = error.message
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
