import { watch } from 'vue'
import { useFrame } from '../shell/page'
import type { FormContent } from './formContent'
import { getValue, setValue } from './localstore'

/** What was typed, beside the ids under which it was sent without a reply. */
type Kept<Fields> = Partial<Fields> & { sentAs?: Record<string, string>; formId?: string }

/**
 * The device keeps, letter by letter, what is typed into a form. It is there again the next time, whatever happened
 * meanwhile, until it has been saved.
 */
export function openDraft<Fields extends object>(name: string) {
  const teamId = useFrame().page.query.teamId ?? ''
  // Former drafts have one id, whatever they were sent for.
  const { sentAs = {}, formId: _, ...begun } = getValue<Kept<Fields> | null>(teamId, name) ?? ({} as Kept<Fields>)

  return {
    begun: begun as Partial<Fields>,
    isThere: Object.keys(begun).length > 0,
    ids: sentAs,
    keep: (record: Fields, sentAs: Record<string, string>) => setValue(teamId, name, { ...record, sentAs }),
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
