import { hasPage, type Query } from '../shell/stack'
import type { useTeam } from '../utils/useTeam'

/** A way into a team's pages. */
export interface Entry {
  text: string
  /** Where it leads, or what it does instead. */
  page: string | (() => unknown)
  query?: Query
  /** A page that adds one more of what the entry leads to, and who may. */
  add?: { page: string; permit: string }
  /** Who sees it; everybody when left out. */
  permit?: string
  /** Team switches of which one must be on. */
  flags?: readonly string[]
  /** What the guided tour says of it. */
  tour?: string
}

/** Leaves out those whose page isn't there, or isn't for this member. */
export const entriesFor = <E extends Entry>(team: ReturnType<typeof useTeam>, entries: readonly E[]) =>
  entries.filter(
    ({ permit, flags, page }) =>
      (typeof page !== 'string' || hasPage(page)) &&
      team.has(permit ? { permit } : undefined) &&
      (!flags || flags.some(team.isOn)),
  )
