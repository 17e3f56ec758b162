const newId = () => crypto.getRandomValues(new Uint32Array(4)).join('-')

/**
 * Ids by which the server recognizes repeated requests. Each attempt to save has the same `formId` until a reply
 * arrives, so that nothing is saved twice after a lost reply. If the same form or dialog can save several records or
 * days, `about` says which one (its id or date): each has a `formId` of its own.
 */
export function formIds(stored: Readonly<Record<string, string>> = {}) {
  const unanswered = { ...stored }
  let timesOpened = 0
  return {
    unanswered,
    /** The id to send, such as "12-34-56-78/2". The number after the slash changes when the dialog opens again. */
    of: (about: string) => `${(unanswered[about] ??= newId())}/${timesOpened}`,
    release: (about: string) => void delete unanswered[about],
    /**
     * Call this when a dialog opens again. If an earlier reply was lost, the person is then asked whether they are
     * repeating that attempt.
     */
    reopen: () => void timesOpened++,
  }
}
