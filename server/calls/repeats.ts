import { and, eq, lt, sql } from 'drizzle-orm'
import { createHash } from 'node:crypto'
import type { Database } from '../database'
import type { Call } from './endpoint'
import { answeredForm } from '../tables/traces'
import { Refusal } from './refusal'

interface SentForm {
  /**
   * Stands for one thing that somebody means to do. Behind a slash may follow how often its dialog was opened: who fills it
   * in again may mean the same thing or another.
   */
  number: unknown
  sent: Record<string, unknown>
  writesOver: boolean
}

/**
 * Does the work of a form once. The form's row is written first, so that a second copy arriving at the
 * same moment waits for it, and in the same transaction as the work, so that both are kept or neither.
 * Whoever has changed the form since it was saved must hear that the changes are not.
 */
export async function answerOnce(
  db: Database,
  { userId, path }: Call,
  { number, sent, writesOver }: SentForm,
  work: () => Promise<{ wrote?: string }>,
) {
  if (!userId || typeof number !== 'string' || !number || number.length > 64) return work()
  const formId = `${path} ${number.split('/', 1)[0]}`
  const thisForm = and(eq(answeredForm.userId, userId), eq(answeredForm.formId, formId))
  const contentHash = createHash('sha256').update(JSON.stringify(sent)).digest('base64')
  const [first] = await db
    .insert(answeredForm)
    .values({ userId, formId, contentHash })
    .onConflictDoNothing()
    .returning()
  if (!first) {
    const [answered] = await db.select().from(answeredForm).where(thisForm)
    if (answered!.contentHash !== contentHash) {
      const reply = answered!.reply as { wrote?: string }
      const message = '刚才提交的内容其实已经保存，后来的修改还没有，请先返回查看'
      throw new Refusal('error', message, {
        earlier: { meaning: writesOver ? 'change' : 'creation', reply },
        wrote: reply.wrote,
      })
    }
    return answered!.reply as object
  }
  const reply = await work()
  // The answer to a question comes with the same form.
  if (reply.wrote) await db.update(answeredForm).set({ reply }).where(thisForm)
  else await db.delete(answeredForm).where(thisForm)
  return reply
}

export const forgetOldForms = (db: Database) =>
  db.delete(answeredForm).where(lt(answeredForm.answeredAt, sql`localtimestamp - interval '7 days'`))
