/**
 * Nobody may overwrite changes that they haven't seen. Therefore each reply says in which state of the database it was
 * read, and the page stores this state with its data. Each request sends the state of what is on screen, together with
 * the person's own changes since. If somebody else has changed the record after that state, the server refuses the
 * request. server/README.md shows all steps under "Optimistic locking".
 */

import { toRaw } from 'vue'
import type { SeenState, StackedPage } from '../shell/stackedPage'

const ownChanges: string[] = []
const listeners = new Set<SeenState>()
let newest: string | undefined

const next = (state: string) => Number(state.split(':')[1])
const older = (one: string, other: string) => (next(one) <= next(other) ? one : other)
const newer = (one: string, other: string) => (next(one) > next(other) ? one : other)

/**
 * For optimistic locking: stores from which state of the database a reply was read (`asOf`), and the id of the person's
 * own change (`wrote`). The server can then refuse to overwrite changes by others that the person hasn't seen.
 */
export function trackReply({ asOf, wrote }: { asOf?: string; wrote?: string }) {
  if (asOf) {
    newest = newest ? newer(newest, asOf) : asOf
    for (const listener of listeners) listener.asOf = listener.asOf ? older(listener.asOf, asOf) : asOf
  }
  if (!wrote) return
  ownChanges.push(wrote)
  if (ownChanges.length > 100) ownChanges.shift()
}

/** The newest `asOf` of all replies so far; undefined before the first reply. */
export const newestState = () => newest

/**
 * Returns the reply of `load`, with the state of the database that it was read from. If `load` sends several requests,
 * the oldest state counts.
 */
export async function loadWithState<Reply>(load: () => Promise<Reply>) {
  const listener: SeenState = {}
  const before = newest
  listeners.add(listener)
  try {
    const reply = await load()
    return { reply, asOf: (reply as SeenState | undefined)?.asOf ?? listener.asOf ?? before }
  } finally {
    listeners.delete(listener)
  }
}

/**
 * Appends the ids of the person's own changes to an `asOf`: "750:755:750,753" becomes "750:755:750,753:760". Otherwise
 * the server would take these changes for somebody else's, and refuse the request.
 */
export const withOwnTransactions = (databaseState: string) => `${databaseState}:${ownChanges.join()}`

/**
 * Returns the state of the database to send with the next request: that of the page's form, else the oldest among the
 * data on the page, else that of the page below. Reads `pages` without reactivity (`toRaw`): otherwise, each reply
 * would make the page repeat its requests.
 */
export function stateShownBy(pages: readonly StackedPage[]): string | undefined {
  pages = toRaw(pages)
  const page = pages.at(-1)
  if (!page) return undefined
  const data = [...page.shownData].map(toRaw)
  const form = data.find(({ isForm }) => isForm)
  if (form) return form.asOf
  const records = data.filter(({ isBesideRecord }) => !isBesideRecord)
  const states = (records.length ? records : data).flatMap(({ asOf }) => asOf ?? [])
  const shown = states.length ? states.reduce(older) : stateShownBy(pages.slice(0, -1))
  return shown && page.acknowledgedState ? newer(shown, page.acknowledgedState) : shown
}
