/** A field that a team has defined itself, for its forms or records. What they hold for it is text. */
export interface DefinedField {
  fieldId: string
  fieldName: string
  fieldType: string
  /** What can be chosen, joined by commas. */
  fieldData?: string | null
  /** "Y": it must be filled in. */
  ifRequire?: string | null
  /** "Y": not everybody knows what it holds. */
  ifPrivate?: string | null
}

/** Empty lines between the options are none: nobody could see what they have ticked. */
export const optionsOf = ({ fieldData }: DefinedField) =>
  (fieldData ?? '')
    .split(',')
    .map((option) => option.trim())
    .filter(Boolean)

export type Renaming = readonly [formerName: string, newName: string]

/** Which options of a field have got another name. */
export interface RenamedOptions {
  fieldId: string
  renamings: readonly Renaming[]
}

/** What the option is called after it has been renamed, perhaps several times: the earliest stand first. */
export const newNameOf = (option: string, ofField: string, renamed: readonly RenamedOptions[]) =>
  renamed
    .filter(({ fieldId }) => fieldId === ofField)
    .reduce((name, { renamings }) => renamings.find(([former]) => former === name)?.[1] ?? name, option)

export const withNewNames = (values: Readonly<Record<string, string>>, renamed: readonly RenamedOptions[]) =>
  Object.fromEntries(Object.entries(values).map(([fieldId, value]) => [fieldId, newNameOf(value, fieldId, renamed)]))

/**
 * Which names have become others when a list was changed: as many new ones stand where the former ones stood. Of whatever
 * else was added or removed nobody can say so.
 */
export function renamedIn(former: readonly string[], names: readonly string[]): Renaming[] {
  const cameIn = runsOfOthers(names, former)
  return [...runsOfOthers(former, names)].flatMap(([before, gone]) => {
    const come = cameIn.get(before) ?? []
    return come.length === gone.length ? gone.map((name, index) => [name, come[index]!] as const) : []
  })
}

/** The names that only this list has, by the common name before them. */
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

/** What a field takes. Products have their own words for it. */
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
export const kindOf = ({ fieldType }: Pick<DefinedField, 'fieldType'>) =>
  (kinds as Readonly<Record<string, (typeof kinds)[keyof typeof kinds] | undefined>>)[fieldType] ?? 'line'

/** Whether it takes one or several of the options that the team has thought of. */
export const hasOptions = (field: Pick<DefinedField, 'fieldType'>) => ['choice', 'choices'].includes(kindOf(field))

/** What people read of a value: a moment whose field once took only days begins its day. */
export const shownValue = (field: Pick<DefinedField, 'fieldType'>, value: string) =>
  kindOf(field) === 'time' && value && !value.includes(' ') ? `${value} 00:00` : value
