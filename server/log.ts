/** After logging a failure, the server only counts its repeats for this many milliseconds. */
const pause = 10 * 60_000

/** Failures logged within the last minutes, with the number of repeats since. */
const repeats = new Map<string, number>()

/**
 * Logs what failed, why and where, but nothing that people have written. A failure that repeats, such as every call
 * without a database, is logged once and then counted.
 */
export function logFailure(what: string, error: unknown) {
  const reason = reasonOf(error)
  const entry = `${reason}${placesOf(error)}`
  const times = repeats.get(entry)
  if (times !== undefined) return void repeats.set(entry, times + 1)
  console.error(`${what}: ${entry}`)
  countRepeats(entry, reason)
}

function countRepeats(entry: string, reason: string) {
  repeats.set(entry, 0)
  const logCount = () => {
    const times = repeats.get(entry)
    repeats.delete(entry)
    if (!times) return
    console.error(`${times} more times in ${pause / 60_000} minutes: ${reason}`)
    countRepeats(entry, reason)
  }
  setTimeout(logCount, pause).unref()
}

interface Reason {
  name?: string
  message?: string
  code?: string | number
  cause?: Reason
}

/** Prefers the database's error, in `cause`: Drizzle's message would quote all values of the query. */
function reasonOf(error: unknown) {
  const { name, message = String(error), code }: Reason = (error as Reason | undefined)?.cause ?? error ?? {}
  return [withoutValues(message, code) || name, code && `(${code})`].filter(Boolean).join(' ')
}

/** Removes quoted values, because people may have typed them. Quoted names of variables, files and tables stay. */
const withoutValues = (message: string, code: string | number = '') =>
  message
    // PostgreSQL's codes for invalid values begin with 22. Its message then quotes the value, which may contain quotes
    // itself: everything up to the last quote is removed.
    .replace(/^22.../.test(String(code)) ? /".*"/s : /(?<!\w)(["'`])(?![a-z_/.][\w/.-]*\1).*?\1/gis, '"…"')
    .slice(0, 500)

/** The lines of the stack trace that are in this program. */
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
