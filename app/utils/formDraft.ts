import { watch } from 'vue'
import { useFrame } from '../shell/page'
import type { FormContent } from './formContent'
import { getStoredValue, setStoredValue } from './localstore'

/** Attempts to send the draft that got no reply. */
interface Unanswered {
  /** The `formId` of each attempt, by the record that it concerned; see formIds.ts. */
  sentAs: Readonly<Record<string, string>>
  /** The form's content at each attempt, as JSON. */
  tries: readonly string[]
}

/** The form's fields, and the attempts to send them that got no reply. */
type StoredDraft<Fields> = Partial<Fields> & Partial<Unanswered> & { formId?: string }

/** Opens the draft of a form: the device stores whatever the person types, until the form has been saved. */
export function openDraft<Fields extends object>(name: string) {
  const teamId = useFrame().page.query.teamId ?? ''
  // Drafts stored by older versions of the app have a single `formId`, which isn't a field of the form.
  const {
    sentAs = {},
    tries,
    formId: _,
    ...begun
  } = getStoredValue<StoredDraft<Fields> | null>(teamId, name) ?? ({} as StoredDraft<Fields>)
  const wasSent = Object.keys(sentAs).length > 0

  return {
    begun: begun as Partial<Fields>,
    isReady: Object.keys(begun).length > 0,
    ids: sentAs,
    /**
     * Drafts stored by older versions of the app don't say what was sent: every field then counts as changed since the
     * last attempt.
     */
    tries: tries ?? (wasSent ? ['{}'] : []),
    keep: (record: Fields, unanswered: Unanswered) => setStoredValue(teamId, name, { ...record, ...unanswered }),
    forget: () => setStoredValue(teamId, name, null),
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
