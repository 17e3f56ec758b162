import { today } from '../../rules/dates'
import type { Database } from '../database'
import { inTransaction } from '../database/inTransaction'
import { logFailure } from '../log'
import { callerAllowance, limitedAs } from './allowance'
import type { Call } from './endpoint'
import { Refusal } from './refusal'

const megabyte = 1_000_000

/**
 * A company's first day may bring 20,000 customers, 10,000 goods, and a year of vouchers and payslips: 40 MB in all. The
 * limit is far above that, and only there to keep the disk from being filled on purpose.
 */
const useAllowance = callerAllowance(
  'text',
  { person: 300 * megabyte, visitor: 20 * megabyte },
  '您今天保存的内容太多了，请明天再试',
)

/** The database hears of what somebody has stored only this often: counting must not slow down each call. */
const countedAtOnce = 200_000
/** Each call leaves traces beside its values, such as rows in indexes. */
const leastStored = 1000

interface Stored {
  uncounted: number
  /** The allowance is used up for today. */
  refusal?: Refusal
}
/** By the names under which callers are limited, of one day. */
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
 * A transaction that writes for the caller. All values handed to the database count towards the caller's daily allowance
 * once they are saved, whether they came with the call or were copied from other records.
 */
export async function writeFor<Result>(call: Call, pool: Database, work: (db: Database) => Promise<Result>) {
  // A company's own programs are nobody. Signing in always works: it is the way out of a demo whose allowance is used up.
  if (!call.userId || call.path.startsWith('/center/login/')) return inTransaction(pool, work)
  const stored = storedBy(limitedAs(call))
  if (stored.refusal) throw stored.refusal
  let bytes = 0
  const result = await inTransaction(pool, (db) => {
    bytes = leastStored
    watchValues(db, (value) => (bytes += Buffer.byteLength(value)))
    return work(db)
  })
  stored.uncounted += bytes
  if (stored.uncounted >= countedAtOnce) {
    const amount = stored.uncounted
    stored.uncounted = 0
    await useAllowance(pool, call, amount).catch((error) => {
      // What the caller has written is saved: this must not make it look as if it were not.
      if (error instanceof Refusal) stored.refusal = error
      else logFailure('stored text could not be counted', error)
    })
  }
  return result
}

/** Tells of each text that is sent to the database through this handle. */
function watchValues({ _: { session } }: Database, tell: (value: string) => void) {
  const prepare = session.prepareQuery.bind(session)
  session.prepareQuery = ((query, ...others) => {
    for (const value of query.params) if (typeof value === 'string') tell(value)
    return prepare(query, ...others)
  }) as typeof prepare
}
