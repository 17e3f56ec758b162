/** How long the same failure is only counted after it was told. */
const pause = 10 * 60_000

/** What was told within the last minutes, and how often it has happened since. */
const repeats = new Map<string, number>()

/**
 * Writes for those who run this server what failed, why and where, but nothing that people have written. What goes on
 * failing, such as every call while the database is away, is told once and then counted.
 */
export function logFailure(what: string, error: unknown) {
  const reason = reasonOf(error)
  const told = `${reason}${placesOf(error)}`
  const times = repeats.get(told)
  if (times !== undefined) return void repeats.set(told, times + 1)
  console.error(`${what}: ${told}`)
  countRepeats(told, reason)
}

function countRepeats(told: string, reason: string) {
  repeats.set(told, 0)
  const tellCount = () => {
    const times = repeats.get(told)
    repeats.delete(told)
    if (!times) return
    console.error(`${times} more times in ${pause / 60_000} minutes: ${reason}`)
    countRepeats(told, reason)
  }
  setTimeout(tellCount, pause).unref()
}

interface Reason {
  name?: string
  message?: string
  code?: string | number
  cause?: Reason
}

/** A failed query's own message holds all that was to be written; the database's, in `cause`, says what was wrong. */
function reasonOf(error: unknown) {
  const { name, message = String(error), code }: Reason = (error as Reason | undefined)?.cause ?? error ?? {}
  return [withoutValues(message, code) || name, code && `(${code})`].filter(Boolean).join(' ')
}

/** Messages quote what they are about: names of the program and of its tables, but also what somebody has typed. */
const withoutValues = (message: string, code: string | number = '') =>
  message
    // PostgreSQL's class of values that it can't take.
    .replace(/^22.../.test(String(code)) ? /".*"/s : /(?<!\w)(["'`])(?![a-z_/.][\w/.-]*\1).*?\1/gis, '"…"')
    .slice(0, 500)

/** Where in this program it happened. */
function placesOf(error: unknown) {
  const { stack = '', message = '' } = error instanceof Error ? error : {}
  return stack
    .replace(message, '')
    .split('\n')
    .filter((line) => line.startsWith('    at ') && !/node_modules|node:/.test(line))
    .slice(0, 5)
    .map((line) => `\n${line.replace(`file://${process.cwd()}/`, '')}`)
    .join('')
}
