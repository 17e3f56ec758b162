import { and, desc, eq, inArray, lte, max, sql } from 'drizzle-orm'
import { findAddedFormulas, resultsOfAddedFormulas, type FormField } from '../../../rules/form'
import { runInQueue } from '../../calls/queues'
import type { Database } from '../../database'
import { afterCommit, inTransaction } from '../../database/inTransaction'
import { logFailure } from '../../log'
import { addedFormula, customForm, formRecord } from '../../tables/form'
import type { CustomForm } from './records'

/**
 * Calculates a form's new formulas for its earlier records, too, once the changed form is saved: at once for the newest
 * records, and in the background for all others.
 */
export async function calculateAddedFormulas(db: Database, { formId, fieldList }: CustomForm, changed: FormField[]) {
  const fieldIds = findAddedFormulas(fieldList, changed)
  if (!fieldIds.length) return
  const [newest] = await db
    .select({ recNo: max(formRecord.recNo) })
    .from(formRecord)
    .where(eq(formRecord.formId, formId))
  if (!newest?.recNo) return
  await db.insert(addedFormula).values({ formId, fieldIds, recNo: newest.recNo })
  afterCommit(db, async (pool) => {
    // The page goes back to the newest records, which have their results by then. Nobody waits for all others.
    if (await calculateSome(pool)) void calculateWaitingRecords(pool)
  })
}

/** Calculates all records that still lack the results of added formulas, also after a restart. */
export async function calculateWaitingRecords(db: Database) {
  while (await calculateSome(db));
}

/** A record may be as long as a book. */
const recordsAtOnce = 50

/**
 * Calculates the next records of the form that was changed last. Returns false if none is left, or if another server is
 * working on them.
 */
const calculateSome = (db: Database) =>
  runInQueue('added formulas', () => inTransaction(db, calculateNextRecords)).catch((error) => {
    logFailure('added formulas not calculated', error)
    return false
  })

async function calculateNextRecords(db: Database) {
  const [task] = await db
    .select()
    .from(addedFormula)
    .orderBy(desc(addedFormula.taskId))
    .limit(1)
    .for('update', { skipLocked: true })
  if (!task) return false
  // A new formula may use another one whose own results are still to come.
  const tasksOfForm = await db.select().from(addedFormula).where(eq(addedFormula.formId, task.formId))
  const added = tasksOfForm.flatMap(({ fieldIds }) => fieldIds)
  const [form] = await db.select().from(customForm).where(eq(customForm.formId, task.formId))
  const records = await db
    .select()
    .from(formRecord)
    .where(and(eq(formRecord.formId, task.formId), lte(formRecord.recNo, task.recNo)))
    .orderBy(desc(formRecord.recNo))
    .limit(recordsAtOnce)
    .for('update')
  // Records without a result stay untouched: colleagues who have them open can go on without reloading them.
  const results = records
    .map(({ recId, fieldValues }) => [recId, resultsOfAddedFormulas(form!.fieldList, added, fieldValues)] as const)
    .filter(([, values]) => Object.keys(values).length)
  if (results.length) {
    const byRecord = sql`${JSON.stringify(Object.fromEntries(results))}::jsonb`
    await db
      .update(formRecord)
      .set({ fieldValues: sql`${formRecord.fieldValues} || (${byRecord} -> ${formRecord.recId}::text)` })
      .where(
        inArray(
          formRecord.recId,
          results.map(([recId]) => recId),
        ),
      )
  }
  const isThisTask = eq(addedFormula.taskId, task.taskId)
  const last = records.at(-1)
  if (last)
    await db
      .update(addedFormula)
      .set({ recNo: last.recNo - 1 })
      .where(isThisTask)
  else await db.delete(addedFormula).where(isThisTask)
  return true
}
