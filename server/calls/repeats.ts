import { and, eq, lt, sql } from 'drizzle-orm'
import { createHash } from 'node:crypto'
import type { Database } from '../database'
import type { Call } from './endpoint'
import { answeredForm } from '../tables/traces'
import { Refusal } from './refusal'
import { isReading } from './storedText'

interface SentForm {
  /**
   * Stands for one thing that somebody means to do. Behind a slash may follow how often its dialog was opened: who fills it
   * in again may mean the same thing or another.
   */
  number: unknown
  sent: Record<string, unknown>
  writesOver: boolean
}

/** The row of the form and what it was sent with. Undefined if the call can't be recognised when it is sent again. */
function rowOf({ userId, path }: Call, { number, sent }: SentForm) {
  if (!userId || typeof number !== 'string' || !number || number.length > 64) return undefined
  const formId = `${path} ${number.split('/', 1)[0]}`
  const contentHash = createHash('sha256').update(JSON.stringify(sent)).digest('base64')
  return {
    values: { userId, formId, contentHash },
    isThisForm: and(eq(answeredForm.userId, userId), eq(answeredForm.formId, formId)),
  }
}

/**
 * Does the work of a form once. The form's row is written first, so that a second copy arriving at the
 * same moment waits for it, and in the same transaction as the work, so that both are kept or neither.
 * Whoever has changed the form since it was saved must hear that the changes are not.
 */
export async function answerOnce(db: Database, call: Call, form: SentForm, work: () => Promise<{ wrote?: string }>) {
  const row = rowOf(call, form)
  if (!row) return work()
  const { values, isThisForm } = row
  const [first] = await db.insert(answeredForm).values(values).onConflictDoNothing().returning()
  if (!first) {
    const [answered] = await db.select().from(answeredForm).where(isThisForm)
    if (answered!.contentHash !== values.contentHash) {
      const reply = answered!.reply as { wrote?: string }
      const message = '刚才提交的内容其实已经保存，后来的修改还没有，请先返回查看'
      throw new Refusal('error', message, {
        earlier: { meaning: form.writesOver ? 'change' : 'creation', reply },
        wrote: reply.wrote,
      })
    }
    return answered!.reply as object
  }
  const reply = await work()
  // The answer to a question comes with the same form.
  if (reply.wrote) await db.update(answeredForm).set({ reply }).where(isThisForm)
  else await db.delete(answeredForm).where(isThisForm)
  return reply
}

/**
 * The reply to the same form with the same content, for a caller whom the guard refuses. The first call may have ended the
 * right to make it, for example by giving a customer away: without its reply the person would take it for failed. What a call
 * has shown isn't shown again: a payslip may have been recalled meanwhile.
 */
export async function findFirstReply(db: Database, call: Call, form: SentForm) {
  const row = isReading(call) ? undefined : rowOf(call, form)
  if (!row) return undefined
  const [answered] = await db.select().from(answeredForm).where(row.isThisForm)
  return answered?.contentHash === row.values.contentHash ? (answered.reply as object) : undefined
}

export const forgetOldForms = (db: Database) =>
  db.delete(answeredForm).where(lt(answeredForm.answeredAt, sql`localtimestamp - interval '7 days'`))
