const newNumber = () => crypto.getRandomValues(new Uint32Array(4)).join('-')

/**
 * The server knows by its number what a person has done already, so that nothing is done twice when a reply is lost on its
 * way. One number stands for one thing that somebody means to do, however often it is sent, until a reply tells what has
 * become of it. `about` names what it is done to, where the same form or dialog serves several records or days.
 */
export function formNumbers(unanswered: Readonly<Record<string, string>> = {}) {
  const numbers = { ...unanswered }
  let timesOpened = 0
  return {
    numbers,
    /** As `formId` in what is sent: behind the number stands how often its dialog was opened. */
    of: (about: string) => `${(numbers[about] ??= newNumber())}/${timesOpened}`,
    /** Whether what was done may be so already. */
    isUnanswered: (about = '') => about in numbers,
    settle: (about: string) => void delete numbers[about],
    /** Who fills in a dialog again after a lost reply may mean the same thing or another: the server has them asked. */
    openAnew: () => void timesOpened++,
  }
}
