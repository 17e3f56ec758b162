import { entrySigns } from '@/rules/entrySigns'
import { siteAddress } from '../phone/platform'
import type { Query } from '../shell/stack'
import type { useTeam } from '../utils/useTeam'

/** A link to a page of a team. */
export interface PageLink {
  text: string
  /** Path of the page, or a function that runs instead. */
  page: string | (() => unknown)
  query?: Query
  /** Page for adding a record, opened by a separate button, and the right that it requires. */
  add?: { page: string; permit: string }
  /** Right that members need to see the entry. */
  permit?: string
  /** Settings of the team, such as "ifEnablePublicLead". The entry shows if at least one of them is on. */
  flags?: readonly string[]
  /** Text that explains the entry in the guided tour. */
  tour?: string
}

/** Returns the entries without those that this member can't use. */
export const visibleEntries = <E extends PageLink>(team: ReturnType<typeof useTeam>, entries: readonly E[]) =>
  entries.filter(({ permit, flags }) => team.has(permit ? { permit } : undefined) && (!flags || flags.some(team.isOn)))

/** Returns the address of the picture with this icon, one of `entrySigns`. */
export const pictureOf = (sign: string) =>
  `${siteAddress}/lanhe/form_icon/${entrySigns.findIndex((name) => name === sign)}.png`
