import { count, sql, type SQL } from 'drizzle-orm'
import type { FormField } from '../../../rules/form'
import { fieldKind } from '../../../rules/definedFields'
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
      const counted = countBy(answerColumn(field)).as('counted')
      const [total] = await db
        .select({ value: sql`coalesce(sum(text::numeric * times), 0)::text`.mapWith(Number) })
        .from(counted)
        // Skips texts that aren't numbers: the field may have been a text field before.
        .where(sql`text ~ '^-?[0-9]+([.][0-9]+)?$'`)
      totals.push({ text: fieldName, value: total!.value, rate: 0 })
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
