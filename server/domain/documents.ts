import { eq, getTableColumns } from 'drizzle-orm'
import type { Guard } from '../calls/endpoint'
import * as fields from '../calls/fields'
import { anyMember, recordGuard, type Membership } from '../calls/guards'
import type { ProductId } from '../../products/types'
import { productWork } from '../products'
import type { DocumentKind } from '../products/types'
import type { Database } from '../database'
import type { comment } from '../tables/comments'
import { refuseGone, refuseAccess } from '../calls/refusal'

const names = {
  docType: fields.text('单据类型'),
  docId: fields.optionalId,
  recId: fields.optionalId,
  taskId: fields.optionalId,
  applyId: fields.optionalId,
}

const documentsOf = (projectId?: ProductId) => productWork[projectId!]?.documents ?? {}

/** The document that a request names, its kind, and the caller's membership. */
export interface FoundDocument extends Membership {
  kind: DocumentKind
  docType: string
  docId: string
  document: unknown
}

/** Whether the member may see the document to which a comment belongs. */
export async function maySeeComment(
  db: Database,
  membership: Membership,
  { docType, docId }: typeof comment.$inferSelect,
) {
  const kind = documentsOf(membership.team.projectId)[docType]
  if (!kind?.maySee) return true
  const [document] = await db
    .select()
    .from(kind.table)
    .where(eq(getTableColumns(kind.table)[kind.id]!, docId))
  return !!document && kind.maySee(db, membership, document)
}

/**
 * Lets in members who may see the document that the request names. Products have different names for its id, and those
 * with only one kind of document don't send `docType`.
 */
export const documentReader: Guard<typeof names, FoundDocument> = {
  who: 'reader of the document',
  fields: names,
  records: (projectId) =>
    Object.entries(documentsOf(projectId)).map(([docType, { table, id }]) => ({
      table,
      column: getTableColumns(table)[id]!,
      body: (docId) => ({ docType, docId }),
    })),
  async admit(db, call, { docType: asked, docId: sent, recId, taskId, applyId }) {
    const docId = sent ?? recId ?? taskId ?? applyId
    const [docType, kind] = Object.entries(documentsOf(call.projectId)).find(([name]) => !asked || name === asked) ?? []
    if (!docType || !kind || !docId) refuseGone()
    const column = getTableColumns(kind.table)[kind.id]
    const { record, ...membership } = await recordGuard(kind.table, 'docId', anyMember, { column }).admit(db, call, {
      docId,
    })
    if (kind.maySee && !(await kind.maySee(db, membership, record))) refuseAccess()
    return { ...membership, kind, docType, docId, document: record }
  },
}
