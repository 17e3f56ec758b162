import { watch } from 'vue'
import { useFrame } from '../../shell/page'
import type { FormContent } from './formContent'
import type { UnansweredAttempts } from './formIds'
import { getValue, setValue } from '../localstore'

/** A draft on the device: the form's fields, and the unanswered attempts to save them. */
type StoredDraft<Fields> = Partial<Fields> & Partial<UnansweredAttempts> & { formId?: string }

/** Opens the draft of a form: the device stores whatever the person types, until the form has been saved. */
export function useFormDraft<Fields extends object>(name: string) {
  const teamId = useFrame().page.query.teamId ?? ''
  const {
    sentAs = {},
    // Older versions of the app didn't store what the form contained at an unanswered attempt to save it. `{}` stands for
    // this unknown content: every field then counts as changed since the attempt.
    tries = Object.keys(sentAs).length ? ['{}'] : [],
    // Older versions of the app stored a `formId` among the fields of a draft: leave it out.
    formId: _,
    ...begun
  } = getValue<StoredDraft<Fields> | null>(teamId, name) ?? ({} as StoredDraft<Fields>)

  return {
    begun: begun as Partial<Fields>,
    isReady: Object.keys(begun).length > 0,
    unanswered: { sentAs, tries },
    keep: (record: Fields, unanswered: UnansweredAttempts) => setValue(teamId, name, { ...record, ...unanswered }),
    /**
     * Whether the device stores exactly this content. It doesn't if its storage is full, or if the form is open in
     * another window, which has stored its own content.
     */
    holds(record: Fields) {
      const stored = getValue<StoredDraft<Fields>>(teamId, name)
      const isStored = ([field, value]: [string, unknown]) =>
        JSON.stringify(stored?.[field as keyof Fields]) === JSON.stringify(value)
      return Object.entries(record).every(isStored)
    },
    forget: () => setValue(teamId, name, null),
  }
}

/** Calls `keep` whenever the content changes, once the person has begun to fill in the form. */
export function storeDraftOnChange({ inText, isChanged }: FormContent<object>, keep: () => void) {
  let hasBegun = false
  watch(inText, () => {
    hasBegun ||= isChanged()
    if (hasBegun) keep()
  })
}
