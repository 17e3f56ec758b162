const newId = () => crypto.getRandomValues(new Uint32Array(4)).join('-')

/** Unanswered attempts to save: the server may have saved them or not. The device stores them with the input. */
export interface UnansweredAttempts {
  /** The `formId` of each attempt, by the record or day that was being saved; see `about` below. */
  sentAs: Record<string, string>
  /** The form's content at each attempt, as JSON. */
  tries: readonly string[]
}

/**
 * Ids by which the server recognizes repeated requests. Each attempt to save has the same `formId` until a reply
 * arrives, so that nothing is saved twice after a lost reply. If the same form or dialog can save several records or
 * days, `about` says which one (its id or date): each has a `formId` of its own.
 */
export function formIds({ sentAs, tries = [] }: Partial<UnansweredAttempts> = {}) {
  const unanswered: UnansweredAttempts = { sentAs: { ...sentAs }, tries }
  let timesOpened = 0
  return {
    unanswered,
    /** The id to send, such as "12-34-56-78/2". The number after the slash changes when the dialog opens again. */
    of: (about: string) => `${(unanswered.sentAs[about] ??= newId())}/${timesOpened}`,
    /** Call this once a reply has shown whether the attempts were saved. */
    release(about: string) {
      delete unanswered.sentAs[about]
      unanswered.tries = []
    },
    /**
     * Call this when a dialog opens again. If an earlier reply was lost, the person is then asked whether they are
     * repeating that attempt.
     */
    reopen: () => void timesOpened++,
    /** Returns what a dialog stores with its input, for `resume`. */
    inDialog: () => ({ sentAs: unanswered.sentAs, timesOpened }),
    /** Call this when a dialog gets back its stored input: another attempt to save it then counts as a repeat. */
    resume(stored: { sentAs: UnansweredAttempts['sentAs']; timesOpened: number }) {
      Object.assign(unanswered.sentAs, stored.sentAs)
      timesOpened = stored.timesOpened
    },
  }
}
