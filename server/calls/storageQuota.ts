import { today } from '../../rules/dates'
import type { Database } from '../database'
import { inTransaction } from '../database/inTransaction'
import { logFailure } from '../log'
import { addToTotal, allowancesOf } from './allowance'
import type { Call } from './call'
import type { InDatabase } from './queues'
import { refuse } from './refusal'

const megabyte = 1_000_000

/**
 * Bytes that a person, or the demo's visitors at one IP address, may save in a day. A company's first day may bring 340
 * MB, if 20,000 customers, 10,000 goods, and a year of vouchers and payslips are saved one by one. The limit only keeps
 * people from filling the disk on purpose.
 */
const mostBytes = { person: 400 * megabyte, visitor: 20 * megabyte }

/** True for calls that show something: their names begin with "get". */
export const isReadingCall = ({ path }: Pick<Call, 'path'>) => /\/get\w+$/.test(path)

/**
 * Calls by which the app looks up a position, or logs that somebody has opened a page or a file. People should still be
 * able to do so when their allowance for saving is used up.
 */
const furtherReadingCalls = ['/map/lookAt', '/center/userAccessLog/create', '/filing/file/addLog']

/**
 * Bytes counted for each call besides its values. Even the smallest record takes space, also in indexes, and makes the
 * lists longer that everybody loads.
 */
const leastStored = {
  saving: 10_000,
  /**
   * For calls that show a record. Some of them also write: opening a notice marks it as read. They have an allowance of
   * their own, so that people can still read when the one for saving is used up.
   */
  reading: 1000,
}

/**
 * Bytes counted for each row that a call adds or changes, except for the first ten. Otherwise, a visitor could copy a
 * large project until its team had hundreds of thousands of tasks, or fill the disk by renaming the unit of all goods
 * again and again.
 */
const furtherRow = 1000

/**
 * Bytes that a process counts in its memory before it adds them to the daily total in the database. Updating that total
 * with every call would slow all calls down.
 */
const addedAtOnce = 200_000

interface Stored {
  /** Today's total in the database when this process last added to it. Other processes add to it, too. */
  total: number
  /** Bytes since then. */
  uncounted: number
}
/** Today's use by kind of call and `who` of `allowancesOf`, such as "saving 100001". */
const storedToday = new Map<string, Stored>()
let countedDay = ''

function storedBy(name: string) {
  if (countedDay !== today()) storedToday.clear()
  countedDay = today()
  const stored = storedToday.get(name) ?? { total: 0, uncounted: 0 }
  storedToday.set(name, stored)
  return stored
}

/**
 * Returns a function that runs steps of this call, each in a transaction, and refuses them if the caller's daily
 * allowance is used up. All values sent to the database count, even those copied from other records. Refused work
 * counts, too: it makes the embedded database's files grow, although nothing is saved.
 */
export function writerWithinAllowance(call: Call, pool: Database): InDatabase {
  // Without a user id, only external programs store anything, and they have no limit. Signing in must always work:
  // otherwise, visitors who have used up the allowance of a demo couldn't switch to an account of their own.
  if (!call.userId || call.path.startsWith('/center/login/')) return (step) => inTransaction(pool, step)
  const kind = isReadingCall(call) || furtherReadingCalls.includes(call.path) ? 'reading' : 'saving'
  const allowances = allowancesOf(call, mostBytes)
  // All steps together count as one call: a backup takes thousands, and would use up the allowance otherwise.
  let bytes = 0
  let rows = 0
  let counted = 0
  const uncountedBytes = () => bytes + furtherRow * Math.max(0, rows - 10) - counted
  const requireAllowance = () => {
    for (const { who, most } of allowances) {
      const { total, uncounted } = storedBy(`${kind} ${who}`)
      if (total + uncounted + uncountedBytes() > most) refuse('今天保存的内容太多了，请明天再试')
    }
  }
  return async (step) => {
    try {
      return await inTransaction(pool, async (db) => {
        // This check is inside the transaction, because the caller's other calls may use up the allowance while this
        // one waits for the database.
        requireAllowance()
        bytes ||= leastStored[kind]
        watchWriting(db, (sent, written) => {
          bytes += sent
          rows += written
        })
        const result = await step(db)
        requireAllowance()
        return result
      })
    } finally {
      const added = uncountedBytes()
      counted += added
      for (const { who } of allowances) await countStored(pool, kind, who, added)
    }
  }
}

async function countStored(pool: Database, kind: string, who: string, bytes: number) {
  const stored = storedBy(`${kind} ${who}`)
  stored.uncounted += bytes
  if (stored.uncounted < addedAtOnce) return
  const added = stored.uncounted
  stored.total += added
  stored.uncounted = 0
  // The call has already ended, so that a failure here must not change its reply.
  await addToTotal(pool, kind, who, added).then(
    (total) => (stored.total = Math.max(stored.total, total)),
    (error) => logFailure('daily allowance not counted', error),
  )
}

/** Tells `count` how many bytes of text each statement through this handle sends, and how many rows it writes. */
function watchWriting({ _: { session } }: Database, count: (bytes: number, rows: number) => void) {
  const prepare = session.prepareQuery.bind(session)
  session.prepareQuery = ((query, ...others) => {
    for (const value of query.params) if (typeof value === 'string') count(Buffer.byteLength(value), 0)
    const prepared = prepare(query, ...others)
    if (/^(insert|update) /.test(query.sql)) {
      const execute = prepared.execute.bind(prepared)
      prepared.execute = async (...given) => {
        const result = await execute(...given)
        // With `returning`, the result is a list of rows.
        const { length, rowCount } = result as { length?: number; rowCount?: number }
        count(0, length ?? rowCount ?? 0)
        return result
      }
    }
    return prepared
  }) as typeof prepare
}
