import { toRaw } from 'vue'
import type { StackedPage } from '../shell/stack'

/**
 * Which state of the server's records the person has before them. Each reply tells the state that it was read in, and
 * each request names the one on screen: the server changes nothing that others have changed since.
 * A state is "oldest:next:still open", in numbers of transactions.
 */
export interface SeenState {
  asOf?: string
  /** What the page is there for: how old the record is that the person changes, nothing else on it tells. */
  isForm?: true
  /**
   * Stands around what the page shows, such as the team or which fields its records have: decided on only where there is
   * nothing else.
   */
  isAround?: boolean
}

const ownChanges: string[] = []
const listeners = new Set<SeenState>()
let newest: string | undefined

const next = (state: string) => Number(state.split(':')[1])
const older = (one: string, other: string) => (next(one) <= next(other) ? one : other)
const newer = (one: string, other: string) => (next(one) > next(other) ? one : other)

export function trackReply({ asOf, wrote }: { asOf?: string; wrote?: string }) {
  if (asOf) {
    newest = newest ? newer(newest, asOf) : asOf
    for (const heard of listeners) heard.asOf = heard.asOf ? older(heard.asOf, asOf) : asOf
  }
  if (!wrote) return
  ownChanges.push(wrote)
  if (ownChanges.length > 100) ownChanges.shift()
}

export const newestState = () => newest

/** What is put together out of several replies is as old as the oldest that came meanwhile. */
export async function withState<Reply>(load: () => Promise<Reply>) {
  const heard: SeenState = {}
  const before = newest
  listeners.add(heard)
  try {
    const reply = await load()
    return { reply, asOf: (reply as SeenState | undefined)?.asOf ?? heard.asOf ?? before }
  } finally {
    listeners.delete(heard)
  }
}

/** What the person has changed themselves is known to them. */
export const withOwnChanges = (state: string) => `${state}:${ownChanges.join()}`

/**
 * That of the page's form, where it has one; the oldest of what it shows; or else what the page below it shows: a form
 * may be about that. Whoever was told of a change and shown the page anew knows of it. Read raw: what a page asks for
 * would otherwise be asked again with each answer.
 */
export function stateShownBy(pages: readonly StackedPage[]): string | undefined {
  pages = toRaw(pages)
  const page = pages.at(-1)
  if (!page) return undefined
  const shows = [...page.shows].map(toRaw)
  const form = shows.find(({ isForm }) => isForm)
  if (form) return form.asOf
  const records = shows.filter(({ isAround }) => !isAround)
  const states = (records.length ? records : shows).flatMap(({ asOf }) => asOf ?? [])
  const shown = states.length ? states.reduce(older) : stateShownBy(pages.slice(0, -1))
  return shown && page.acknowledgedState ? newer(shown, page.acknowledgedState) : shown
}
