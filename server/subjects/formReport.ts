/*
 * Builds the statistics of a form's records as sections: statuses first, then one for each choice
 * field, then the sums of the number fields. reportOn sorts the fields by kind and passes each
 * group to answers, so that counting and adding happen in the database. The flat rows that come
 * back are parted by fieldId, and section turns counts into shares. The same `found` condition
 * narrows every query, so all sections speak of the same records.
 */
import { and, count, sql, type SQL } from 'drizzle-orm'
import type { FormField } from '../../rules/customForms'
import { kindOf } from '../../rules/definedFields'
import type { Database } from '../database'
import { formRecord } from '../tables/customForms'
import type { CustomForm } from './customForms'

interface Section {
  id: string
  name: string
  data: { text: string; value: number; rate: number }[]
}

/** How often each status and option was chosen in these records, and what their numbers come to. */
export async function reportOn(db: Database, form: CustomForm, fields: readonly FormField[], found: SQL) {
  const ofKinds = (...kinds: string[]) => fields.filter((field) => kinds.includes(kindOf(field)))
  const choices = ofKinds('choice', 'choices')
  const numbers = ofKinds('number', 'formula')
  const statuses = form.recStatus
    ? await db
        .select({ text: formRecord.recStatus, value: count() })
        .from(formRecord)
        .where(found)
        .groupBy(formRecord.recStatus)
    : []
  // An answer can hold several options with commas between them: "A,B" counts once for A and once
  // for B. Shares are therefore of all picks, not of all records.
  const chosen = await answers<{ fieldId: string; text: string; value: number }>(
    db,
    choices,
    found,
    sql`select key as "fieldId", text, count(*)::int as value
      from answer, unnest(string_to_array(answer.value, ',')) text group by key, text`,
  )
  // Only plain decimals such as "-12.50" pass the pattern; other text would make the cast fail,
  // and the whole report with it.
  const sums = await answers<{ fieldId: string; value: number }>(
    db,
    numbers,
    found,
    sql`select key as "fieldId", sum(value::numeric)::float8 as value
      from answer where value ~ '^-?[0-9]+([.][0-9]+)?$' group by key`,
  )
  const sections: Section[] = choices.map(({ fieldId, fieldName, fieldData }) =>
    section(
      fieldId,
      fieldName,
      fieldData,
      chosen.filter((one) => one.fieldId === fieldId),
    ),
  )
  if (form.recStatus) sections.unshift(section('recStatus', '状态', form.recStatus, statuses))
  const total = (fieldId: string) => sums.find((one) => one.fieldId === fieldId)?.value ?? 0
  if (numbers.length) {
    const data = numbers.map(({ fieldId, fieldName }) => ({ text: fieldName, value: total(fieldId), rate: 0 }))
    sections.push({ id: 'sum', name: '合计', data })
  }
  return sections
}

/** Runs `select` over the `answer`s to these fields, one row a field and record. */
async function answers<Row>(db: Database, fields: readonly FormField[], found: SQL, select: SQL) {
  if (!fields.length) return []
  const ids = fields.map(({ fieldId }) => fieldId)
  // Without sql.param, drizzle would spread the ids into a list of parameters instead of one
  // array.
  const { rows } = (await db.execute(sql`with answer as materialized (
      select key, value from ${formRecord}, jsonb_each_text(${formRecord.fieldValues})
      where ${and(found, sql`key = any(${sql.param(ids)}::text[]) and value <> ''`)})
    ${select}`)) as unknown as { rows: Row[] }
  return rows
}

/** All options in their order, also those that nobody chose, and then what could be chosen in former times. */
function section(
  id: string,
  name: string,
  options: string,
  found: readonly { text: string; value: number }[],
): Section {
  const total = found.reduce((sum, { value }) => sum + value, 0)
  const texts = new Set([...options.split(','), ...found.map(({ text }) => text)])
  const valueOf = (text: string) => found.find((one) => one.text === text)?.value ?? 0
  // Counts of 3 and 1 give rates of 0.75 and 0.25. When nothing was chosen, dividing by 1 gives 0
  // instead of NaN.
  const data = [...texts]
    .filter(Boolean)
    .map((text) => ({ text, value: valueOf(text), rate: valueOf(text) / (total || 1) }))
  return { id, name, data }
}
