import { watch } from 'vue'
import { useFrame } from '../shell/page'
import type { FormContent } from './formContent'
import { getValue, setValue } from './localstore'

/** Each try to send the draft whose reply never came. */
interface Unanswered {
  /** The ids under which it was sent. */
  sentAs: Readonly<Record<string, string>>
  /** The form's content at each of these tries, as JSON. */
  tries: readonly string[]
}

/** The form's fields, and the tries to send them that got no reply. */
type Kept<Fields> = Partial<Fields> & Partial<Unanswered> & { formId?: string }

/**
 * The device keeps, letter by letter, what is typed into a form. It is there again the next time, whatever happened
 * meanwhile, until it has been saved.
 */
export function openDraft<Fields extends object>(name: string) {
  const teamId = useFrame().page.query.teamId ?? ''
  // Former drafts have one id, whatever they were sent for.
  const {
    sentAs = {},
    tries,
    formId: _,
    ...begun
  } = getValue<Kept<Fields> | null>(teamId, name) ?? ({} as Kept<Fields>)
  const wasSent = Object.keys(sentAs).length > 0

  return {
    begun: begun as Partial<Fields>,
    isReady: Object.keys(begun).length > 0,
    ids: sentAs,
    /** Former drafts don't tell what was sent: everything in them may be a later change. */
    tries: tries ?? (wasSent ? ['{}'] : []),
    keep: (record: Fields, unanswered: Unanswered) => setValue(teamId, name, { ...record, ...unanswered }),
    forget: () => setValue(teamId, name, null),
  }
}

/** Keeps each change from the first one on. */
export function keepChanges({ inText, isChanged }: FormContent<object>, keep: () => void) {
  let hasBegun = false
  watch(inText, () => {
    hasBegun ||= isChanged()
    if (hasBegun) keep()
  })
}
