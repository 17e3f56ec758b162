import { isDate } from './dates'

/** A field that a team has defined itself, for its forms or records. All values are stored as text. */
export interface DefinedField {
  fieldId: string
  fieldName: string
  fieldType: string
  /** The options joined by commas, or the formula. */
  fieldData?: string | null
  /** "Y": it must be filled in. */
  ifRequire?: string | null
  /** "Y": only some people may read its value. */
  ifPrivate?: string | null
}

/** Returns the field's options, except empty ones: people would see a choice without text. */
export const optionsOf = ({ fieldData }: DefinedField) =>
  (fieldData ?? '')
    .split(',')
    .map((option) => option.trim())
    .filter(Boolean)

export type Renaming = readonly [formerName: string, newName: string]

/** Renamed options of one field. */
export interface RenamedOptions {
  fieldId: string
  renamings: readonly Renaming[]
}

/** Returns an option's current name. `renamed` begins with the earliest change. */
export const currentOptionName = (option: string, ofFieldId: string, renamed: readonly RenamedOptions[]) =>
  renamed
    .filter(({ fieldId }) => fieldId === ofFieldId)
    .reduce((name, { renamings }) => renamings.find(([former]) => former === name)?.[1] ?? name, option)

/**
 * Returns the values, which have field ids as keys, with the current names of renamed options. Values that join several
 * options stay unchanged.
 */
export const withCurrentOptionNames = (values: Readonly<Record<string, string>>, renamed: readonly RenamedOptions[]) =>
  Object.fromEntries(
    Object.entries(values).map(([fieldId, value]) => [fieldId, currentOptionName(value, fieldId, renamed)]),
  )

/**
 * Finds renamed entries by comparing two versions of a list. If "a, b, c" becomes "a, x, y", b was renamed to x, and c
 * to y. If it becomes "a, x", nothing counts as renamed: x could stand for either.
 */
export function findRenamings(former: readonly string[], names: readonly string[]): Renaming[] {
  const cameIn = runsOfOthers(names, former)
  return [...runsOfOthers(former, names)].flatMap(([before, gone]) => {
    const come = cameIn.get(before) ?? []
    return come.length === gone.length ? gone.map((name, index) => [name, come[index]!] as const) : []
  })
}

/**
 * Returns the names that `others` lacks, grouped by the common name before them: ['a', 'x', 'y', 'b'] and ['a', 'b']
 * result in 'a' → ['x', 'y'].
 */
function runsOfOthers(names: readonly string[], others: readonly string[]) {
  const common = new Set(others)
  const runs = new Map<string, string[]>()
  let before = ''
  for (const name of names) {
    const run = runs.get(before)
    if (common.has(name)) before = name
    else if (run) run.push(name)
    else runs.set(before, [name])
  }
  return runs
}

/** Kind of value for each field type. Products use different words for the same type. */
const kinds = {
  textbox: 'line',
  单行框: 'line',
  扫码框: 'line',
  手机框: 'phone',
  多行框: 'text',
  digit: 'number',
  数字框: 'number',
  公式框: 'formula',
  date: 'date',
  日期框: 'date',
  日期时间框: 'time',
  select: 'choice',
  单选框: 'choice',
  多选框: 'choices',
  文件框: 'file',
  签名框: 'file',
} as const
/** Returns the kind of value that a field holds. "line" is a single line of text, "time" a date with a time. */
export const fieldKind = ({ fieldType }: Pick<DefinedField, 'fieldType'>) =>
  (kinds as Readonly<Record<string, (typeof kinds)[keyof typeof kinds] | undefined>>)[fieldType] ?? 'line'

/** Whether people choose one or several of the team's options in this field. */
export const hasOptions = (field: Pick<DefinedField, 'fieldType'>) => ['choice', 'choices'].includes(fieldKind(field))

/**
 * Returns the value as people read it. A value stored before the field asked for a time may be only a date: it gets
 * "00:00". Any other text stays as it is.
 */
export const shownValue = (field: Pick<DefinedField, 'fieldType'>, value: string) =>
  fieldKind(field) === 'time' && isDate(value) ? `${value} 00:00` : value
