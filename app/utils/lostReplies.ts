import { currentPage, replace, type Query, type StackedPage } from '../shell/stack'
import type { FormContent } from './formContent'
import { HandledError } from './request'

export interface CorrectionSettings<Fields> {
  /** What else that query says otherwise than for a new record, such as for a copy of another one. */
  savedQuery?: Query
  /** The page that shows what was sent off for good, such as an application. A draft, as its reply says, can be changed. */
  shownAt?: string
  /** Whether the person may change what they have just created. */
  mayCorrect?: () => boolean
  /** Fields that stay as they were first saved. */
  fixed?: (keyof Fields)[]
}

/** A record that was saved unnoticed. */
export interface SavedRecord {
  /** Whether the form that opens holds what was changed since. */
  takesChanges: boolean
  open(): unknown
}

/**
 * Who sends a form and hears nothing may correct it before the next try. When it turns out that the first had been saved,
 * the page opens that record instead, with the corrections in its form.
 */
export function useLostReplies<Fields extends object>(
  page: StackedPage,
  content: FormContent<Fields>,
  idName: string | undefined,
  { savedQuery, shownAt, mayCorrect = () => true, fixed = [] }: CorrectionSettings<Fields> = {},
  formerTries: readonly string[] = [],
) {
  /** The form's content at each try without a reply, as JSON. One of them may have been saved. */
  let unanswered = formerTries
  const isUncertain = (name: string, value: unknown) =>
    unanswered.some((tried) => JSON.stringify(JSON.parse(tried)[name]) !== JSON.stringify(value))

  function savedRecord({ obj }: { msg: string; obj?: unknown }): SavedRecord | undefined {
    const saved = (obj ?? {}) as Record<string, unknown>
    const id = idName && mayCorrect() && saved[idName]
    if (!id) return undefined
    if (shownAt && saved.ifDraft !== 'Y') {
      return { takesChanges: false, open: () => replace(shownAt, { teamId: page.query.teamId, [idName]: String(id) }) }
    }
    const changes = Object.entries(content.record).filter(([name, value]) => isUncertain(name, value))
    const takesChanges = !changes.some(([name]) => fixed.includes(name as keyof Fields))
    return {
      takesChanges,
      async open() {
        await replace(page.path, { ...page.query, ...savedQuery, [idName]: String(id) })
        if (takesChanges) currentPage()!.corrections = Object.fromEntries(changes)
      },
    }
  }
  return {
    savedRecord,
    tries: () => unanswered,
    /** Learns from how the sending ends what the server has. */
    watchSending(sending: Promise<unknown>) {
      const tried = content.inText()
      const before = unanswered
      // Already now: the app may be closed before the sending ends.
      if (!before.includes(tried)) unanswered = [...before, tried]
      const answered = () => {
        content.known = tried
        unanswered = []
      }
      sending.then(answered, (error) => {
        if (!(error instanceof HandledError)) return
        if (error.reason !== 'network') unanswered = before
        if (error.earlier?.meaning === 'change' && unanswered.length === 1) content.known = unanswered[0]!
      })
    },
  }
}
