import { and, eq, lt, sql } from 'drizzle-orm'
import { createHash } from 'node:crypto'
import type { Database } from '../database'
import type { Call } from './call'
import { answeredForm } from '../tables/traces'
import { Refusal, type EarlierSubmission } from './refusal'
import { isReadingCall } from './storageQuota'

interface SentForm {
  /**
   * Such as "12-34-56-78/2": the part before the slash identifies the form. The number goes up when a dialog opens
   * again, and changes `contentHash`: the same content may be meant as a second record, so the person is asked.
   */
  id: unknown
  sent: Record<string, unknown>
  meaning: EarlierSubmission['meaning']
}

/** An id from app/utils/form/formIds.ts. Mini programs send one constant text with all forms, which identifies none. */
const ownFormId = /^\d{1,10}(-\d{1,10}){3}(\/\d+)?$/

/**
 * The form's values for the table `answered_form`, and the condition for its row there. Undefined without an id of our
 * own app: a repeated call then can't be recognized.
 */
function rowOf({ userId, path }: Call, { id, sent }: SentForm) {
  if (!userId || typeof id !== 'string' || !ownFormId.test(id)) return undefined
  const formId = `${path} ${id.split('/', 1)[0]}`
  const contentHash = createHash('sha256').update(JSON.stringify(sent)).digest('base64')
  return {
    values: { userId, formId, contentHash },
    isThisForm: and(eq(answeredForm.userId, userId), eq(answeredForm.formId, formId)),
  }
}

/**
 * Does the work of a form once, and returns the first reply if the form is sent again. Throws if its content has
 * changed since: those changes aren't saved.
 */
export async function runOnce(db: Database, call: Call, form: SentForm, work: () => Promise<{ wrote?: string }>) {
  const row = rowOf(call, form)
  if (!row) return work()
  const { values, isThisForm } = row
  // Insert the row before doing the work: if the same form arrives twice at the same moment, the second call waits here
  // until the first one's transaction ends.
  const [first] = await db.insert(answeredForm).values(values).onConflictDoNothing().returning()
  if (!first) {
    const [answered] = await db.select().from(answeredForm).where(isThisForm)
    if (answered!.contentHash !== values.contentHash) {
      const reply = answered!.reply as { wrote?: string }
      const message = '刚才提交的内容其实已经保存，后来的修改还没有，请先返回查看'
      throw new Refusal('error', message, {
        earlier: { meaning: form.meaning, reply },
        wrote: reply.wrote,
      })
    }
    return answered!.reply as object
  }
  const reply = await work()
  // A reply without `wrote` only asks the person a question. Forget this call: the app sends the form again with the
  // answer and the same id, which must not count as a repeat.
  if (reply.wrote) await db.update(answeredForm).set({ reply }).where(isThisForm)
  else await db.delete(answeredForm).where(isThisForm)
  return reply
}

/**
 * Finds the first reply to a repeated call that the guard now refuses: the first try may have ended the caller's right,
 * for example by giving a customer away. Calls that only show a record get no stored reply: the caller may no longer be
 * allowed to see it.
 */
export async function findFirstReply(db: Database, call: Call, form: SentForm) {
  const row = isReadingCall(call) ? undefined : rowOf(call, form)
  if (!row) return undefined
  const [answered] = await db.select().from(answeredForm).where(row.isThisForm)
  return answered?.contentHash === row.values.contentHash ? (answered.reply as object) : undefined
}

export const forgetOldReplies = (db: Database) =>
  db.delete(answeredForm).where(lt(answeredForm.answeredAt, sql`localtimestamp - interval '7 days'`))
