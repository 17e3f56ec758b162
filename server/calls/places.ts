import { isVisitor, type Caller } from './allowance'

/** Calls that run at the same time for one caller. Otherwise, a few long lists in parallel would keep everybody waiting. */
const mostAtOnce = 4

interface Places {
  taken: number
  /** Starts the calls that wait for a place, in the order in which they came. */
  waiting: (() => void)[]
}
const placesOf = new Map<string, Places>()

/** Runs `work` as soon as fewer than four calls of this caller are running. */
export async function runInPlace<Result>(caller: string, work: () => Promise<Result>) {
  const places = placesOf.get(caller) ?? { taken: 0, waiting: [] }
  placesOf.set(caller, places)
  if (places.taken < mostAtOnce) places.taken++
  else await new Promise<void>((start) => places.waiting.push(start))
  try {
    return await work()
  } finally {
    const startNext = places.waiting.shift()
    if (startNext) startNext()
    else if (!--places.taken) placesOf.delete(caller)
  }
}

/** Session tokens kept in memory at most: visitors of a public demo can open any number of sessions. */
const mostSessions = 100_000
/** Whose session it is, by its token. The database would tell only after the call has waited for its turn there. */
const ownersOfSessions = new Map<string, string>()

/** Visitors share a few accounts, and must not wait for each other: they are told apart by their address only. */
export function rememberOwner(token: string, caller: Caller) {
  if (ownersOfSessions.size >= mostSessions) ownersOfSessions.clear()
  ownersOfSessions.set(token, isVisitor(caller) ? 'visitor' : caller.userId!)
}

/**
 * Names the caller for `runInPlace`. Everybody in an office has places of their own. Sessions that this process doesn't
 * know yet share those of their address, because their token may be invented.
 */
export const nameCaller = (token: string | undefined, address: string) =>
  `${ownersOfSessions.get(token ?? '') ?? 'unknown'} at ${address}`
