import type { Context } from 'hono'
import { setImmediate } from 'node:timers/promises'
import type { Database } from '../database'
import { isVisitor, type Caller } from './allowance'

// Callers must not hold up each other. So each has a queue, which runs few calls at the same time, and little memory for
// those that wait.

/**
 * Calls that run at the same time for one caller. Otherwise, a few long lists in parallel would keep everybody waiting.
 * Somebody who hasn't read a megabyte of earlier replies gets only one call at a time: on a slow line, more wouldn't help.
 */
const mostAtOnce = (caller: string) => ((bytesOf.get(`${caller} replies`) ?? 0) > 1_000_000 ? 1 : 4)

interface Queue {
  running: number
  /** Starts the waiting calls, in the order in which they came. */
  waiting: (() => void)[]
}
const queues = new Map<string, Queue>()

/**
 * Runs `work`, which uses the database, when its turn in this caller's queue comes. Never call it inside `work` for the
 * same caller: such calls would wait for each other forever.
 */
export async function runInQueue<Result>(caller: string, work: () => Promise<Result>) {
  arrived++
  const queue = queues.get(caller) ?? { running: 0, waiting: [] }
  queues.set(caller, queue)
  if (queue.running < mostAtOnce(caller)) queue.running++
  else await new Promise<void>((start) => queue.waiting.push(start))
  try {
    await ownTurn()
    return await work()
  } finally {
    queue.running--
    while (queue.waiting.length && queue.running < mostAtOnce(caller)) {
      queue.running++
      queue.waiting.shift()!()
    }
    if (!queue.running) queues.delete(caller)
  }
}

/** Runs a step of a request that isn't an API call, such as one for a picture, in one of its caller's queues. */
export type UseDatabase = <Result>(context: Context, step: (db: Database) => Promise<Result>) => Promise<Result>

/** Runs a step in the caller's queue, or in the one named `queue`. */
export type InDatabase = <T>(step: (db: Database) => Promise<T>, queue?: string) => Promise<T>

/** Bytes of memory for a caller's request bodies, and as many for the replies that the caller hasn't read yet. */
const mostBytes = 20_000_000
const bytesOf = new Map<string, number>()

/**
 * Reserves memory for a request body or a reply, and returns a function that gives it back. Undefined if the caller
 * already uses too much: thousands of waiting bodies or unread replies would otherwise fill the server's memory.
 */
export function reserveMemory(caller: string, bytes: number) {
  // Short ones always fit: a stranger's unfinished requests would otherwise keep everybody behind the same address from
  // signing in.
  if (bytes <= 10_000) return () => {}
  const usedBefore = bytesOf.get(caller) ?? 0
  const used = usedBefore + bytes
  // A printed document with many photos may exceed the limit on its own.
  if (usedBefore && used > mostBytes) return undefined
  bytesOf.set(caller, used)
  return () => {
    const left = (bytesOf.get(caller) ?? 0) - bytes
    if (left) bytesOf.set(caller, left)
    else bytesOf.delete(caller)
  }
}

/** Session tokens kept in memory at most: visitors of a public demo can open any number of sessions. */
const mostSessions = 100_000
/** Owners of sessions, by token. The database would tell them only after the call has waited for its turn there. */
const ownersOfSessions = new Map<string, string>()

/**
 * Remembers whose session it is, so that the caller's next calls run in a queue of their own. Visitors of a public demo
 * are told apart only by their address, because each can open any number of sessions.
 */
export function rememberOwner(token: string, caller: Caller) {
  if (ownersOfSessions.size >= mostSessions) ownersOfSessions.clear()
  ownersOfSessions.set(token, isVisitor(caller) ? 'visitor' : caller.userId!)
}

/**
 * Names the caller for `runInQueue`. Everybody in an office has a queue of their own. Sessions that this process doesn't
 * know yet share that of their address, because their token may be invented.
 */
export const nameCaller = (token: string | undefined, address: string) =>
  `${ownersOfSessions.get(token ?? '') ?? 'unknown'} at ${address}`

let turns: Promise<unknown> = Promise.resolve()
/**
 * Starts calls one after the other, and lets Node read new requests in between. Otherwise a crowd of calls to the
 * embedded database, which runs in this process, would keep everybody else waiting.
 */
const ownTurn = () => (turns = turns.then(readNewRequests))

let arrived = 0
/**
 * Goes on while requests arrive, because Node accepts only one new connection in each round of its event loop. The limit
 * lets calls run even if requests never stop arriving.
 */
async function readNewRequests() {
  for (let round = 0, seen = -1; round < 100 && seen !== arrived; round++) {
    seen = arrived
    await setImmediate()
  }
}
