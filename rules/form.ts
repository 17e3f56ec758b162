import { nextHour, today } from './dates'
import { parseDecimal } from './decimals'
import { kindOf, type DefinedField } from './definedFields'
import { calculate, readFormula, withoutBlanks } from './formula'
import { formatNumber } from './numbers'

/** What a form's field takes, in the order in which designers choose. */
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
  /** "Y": only those who manage the form, and the named viewers, know what it holds. */
  ifPrivate: 'Y' | 'N'
  /** A hint for whoever fills it in. */
  remark: string
}

export interface FormAccess {
  ownerUserId: string
  dataAdminerId: string
  ifAllowPublicCreate: 'Y' | 'N'
  ifAllowAllMemberCreate: 'Y' | 'N'
  /** Joined by commas. */
  createUserIds: string
  ifAllowPublicRead: 'Y' | 'N'
  ifAllowAllMemberRead: 'Y' | 'N'
  readUserIds: string
}

export interface FormVisitor {
  userId: string
  /** None for people outside the team. */
  role?: string
}

/** What somebody may do with a form. Those whom it names must still be in the team. */
export function formRights(form: FormAccess, { userId, role }: FormVisitor) {
  const isMember = role !== undefined
  const isNamedIn = (userIds: string) => isMember && userIds.split(',').includes(userId)
  const administers = role === '管理员' || role === '主管' || isNamedIn(form.ownerUserId)
  const manages = administers || isNamedIn(form.dataAdminerId)
  const isNamedReader = manages || isNamedIn(form.readUserIds)
  const mayUse = (everybody: 'Y' | 'N', members: 'Y' | 'N') => everybody === 'Y' || (members === 'Y' && isMember)
  return {
    /** Changes the form itself. */
    administers,
    /** Changes and deletes all records, and knows all fields. */
    manages,
    mayCreate:
      manages || mayUse(form.ifAllowPublicCreate, form.ifAllowAllMemberCreate) || isNamedIn(form.createUserIds),
    /** Whoever may not still reads what they handed in themselves. */
    mayRead: isNamedReader || mayUse(form.ifAllowPublicRead, form.ifAllowAllMemberRead),
    seesPrivate: isNamedReader,
  }
}
export type FormRights = ReturnType<typeof formRights>

const isCalculated = (field: DefinedField) => kindOf(field) === 'formula'
const isNumber = (field: DefinedField) => kindOf(field) === 'number' || isCalculated(field)

/** The numbers that formulas may name. Of two fields with one name, the first is meant. */
const numbersByName = <Field extends DefinedField>(fields: readonly Field[]) =>
  new Map(
    fields
      .filter(isNumber)
      .map((field) => [withoutBlanks(field.fieldName), field] as const)
      .reverse(),
  )

/** The values with what follows from them. Formulas stay empty until there is a number to calculate with. */
export function withFormulas(fields: readonly DefinedField[], typed: Readonly<Record<string, string>>) {
  const values: Record<string, string> = { ...typed }
  const formulas = new Set(fields.filter(isCalculated))
  for (const { fieldId } of formulas) values[fieldId] = ''
  if (!fields.some((field) => isNumber(field) && values[field.fieldId])) return values
  const byName = numbersByName(fields)
  // A formula may name another one further down, which is then calculated first. In a circle, it counts as nothing.
  const numberIn = (field: DefinedField) => {
    if (formulas.delete(field)) {
      const result = readFormula(field.fieldData ?? '', byName.keys())?.valueFor((name) => numberIn(byName.get(name)!))
      values[field.fieldId] = formatNumber(result ?? NaN, 2).replace(/\.?0+$/, '')
    }
    return Number(parseDecimal(values[field.fieldId] ?? '', 10, 40) ?? 0)
  }
  for (const field of formulas) numberIn(field)
  return values
}

/**
 * The same for somebody who isn't told all numbers of a record, but those in `told`. A formula that needs one of the
 * others has the result that they were told until they change what it follows from, and is empty then.
 */
export function withResultsTold(
  fields: readonly DefinedField[],
  typed: Readonly<Record<string, string>>,
  told: Readonly<Record<string, string>>,
) {
  const values = withFormulas(fields, typed)
  for (const [{ fieldId: formulaId }, needed] of neededByFormulas(fields)) {
    const numbers = [...needed].filter((field) => !isCalculated(field)).map(({ fieldId }) => fieldId)
    const known = numbers.filter((fieldId) => fieldId in told)
    if (known.length === numbers.length) continue
    const isAsTold = known.every((fieldId) => typed[fieldId] === told[fieldId])
    values[formulaId] = (isAsTold && told[formulaId]) || ''
  }
  return values
}

/**
 * Whether the formula can be calculated. One that names a field twice is refused, and so is one that names a field
 * whose name holds that of an earlier one: too easily, something else is meant.
 */
export function isSoundFormula(fields: readonly DefinedField[], { fieldData }: DefinedField) {
  const names = [...numbersByName(fields).keys()]
  const formula = fieldData ?? ''
  const once = fields
    .filter(isNumber)
    .reduce((text, { fieldName }) => (fieldName ? text.replace(fieldName, () => '1') : text), formula)
  return !Number.isNaN(readFormula(formula, names)?.valueFor(() => 1) ?? NaN) && !Number.isNaN(calculate(once))
}

/** The numbers and formulas that each formula follows from, by way of others as well. */
function neededByFormulas<Field extends DefinedField>(fields: readonly Field[]) {
  const byName = numbersByName(fields)
  const formulas = fields.filter(isCalculated)
  const named = new Map(
    formulas.map((field) => [
      field,
      [...(readFormula(field.fieldData ?? '', byName.keys())?.names ?? [])].map((name) => byName.get(name)!),
    ]),
  )
  return new Map(
    formulas.map((formula) => {
      // Grows while it is gone through.
      const needed = new Set(named.get(formula))
      for (const field of needed) for (const further of named.get(field) ?? []) needed.add(further)
      return [formula, needed]
    }),
  )
}

/** A formula whose own result it needs. */
const findCircle = (fields: readonly DefinedField[]) =>
  [...neededByFormulas(fields)].find(([formula, needed]) => needed.has(formula))?.[0]

/** The formulas that everybody reads, each with a private number that can be reckoned back from its result. */
export const tellingFormulas = (fields: readonly FormField[]) =>
  [...neededByFormulas(fields)].flatMap(([formula, needed]) => {
    const told = formula.ifPrivate === 'N' && [...needed].find(({ ifPrivate }) => ifPrivate === 'Y')
    return told ? [{ formula: formula.fieldName, told: told.fieldName }] : []
  })

const longestFormula = 1000

/** What is wrong with the design, in words for the designer. */
export function problemWithFields(fields: readonly FormField[]) {
  const long = fields.find((field) => isCalculated(field) && field.fieldData.length > longestFormula)
  if (long) return `“${long.fieldName}”的公式不能超过${longestFormula}个字`
  const unsound = fields.find((field) => isCalculated(field) && !isSoundFormula(fields, field))
  if (unsound) return `${unsound.fieldName}公式=${unsound.fieldData}：不正确,请检查`
  const circle = findCircle(fields)
  if (circle) return `${circle.fieldName}公式=${circle.fieldData}：用到了它自己的结果,请检查`
  const isOutOfPlace = fields.some((field, index) => field.ifPrivate === 'Y' && fields[index + 1]?.ifPrivate === 'N')
  if (isOutOfPlace) return '所有隐藏项必须排在内容项的最后面,避免内容项序号空缺'
}

/** What the fields of a new record hold before anybody has typed. */
export function firstValues(fields: readonly DefinedField[]): Record<string, string> {
  const starts: Record<string, string | undefined> = { date: today(), time: nextHour() }
  return Object.fromEntries(fields.map((field) => [field.fieldId, starts[kindOf(field)] ?? '']))
}
