const newId = () => crypto.getRandomValues(new Uint32Array(4)).join('-')

/**
 * The server knows by its `formId` what a person has done already, so that nothing is done twice when a reply is lost on its
 * way. One id stands for one thing that somebody means to do, however often it is sent, until a reply tells what has
 * become of it. `about` names what it is done to, where the same form or dialog serves several records or days.
 */
export function formIds(kept: Readonly<Record<string, string>> = {}) {
  const unanswered = { ...kept }
  let timesBegun = 0
  return {
    unanswered,
    /** Behind the id stands how often its dialog was begun anew. */
    of: (about: string) => `${(unanswered[about] ??= newId())}/${timesBegun}`,
    release: (about: string) => void delete unanswered[about],
    /** Who fills in a dialog again after a lost reply may mean the same thing or another: the server has them asked. */
    reopen: () => void timesBegun++,
  }
}
