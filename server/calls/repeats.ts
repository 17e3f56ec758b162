import { and, eq, lt, sql } from 'drizzle-orm'
import type { Database } from '../database'
import type { Call } from './endpoint'
import { answeredForm } from '../tables/traces'

/**
 * Does the work of a form once. The form's row is written first, so that a second copy arriving at the
 * same moment waits for it, and in the same transaction as the work, so that both are kept or neither.
 */
export async function answerOnce(db: Database, { userId }: Call, formId: unknown, work: () => Promise<object>) {
  if (!userId || typeof formId !== 'string' || !formId || formId.length > 64) return work()
  const thisForm = and(eq(answeredForm.userId, userId), eq(answeredForm.formId, formId))
  const [first] = await db.insert(answeredForm).values({ userId, formId }).onConflictDoNothing().returning()
  if (!first) {
    const [answered] = await db.select().from(answeredForm).where(thisForm)
    return answered!.reply as object
  }
  const reply = await work()
  await db.update(answeredForm).set({ reply }).where(thisForm)
  return reply
}

export const forgetOldForms = (db: Database) =>
  db.delete(answeredForm).where(lt(answeredForm.answeredAt, sql`localtimestamp - interval '7 days'`))
