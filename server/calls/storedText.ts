import { today } from '../../rules/dates'
import type { Database } from '../database'
import { inTransaction } from '../database/inTransaction'
import { callerLimiter, allowanceKey } from './allowance'
import type { Call } from './endpoint'
import { Refusal } from './refusal'

const megabyte = 1_000_000

/**
 * Bytes that a person, or the demo's visitors at one IP address, may save in a day. A company's first day may bring 40
 * MB: 20,000 customers, 10,000 goods, and a year of vouchers and payslips. The limit is far above that, and only keeps
 * people from filling the disk on purpose.
 */
const most = { person: 300 * megabyte, visitor: 20 * megabyte }
const allowance = (kind: string) => callerLimiter(kind, most, '您今天保存的内容太多了，请明天再试')
const useAllowance = {
  text: allowance('text'),
  /**
   * For calls that show a record. Some of them also write: opening a notice marks it as read. Because they have an
   * allowance of their own, people can still read when `text`, the one for all other calls, is used up.
   */
  reading: allowance('reading'),
}

/** True for calls that show something: their names begin with "get". */
export const isReadingCall = ({ path }: Pick<Call, 'path'>) => /\/get\w+$/.test(path)

/**
 * Bytes that a caller can store before they are added to the caller's daily total in the database. Updating that total
 * with every call would slow all calls down.
 */
const countedAtOnce = 200_000
/** Bytes that each call counts besides its values: even the smallest row takes space, also in indexes. */
const leastStored = 1000

interface Stored {
  uncounted: number
  /** Set when the allowance is used up for today. */
  refusal?: Refusal
}
/**
 * Bytes that callers have stored today. A key such as "text 100001" consists of the kind of call and the result of
 * `allowanceKey`.
 */
const storedToday = new Map<string, Stored>()
let countedDay = ''

function storedBy(name: string) {
  if (countedDay !== today()) storedToday.clear()
  countedDay = today()
  const stored = storedToday.get(name) ?? { uncounted: 0 }
  storedToday.set(name, stored)
  return stored
}

/**
 * Runs `work` in a transaction, and refuses it if the caller's daily allowance is used up. All values sent to the
 * database count, even those copied from other records.
 */
export async function writeWithinAllowance<Result>(
  call: Call,
  pool: Database,
  work: (db: Database) => Promise<Result>,
) {
  // Without a user id, only external programs store anything, and they have no limit. Signing in must always work:
  // otherwise, visitors who have used up the allowance of a demo couldn't switch to an account of their own.
  if (!call.userId || call.path.startsWith('/center/login/')) return inTransaction(pool, work)
  const kind = isReadingCall(call) ? 'reading' : 'text'
  const stored = storedBy(`${kind} ${allowanceKey(call)}`)
  let bytes = 0
  let counted = 0
  const result = await inTransaction(pool, async (db) => {
    // Refuses the call if the caller has used up today's allowance. The check is inside the transaction, because the
    // caller's other calls may use it up while this one waits for the database.
    if (stored.refusal) throw stored.refusal
    bytes = leastStored
    counted = 0
    watchValues(db, (value) => (bytes += Buffer.byteLength(value)))
    const result = await work(db)
    if (stored.uncounted + bytes >= countedAtOnce) {
      counted = stored.uncounted + bytes
      await useAllowance[kind](db, call, counted).catch((error) => {
        if (error instanceof Refusal) stored.refusal = error
        throw error
      })
    }
    return result
  })
  stored.uncounted += bytes - counted
  return result
}

/** Calls `count` with each text that is sent to the database through this handle. */
function watchValues({ _: { session } }: Database, count: (value: string) => void) {
  const prepare = session.prepareQuery.bind(session)
  session.prepareQuery = ((query, ...others) => {
    for (const value of query.params) if (typeof value === 'string') count(value)
    return prepare(query, ...others)
  }) as typeof prepare
}
