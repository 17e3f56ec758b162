import type { SQL } from 'drizzle-orm'
import type { ProductId } from '../../products/types'

/** An API request: its path and its caller. */
export interface Call {
  /** For example "/cash/ac/getList", with these capitals even if the caller has written others. */
  path: string
  /** The product in the path; none for the services that all products share. */
  projectId?: ProductId
  /** Undefined if the caller hasn't signed in. */
  userId?: string
  /** The caller has a session as the demo account or another sample person, whom any visitor can sign in as. */
  isSamplePerson?: boolean
  /**
   * The database's snapshot when the call began, which pages send back with later changes; see server/README.md,
   * "Optimistic locking".
   */
  asOf?: string
  sessionToken?: string
  address: string
  /** The browser's name for itself (`User-Agent`). */
  userAgent?: string
  /**
   * True if the request comes from this machine. Only then may the server simulate external services; see
   * external/standIns.ts.
   */
  isLocal: boolean
  /**
   * Only set in a command: for the records that its guard has locked, SQL updates that change nothing. If the command
   * is refused, they show whether others have changed a record since the caller loaded it; see
   * `refuseOrReportOutdated`.
   */
  emptyUpdates?: SQL[]
}
