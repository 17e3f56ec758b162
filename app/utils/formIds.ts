const newId = () => crypto.getRandomValues(new Uint32Array(4)).join('-')

/**
 * Ids for what a person does on a page. Each attempt is sent with the same `formId` until a reply arrives, so that the
 * server recognizes repeats after a lost reply. `about` names the record or day concerned, if a form or dialog serves
 * several.
 */
export function formIds(stored: Readonly<Record<string, string>> = {}) {
  const unanswered = { ...stored }
  let timesOpened = 0
  return {
    unanswered,
    /** "12-34-56-78/2": the id, then a counter that changes when the dialog opens again. */
    of: (about: string) => `${(unanswered[about] ??= newId())}/${timesOpened}`,
    release: (about: string) => void delete unanswered[about],
    /** Call this when a dialog opens again: after a lost reply, the person is then asked whether this is a repeat. */
    reopen: () => void timesOpened++,
  }
}
