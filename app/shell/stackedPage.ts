import type { Component } from 'vue'
import type { RouteMeta } from 'vue-router'

/** A page on the stack. It stays alive, with what was typed in it, until it leaves the stack. */
export interface StackedPage {
  readonly key: string
  /**
   * Key under which the page's unsaved input is stored. A picker has a new `key` each time it is opened, but keeps this
   * one if it is opened again from the same page with the same query.
   */
  readonly inputKey: string
  /** Index in the browser's history. */
  readonly position: number
  readonly path: string
  readonly fullPath: string
  /** Address under which the page opens again after the app was loaded anew. */
  readonly route: string
  readonly query: Readonly<Record<string, string>>
  readonly params: Readonly<Record<string, string>>
  readonly meta: RouteMeta
  /** Title from the page that opened this one, shown until `usePage` sets another. */
  readonly title: string
  readonly load: () => Promise<{ default: Component }>
  /** Functions by which the page above returns a result. `callback` in its query names the one to call. */
  readonly callbacks: Record<string, (value?: any) => unknown>
  readonly onShow: (() => unknown)[]
  /** All loaded data on the page, each with the state of the database from which it was read. */
  readonly shownData: Set<SeenState>
  /** Everything that the page loads, so that whatever has failed can be tried again. */
  readonly retryables: Set<Retryable>
  /**
   * State of the database when the person was last informed of other people's changes. The server doesn't refuse
   * requests because of earlier changes; see `stateShownBy`.
   */
  acknowledgedState?: string
  /** Merges other people's changes into the page's form. */
  mergeOthersChanges?: () => Promise<unknown>
  /** Says what would be lost if the page closed, such as `unsavedInput`. Returns "" if nothing would. */
  unsavedNotice?: () => string
  /** Whether the form was sent without getting a reply: it may have been saved. */
  isOutcomeUnknown?: boolean
  /** Functions that return what `keepInput` keeps, such as a comment, with its key in the device's storage. */
  readonly inputs: Set<() => readonly [key: string, input: unknown]>
  /** Message for people who are no longer in the page's team. */
  notMemberNotice?: { message: string; confirmButtonText: string }
}

export interface Retryable {
  readonly hasFailed: boolean
  readonly isRefused?: boolean
  retry(): unknown
}

/**
 * Describes data that a page has loaded: from which state of the database it was read, and whether the page's requests
 * send this state.
 */
export interface SeenState {
  /**
   * State of the database, as PostgreSQL's `pg_current_snapshot()` writes it. "750:755:750,753": transactions 750, 753
   * and all from 755 on hadn't ended yet.
   */
  asOf?: string
  /** Set for the record in the page's form: requests then send its state, whatever else the page has loaded. */
  isForm?: true
  /** Set for data beside the record, such as the team: its `asOf` counts only if the page shows nothing else. */
  isBesideRecord?: boolean
}
