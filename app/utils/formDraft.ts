import { watch } from 'vue'
import { useFrame } from '../shell/page'
import type { FormContent } from './formContent'
import { getValue, setValue } from './localstore'

/** Requests with this draft that got no reply. */
interface Unanswered {
  /** The `formId` of each request, by the record that it was about; see formIds.ts. */
  sentAs: Readonly<Record<string, string>>
  /** The form's content in each request, as JSON. */
  tries: readonly string[]
}

/** The form's fields, and its requests that got no reply. */
type StoredDraft<Fields> = Partial<Fields> & Partial<Unanswered> & { formId?: string }

/** Opens a form's draft: the device stores whatever is typed, until the form has been saved. */
export function openDraft<Fields extends object>(name: string) {
  const teamId = useFrame().page.query.teamId ?? ''
  // Drafts of older versions have a single `formId`, which isn't a field of the form.
  const {
    sentAs = {},
    tries,
    formId: _,
    ...begun
  } = getValue<StoredDraft<Fields> | null>(teamId, name) ?? ({} as StoredDraft<Fields>)
  const wasSent = Object.keys(sentAs).length > 0

  return {
    begun: begun as Partial<Fields>,
    isReady: Object.keys(begun).length > 0,
    ids: sentAs,
    /** Drafts of older versions don't say what was sent: every field then counts as changed since. */
    tries: tries ?? (wasSent ? ['{}'] : []),
    keep: (record: Fields, unanswered: Unanswered) => setValue(teamId, name, { ...record, ...unanswered }),
    forget: () => setValue(teamId, name, null),
  }
}

/** Calls `keep` with each change, from the person's first one on. */
export function saveOnChange({ inText, isChanged }: FormContent<object>, keep: () => void) {
  let hasBegun = false
  watch(inText, () => {
    hasBegun ||= isChanged()
    if (hasBegun) keep()
  })
}
