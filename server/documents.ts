import { getTableColumns, type InferSelectModel } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import type { ProjectId } from '../products/types'
import type { Database } from './database'
import type { Guard } from './endpoint'
import * as fields from './fields'
import { anyMember, ownerOf, type Membership } from './guards'
import { readersOf } from './noticeReaders'
import { refuse, refuseRight } from './refusal'
import { notice } from './tables/notices'

/** What people comment on and like. */
export interface DocumentKind<Row = any> {
  table: PgTable
  /** The table's field with the document's id. */
  id: string
  /** Whether this member of its team may see the document; every member may when left out. */
  maySee?(db: Database, membership: Membership, document: Row): boolean | Promise<boolean>
  /** The page that shows it. */
  page(document: Row): string
  /** What stands for several people after an "@", and who they are. */
  groups?: Record<string, (db: Database, document: Row) => Promise<string[]>>
}

const kind = <T extends PgTable>(
  table: T,
  id: string & keyof InferSelectModel<T>,
  rest: Omit<DocumentKind<InferSelectModel<T>>, 'table' | 'id'>,
): DocumentKind => ({ table, id, ...rest })

/** Each product's kinds of documents by the `docType` of its calls. */
export const documents: Partial<Record<ProjectId, Record<string, DocumentKind>>> = {
  notice: {
    notice: kind(notice, 'noticeId', {
      page: ({ noticeId, teamId }) => `/notice/notice/info?noticeId=${noticeId}&teamId=${teamId}`,
      groups: {
        所有未读人员: async (db, document) =>
          (await readersOf(db, document)).filter(({ readAt }) => !readAt).map(({ userId }) => userId),
      },
    }),
  },
}

const names = {
  docType: fields.text('单据类型'),
  docId: fields.optionalId,
  recId: fields.optionalId,
  taskId: fields.optionalId,
  applyId: fields.optionalId,
}

export interface FoundDocument extends Membership {
  kind: DocumentKind
  docType: string
  docId: string
  document: unknown
}

/**
 * Members who may see the document that the body names. Products have different words for its id, and those
 * with one kind of document don't name the kind.
 */
export const readerOfDocument: Guard<typeof names, FoundDocument> = {
  fields: names,
  async admit(db, call, { docType: asked, docId: sent, recId, taskId, applyId }) {
    const docId = sent ?? recId ?? taskId ?? applyId
    const [docType, kind] =
      Object.entries(documents[call.projectId!] ?? {}).find(([name]) => !asked || name === asked) ?? []
    if (!docType || !kind || !docId) refuse('记录不存在或已被删除')
    const column = getTableColumns(kind.table)[kind.id]
    const { record, ...membership } = await ownerOf(kind.table, 'docId', anyMember, { column }).admit(db, call, {
      docId,
    })
    if (kind.maySee && !(await kind.maySee(db, membership, record))) refuseRight()
    return { ...membership, kind, docType, docId, document: record }
  },
}
