import type { InferSelectModel } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import type { Membership, Team } from '../calls/guards'
import type { Database } from '../database'

/** Period in which records were entered, by the server's clock: from `since` up to, but without, `until`. */
export interface EntryPeriod {
  since: string
  until: string
}

/**
 * A product's part in what the server does for all products: the first records of new teams, daily reports, and
 * documents that people can comment on.
 */
export interface ProductWork {
  /** Adds the records with which a new team starts. */
  addFirstRecords?(db: Database, teamId: string): Promise<unknown>
  /** Text of the team's daily report on this period; undefined if nothing happened. */
  dailyReport?(db: Database, team: Team, entered: EntryPeriod): Promise<string | undefined>
  /** Text of the daily report for a member who has subscribed to it; undefined if nothing happened. */
  subscribedReport?(db: Database, membership: Membership, entered: EntryPeriod): Promise<string | undefined>
  /** Documents that people can comment on and like, by the `docType` of the requests. */
  documents?: Readonly<Record<string, DocumentKind>>
}

/**
 * A kind of document that people can comment on and like: where it is stored, who may see it and which page shows it.
 */
export interface DocumentKind<Row = any> {
  table: PgTable
  /** Name of the table's field that has the document's id. */
  id: string
  /** Whether the member may see the document. If this is left out, every member of the team may. */
  maySee?(db: Database, membership: Membership, document: Row): boolean | Promise<boolean>
  /** Name that the document shows for its author, if people outside the team can write it. */
  authorName?(document: Row): string
  /** The document's title in notices. */
  title?(document: Row): string
  /** Address of the page that shows the document. */
  page(document: Row): string
  /** Groups that people can mention with "@", such as "所有人", and the user ids of their members. */
  groups?: Record<string, (db: Database, document: Row) => Promise<string[]>>
}

/** Creates a `DocumentKind`. TypeScript checks that its id and functions fit the table. */
export const documentKind = <T extends PgTable>(
  table: T,
  id: string & keyof InferSelectModel<T>,
  rest: Omit<DocumentKind<InferSelectModel<T>>, 'table' | 'id'>,
): DocumentKind => ({ table, id, ...rest })
