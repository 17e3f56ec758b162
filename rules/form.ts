import { nextHour, today } from './dates'
import { parseDecimal } from './decimals'
import { fieldKind, type DefinedField } from './definedFields'
import { calculateFormula, parseFormula, withoutSpaces } from './formula'
import { toFixedDecimals } from './numbers'

/** Field types, in the order in which the form designer offers them. */
export const formFieldTypes = [
  '单行框',
  '多行框',
  '数字框',
  '手机框',
  '公式框',
  '日期框',
  '日期时间框',
  '单选框',
  '多选框',
  '文件框',
  '签名框',
  '扫码框',
] as const

export interface FormField extends DefinedField {
  fieldType: (typeof formFieldTypes)[number]
  /** The options joined by commas, or the formula. */
  fieldData: string
  ifRequire: 'Y' | 'N'
  /** "Y": only the named viewers and those who manage the form may read its value. */
  ifPrivate: 'Y' | 'N'
  /** A hint beside the name of the field, for people who fill in the form. */
  remark: string
}

interface FormAccess {
  ownerUserId: string
  dataAdminerId: string
  ifAllowPublicCreate: 'Y' | 'N'
  ifAllowAllMemberCreate: 'Y' | 'N'
  /** Ids of the members who may fill in the form, joined by commas. */
  createUserIds: string
  ifAllowPublicRead: 'Y' | 'N'
  ifAllowAllMemberRead: 'Y' | 'N'
  readUserIds: string
}

interface FormVisitor {
  userId: string
  /** Undefined for people outside the team. */
  role?: string
}

/** Returns what a person may do with a form. People whom the form names lose their rights when they leave the team. */
export function formRights(form: FormAccess, { userId, role }: FormVisitor) {
  const isMember = role !== undefined
  const isNamedIn = (userIds: string) => isMember && userIds.split(',').includes(userId)
  const administers = role === '管理员' || role === '主管' || isNamedIn(form.ownerUserId)
  const manages = administers || isNamedIn(form.dataAdminerId)
  const isNamedReader = manages || isNamedIn(form.readUserIds)
  const mayUse = (everybody: 'Y' | 'N', members: 'Y' | 'N') => everybody === 'Y' || (members === 'Y' && isMember)
  return {
    /** May change the form itself. */
    administers,
    /** May change and delete all records, and read all fields. */
    manages,
    mayCreate:
      manages || mayUse(form.ifAllowPublicCreate, form.ifAllowAllMemberCreate) || isNamedIn(form.createUserIds),
    /** May read all records; everybody may read their own. */
    mayRead: isNamedReader || mayUse(form.ifAllowPublicRead, form.ifAllowAllMemberRead),
    seesPrivate: isNamedReader,
  }
}
export type FormRights = ReturnType<typeof formRights>

const isCalculated = (field: DefinedField) => fieldKind(field) === 'formula'
const isNumber = (field: DefinedField) => fieldKind(field) === 'number' || isCalculated(field)

/** Fields that formulas can use, by name. If two have the same name, the first one counts. */
const numbersByName = <Field extends DefinedField>(fields: readonly Field[]) =>
  new Map(
    fields
      .filter(isNumber)
      .map((field) => [withoutSpaces(field.fieldName), field] as const)
      .reverse(),
  )

/** Returns the number in a saved answer, or 0 if it has none. It may be "80元" if its field was a text field then. */
export const savedNumber = (answer = '') => parseDecimal(answer, 10, 40) ?? '0'

/**
 * Adds the results of all formulas to the values, which have field ids as keys. Results stay empty until a number field
 * has been filled in.
 */
export function withFormulas(fields: readonly DefinedField[], typed: Readonly<Record<string, string>>) {
  const values: Record<string, string> = { ...typed }
  const formulas = new Set(fields.filter(isCalculated))
  for (const { fieldId } of formulas) values[fieldId] = ''
  if (!fields.some((field) => isNumber(field) && values[field.fieldId])) return values
  const byName = numbersByName(fields)
  // A formula may use another one further down, which is then calculated first. In a circular reference, missing
  // results count as 0.
  const numberIn = (field: DefinedField) => {
    if (formulas.delete(field)) {
      const result = parseFormula(field.fieldData ?? '', byName.keys())?.valueFor((name) => numberIn(byName.get(name)!))
      values[field.fieldId] = toFixedDecimals(result ?? NaN, 2).replace(/\.?0+$/, '')
    }
    return Number(savedNumber(values[field.fieldId]))
  }
  for (const field of formulas) numberIn(field)
  return values
}

/** Ids of the formulas that a changed form has and its former version didn't. */
export const findAddedFormulas = (before: readonly DefinedField[], after: readonly DefinedField[]) =>
  after
    .filter((field) => isCalculated(field) && !before.some((one) => one.fieldId === field.fieldId && isCalculated(one)))
    .map(({ fieldId }) => fieldId)

/**
 * Results of formulas that were added after a record was saved. Results that are already in the record stay as they are,
 * even if their formulas have changed since. So do numbers that were typed before their field became a formula.
 */
export function resultsOfAddedFormulas(
  fields: readonly DefinedField[],
  added: readonly string[],
  saved: Readonly<Record<string, string>>,
) {
  const isMissing = (field: DefinedField) => added.includes(field.fieldId) && !saved[field.fieldId]
  const asSaved = (field: DefinedField) =>
    isCalculated(field) && !isMissing(field) ? { ...field, fieldType: '数字框' } : field
  const fieldsOfRecord = fields.map(asSaved)
  const values = withFormulas(fieldsOfRecord, saved)
  const results = fieldsOfRecord.filter(isCalculated).map(({ fieldId }) => [fieldId, values[fieldId]] as const)
  return Object.fromEntries(results.filter(([, value]) => value))
}

/**
 * Like `withFormulas`, for a person who may not read all values of a saved record: `visible` has those that they may
 * read. A formula with a hidden number can't be calculated for them: it keeps its result from `visible`, or becomes
 * empty if they change one of its other numbers.
 */
export function withFormulasForViewer(
  fields: readonly DefinedField[],
  typed: Readonly<Record<string, string>>,
  visible: Readonly<Record<string, string>>,
) {
  const values = withFormulas(fields, typed)
  for (const [{ fieldId: formulaId }, needed] of neededByFormulas(fields)) {
    const numbers = [...needed].filter((field) => !isCalculated(field)).map(({ fieldId }) => fieldId)
    const known = numbers.filter((fieldId) => fieldId in visible)
    if (known.length === numbers.length) continue
    const isAsTold = known.every((fieldId) => typed[fieldId] === visible[fieldId])
    values[formulaId] = (isAsTold && visible[formulaId]) || ''
  }
  return values
}

/**
 * Returns false for a formula that can't be calculated or is easily misread: one that uses a field twice, or a field
 * whose name contains the name of an earlier field.
 */
export function isValidFormula(fields: readonly DefinedField[], { fieldData }: DefinedField) {
  const names = [...numbersByName(fields).keys()]
  const formula = fieldData ?? ''
  const once = fields
    .filter(isNumber)
    .reduce((text, { fieldName }) => (fieldName ? text.replace(fieldName, () => '1') : text), formula)
  return !Number.isNaN(parseFormula(formula, names)?.valueFor(() => 1) ?? NaN) && !Number.isNaN(calculateFormula(once))
}

/** Returns the fields that each formula needs, directly or through other formulas. */
function neededByFormulas<Field extends DefinedField>(fields: readonly Field[]) {
  const byName = numbersByName(fields)
  const formulas = fields.filter(isCalculated)
  const named = new Map(
    formulas.map((field) => [
      field,
      [...(parseFormula(field.fieldData ?? '', byName.keys())?.names ?? [])].map((name) => byName.get(name)!),
    ]),
  )
  return new Map(
    formulas.map((formula) => {
      // A formula may use the results of other formulas. The loop finds their fields, too, because it also visits those
      // that it adds to `needed`.
      const needed = new Set(named.get(formula))
      for (const field of needed) for (const further of named.get(field) ?? []) needed.add(further)
      return [formula, needed]
    }),
  )
}

/** Finds a formula that needs its own result. */
const findCircle = (fields: readonly DefinedField[]) =>
  [...neededByFormulas(fields)].find(([formula, needed]) => needed.has(formula))?.[0]

/** Finds public formulas whose result reveals a private number. Returns the names of both fields. */
export const revealingFormulas = (fields: readonly FormField[]) =>
  [...neededByFormulas(fields)].flatMap(([formula, needed]) => {
    const told = formula.ifPrivate === 'N' && [...needed].find(({ ifPrivate }) => ifPrivate === 'Y')
    return told ? [{ formula: formula.fieldName, told: told.fieldName }] : []
  })

/**
 * The fields that people get who may not read private ones. Those from which a public formula is calculated remain,
 * without their hints: phones couldn't show its result otherwise.
 */
export function fieldsForPublic(fields: readonly FormField[]) {
  const needed = new Set(
    [...neededByFormulas(fields)].flatMap(([formula, needed]) => (formula.ifPrivate === 'N' ? [...needed] : [])),
  )
  return fields
    .filter((field) => field.ifPrivate === 'N' || needed.has(field))
    .map((field) => (field.ifPrivate === 'N' ? field : { ...field, remark: '' }))
}

const longestFormula = 1000

/** Returns a message for the designer if the fields can't be saved like this. */
export function problemWithFields(fields: readonly FormField[]) {
  const long = fields.find((field) => isCalculated(field) && field.fieldData.length > longestFormula)
  if (long) return `“${long.fieldName}”的公式不能超过${longestFormula}个字`
  const unsound = fields.find((field) => isCalculated(field) && !isValidFormula(fields, field))
  if (unsound) return `${unsound.fieldName}公式=${unsound.fieldData}：不正确,请检查`
  const circle = findCircle(fields)
  if (circle) return `${circle.fieldName}公式=${circle.fieldData}：用到了它自己的结果,请检查`
  const isOutOfPlace = fields.some((field, index) => field.ifPrivate === 'Y' && fields[index + 1]?.ifPrivate === 'N')
  if (isOutOfPlace) return '所有隐藏项必须排在内容项的最后面,避免内容项序号空缺'
}

/**
 * Initial values of a new record, with field ids as keys: today for dates, the next full hour for dates with a time, ""
 * for all other fields.
 */
export function initialValues(fields: readonly DefinedField[]): Record<string, string> {
  const starts: Record<string, string | undefined> = { date: today(), time: nextHour() }
  return Object.fromEntries(fields.map((field) => [field.fieldId, starts[fieldKind(field)] ?? '']))
}
