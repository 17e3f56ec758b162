import { today } from '../../rules/dates'
import type { Database } from '../database'
import { inTransaction } from '../database/inTransaction'
import { callerAllowance, limitedAs } from './allowance'
import type { Call } from './endpoint'
import { Refusal } from './refusal'

const megabyte = 1_000_000

/**
 * A company's first day may bring 20,000 customers, 10,000 goods, and a year of vouchers and payslips: 40 MB in all. The
 * limit is far above that, and only there to keep the disk from being filled on purpose.
 */
const most = { person: 300 * megabyte, visitor: 20 * megabyte }
const allowance = (kind: string) => callerAllowance(kind, most, '您今天保存的内容太多了，请明天再试')
const useAllowance = {
  text: allowance('text'),
  /** Opening a notice or a payslip marks it as read. People whose other allowance is used up must still be able to. */
  reading: allowance('reading'),
}

/** True for calls that show a record, though some also write, for example that it was read. */
export const isReading = ({ path }: Pick<Call, 'path'>) => /\/get\w+$/.test(path)

/** The database hears of what somebody has stored only this often: counting must not slow down each call. */
const countedAtOnce = 200_000
/** Each call leaves traces beside its values, such as rows in indexes. */
const leastStored = 1000

interface Stored {
  uncounted: number
  /** The allowance is used up for today. */
  refusal?: Refusal
}
/** By kind and by the names under which callers are limited, of one day. */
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
 * A transaction that writes for the caller. All values handed to the database count towards the caller's daily allowance,
 * whether they came with the call or were copied from other records. Nothing is saved that goes beyond it.
 */
export async function writeFor<Result>(call: Call, pool: Database, work: (db: Database) => Promise<Result>) {
  // A company's own programs are nobody. Signing in always works: it is the way out of a demo whose allowance is used up.
  if (!call.userId || call.path.startsWith('/center/login/')) return inTransaction(pool, work)
  const kind = isReading(call) ? 'reading' : 'text'
  const stored = storedBy(`${kind} ${limitedAs(call)}`)
  let bytes = 0
  let counted = 0
  const result = await inTransaction(pool, async (db) => {
    // Hundreds of calls sent at once wait for each other here, and the first of them may use up the allowance.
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

/** Tells of each text that is sent to the database through this handle. */
function watchValues({ _: { session } }: Database, tell: (value: string) => void) {
  const prepare = session.prepareQuery.bind(session)
  session.prepareQuery = ((query, ...others) => {
    for (const value of query.params) if (typeof value === 'string') tell(value)
    return prepare(query, ...others)
  }) as typeof prepare
}
