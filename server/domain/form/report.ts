import { count, sql, type SQL } from 'drizzle-orm'
import { longestNumber, multiply, sum } from '../../../rules/decimals'
import { fieldKind } from '../../../rules/definedFields'
import { savedNumber, type FormField } from '../../../rules/form'
import type { Database } from '../../database'
import { formRecord } from '../../tables/form'
import { answerColumn, type CustomForm } from './records'

interface Section {
  id: string
  name: string
  data: { text: string; value: number; rate: number }[]
}

/**
 * Summarizes these records: counts how often each status and option was chosen, and adds up the fields that contain
 * numbers.
 */
export async function summarizeRecords(db: Database, form: CustomForm, fields: readonly FormField[], condition: SQL) {
  /** Counts the records by a field's text. One query per field is much faster than one for all fields. */
  const countBy = (text: SQL) =>
    db
      .select({ text: text.mapWith(String).as('text'), times: count().as('times') })
      .from(formRecord)
      .where(condition)
      .groupBy(sql`1`)
  /**
   * Adds up numbers in the database. Other texts may be from before the field was a number field: they are read as
   * formulas read them, so that "80元" counts in both.
   */
  async function addUp(text: SQL) {
    const isPlain = sql`text ~ '^-?[0-9]+([.][0-9]+)?$'`
    const [found] = await db
      .select({
        plain: sql<string>`coalesce(sum(text::numeric * times) filter (where ${isPlain}), 0)::text`,
        others: sql<Record<string, number> | null>`json_object_agg(text, times)
          filter (where not ${isPlain} and length(text) <= ${longestNumber})`,
      })
      .from(countBy(text).as('counted'))
    const others = Object.entries(found!.others ?? {})
    return Number(sum([found!.plain, ...others.map(([text, times]) => multiply(savedNumber(text), String(times)))]))
  }
  const sections: Section[] = []
  if (form.recStatus) {
    sections.push(section('recStatus', '状态', form.recStatus, await countBy(sql`${formRecord.recStatus}`)))
  }
  const totals: Section['data'] = []
  for (const field of fields) {
    const { fieldId, fieldName, fieldData } = field
    const kind = fieldKind(field)
    if (kind === 'choice' || kind === 'choices') {
      sections.push(section(fieldId, fieldName, fieldData, await countBy(answerColumn(field))))
    }
    if (kind === 'number' || kind === 'formula') {
      totals.push({ text: fieldName, value: await addUp(answerColumn(field)), rate: 0 })
    }
  }
  return totals.length ? [...sections, { id: 'sum', name: '合计', data: totals }] : sections
}

/**
 * Counts how often each option was chosen, including those that nobody chose. Options that the field no longer has come
 * last.
 */
function section(id: string, name: string, options: string, counted: readonly { text: string; times: number }[]) {
  const timesOf = new Map(options.split(',').map((option) => [option, 0]))
  for (const { text, times } of counted) {
    for (const chosen of text.split(',').filter(Boolean)) timesOf.set(chosen, (timesOf.get(chosen) ?? 0) + times)
  }
  const total = [...timesOf.values()].reduce((sum, times) => sum + times, 0)
  return { id, name, data: [...timesOf].map(([text, value]) => ({ text, value, rate: value / (total || 1) })) }
}
