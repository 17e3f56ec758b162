import type { InferSelectModel } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import type { Membership, Team } from '../calls/guards'
import type { Database } from '../database'

/** What was entered from the first moment on and before the second, by the server's clock. */
export interface Entered {
  since: string
  until: string
}

/** What the server does for a product beside answering its calls. */
export interface ProductWork {
  /** What a new team starts with. */
  addFirstRecords?(db: Database, teamId: string): Promise<unknown>
  /** What its teams are told of what was entered since the last report; nothing for a quiet day. */
  dailyReport?(db: Database, team: Team, entered: Entered): Promise<string | undefined>
  /** What a member who has subscribed to its reports is told of it; nothing for a quiet day. */
  subscribedReport?(db: Database, membership: Membership, entered: Entered): Promise<string | undefined>
  /** What people comment on and like, by the `docType` of their calls. */
  documents?: Readonly<Record<string, DocumentKind>>
}

export interface DocumentKind<Row = any> {
  table: PgTable
  /** The table's field with the document's id. */
  id: string
  /** Whether this member of its team may see the document; every member may when left out. */
  maySee?(db: Database, membership: Membership, document: Row): boolean | Promise<boolean>
  /** What it is called where people are told of it. */
  title?(document: Row): string
  /** The page that shows it. */
  page(document: Row): string
  /** What stands for several people after an "@", and who they are. */
  groups?: Record<string, (db: Database, document: Row) => Promise<string[]>>
}

export const documentKind = <T extends PgTable>(
  table: T,
  id: string & keyof InferSelectModel<T>,
  rest: Omit<DocumentKind<InferSelectModel<T>>, 'table' | 'id'>,
): DocumentKind => ({ table, id, ...rest })
