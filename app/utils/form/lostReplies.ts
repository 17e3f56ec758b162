import { HandledError } from '../../shell/handledError'
import { currentPage, replace, type Query } from '../../shell/stack'
import type { StackedPage } from '../../shell/stackedPage'
import { earlierInput } from '../../shell/storedInput'
import type { FormContent } from './formContent'
import type { UnansweredAttempts } from './formIds'

export interface LostReplySettings<Fields> {
  /** Changes to the page's query when the form reopens with the saved record. `{ type: undefined }` removes `type`. */
  savedQuery?: Query
  /**
   * Page that opens to show a saved record; by default, the form. Records that the server has stored as drafts
   * (`ifDraft`) always open in the form.
   */
  shownAt?: string
  /** Whether the person may edit the record that they have just created. */
  mayCorrect?: () => boolean
  /** Fields that can't be changed after the first save. */
  fixed?: (keyof Fields)[]
}

/** Link to a record that was saved although the reply was lost. */
export interface SavedRecordLink {
  /** Whether `open` shows the record in its form, with the edits that the person has made since sending it. */
  takesChanges: boolean
  open(): unknown
}

/**
 * Handles forms that the person goes on editing after the reply to a save was lost. If the record was saved after all,
 * `savedRecord` returns a link that opens it, if possible together with the later edits.
 */
export function useLostReplies<Fields extends object>(
  page: StackedPage,
  content: FormContent<Fields>,
  unanswered: UnansweredAttempts,
  idName: string | undefined,
  { savedQuery, shownAt, mayCorrect = () => true, fixed = [] }: LostReplySettings<Fields> = {},
) {
  /** Whether a field has changed since any unanswered attempt: the server may have saved an older value. */
  const mayBeUnsaved = (name: string, value: unknown) =>
    unanswered.tries.some((tried) => JSON.stringify(JSON.parse(tried)[name]) !== JSON.stringify(value))

  function savedRecord({ obj }: { msg: string; obj?: unknown }): SavedRecordLink | undefined {
    const saved = (obj ?? {}) as Record<string, unknown>
    const id = idName && mayCorrect() && saved[idName]
    if (!id) return undefined
    if (shownAt && saved.ifDraft !== 'Y') {
      return { takesChanges: false, open: () => replace(shownAt, { teamId: page.query.teamId, [idName]: String(id) }) }
    }
    const changes = Object.entries(content.record).filter(([name, value]) => mayBeUnsaved(name, value))
    const takesChanges = !changes.some(([name]) => fixed.includes(name as keyof Fields))
    return {
      takesChanges,
      async open() {
        await replace(page.path, { ...page.query, ...savedQuery, [idName]: String(id) })
        if (takesChanges) earlierInput[currentPage()!.inputKey] = { record: Object.fromEntries(changes) }
      },
    }
  }
  return {
    savedRecord,
    /** Remembers the content that is being sent, until a reply shows whether the server has saved it. */
    watchSending(sending: Promise<unknown>) {
      const tried = content.inText()
      const before = unanswered.tries
      // Remember the attempt before the reply arrives: the app may be closed first.
      if (!before.includes(tried)) unanswered.tries = [...before, tried]
      sending.then(
        () => (content.known = tried),
        (error) => {
          if (!(error instanceof HandledError)) return
          if (error.reason !== 'network') unanswered.tries = before
          // The only earlier attempt was saved, so others' changes are merged from there. Of several attempts, the page
          // can't tell which one was saved.
          if (error.earlier?.meaning === 'change' && before.length === 1) content.known = before[0]!
        },
      )
    },
  }
}
