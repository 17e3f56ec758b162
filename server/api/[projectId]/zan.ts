/*
 * Adds or removes the caller's like on a document; both calls may be repeated, since a second like
 * is ignored and removing a missing one changes nothing.
 */
import { and, eq } from 'drizzle-orm'
import { documentReader } from '../../domain/documents'
import { command } from '../../calls/endpoint'
import { like } from '../../tables/comments'

export const create = command(documentReader, {}, async ({ db, team, member, docId }) => {
  await db.insert(like).values({ docId, teamId: team.teamId, userId: member.userId }).onConflictDoNothing()
})

const remove = command(documentReader, {}, async ({ db, member, docId }) => {
  await db.delete(like).where(and(eq(like.docId, docId), eq(like.userId, member.userId)))
})
export { remove as delete }
