import * as v from 'valibot'
import { isProduct } from '../../products'
import { isDate } from '../../rules/dates'
import { parseDecimal, tooLongMessage } from '../../rules/decimals'
import { maxMoneyWholeDigits, parseMoney } from '../../rules/money'
import { parsePhone, withPlainDigits } from '../../rules/phones'
import { cleanHtml } from './richText'

/** Schemas for the `fields` of endpoints. The app shows their messages, which must tell people what to correct. */

const digits = /^\d{1,18}$/

/**
 * Text. Other programs may send digits, such as a phone number, as a JSON number. The type only allows text, because our
 * own app always sends that.
 */
export const textOrNumber = (message: string) =>
  v.pipe(v.union([v.string(), v.number()], message) as v.GenericSchema<string>, v.transform(String))

export const id = v.pipe(textOrNumber('记录编号不正确'), v.regex(digits, '记录编号不正确'))

/** Id of something that people must choose. The message asks for it if it is missing: "请选择业务员". */
export const chosenId = (message: string) =>
  v.pipe(
    v.union([v.string(), v.number()], message),
    v.check((chosen) => !!chosen, message),
    id,
  )

/** An optional id. Pages may also send "" or null for none. */
export const optionalId = v.optional(
  v.pipe(
    v.union([v.literal(''), v.null(), id], '记录编号不正确'),
    v.transform((value) => value || undefined),
  ),
)

/** Several ids, as a list or joined by commas, in the order sent and with duplicates. */
export const idsAsSent = v.pipe(
  v.union([textOrNumber('记录编号不正确'), v.array(textOrNumber('记录编号不正确'))], '记录编号不正确'),
  v.transform((sent) => (typeof sent === 'string' ? sent.split(',', 1001).filter(Boolean) : sent)),
  v.maxLength(1000, '一次最多选择1000条记录'),
  v.array(v.pipe(v.string(), v.regex(digits, '记录编号不正确'))),
)

/** Several ids, as a list or joined by commas, without duplicates. */
export const ids = v.pipe(
  idsAsSent,
  v.transform((sent) => [...new Set(sent)]),
)

/** Text of at most `most` characters (by default 200), without blanks around it; "" if it is missing. */
export const text = (label: string, most = 200) =>
  v.optional(v.pipe(textOrNumber(`${label}不正确`), v.trim(), v.maxLength(most, `${label}不能超过${most}个字`)), '')

export const requiredText = (label: string, most = 200) =>
  v.pipe(
    textOrNumber(`请输入${label}`),
    v.trim(),
    v.nonEmpty(`请输入${label}`),
    v.maxLength(most, `${label}不能超过${most}个字`),
  )

/** A phone number of any kind, without the invisible characters that copying adds; "" if it is missing. */
export const phone = (label: string, most = 50) =>
  v.optional(
    v.pipe(textOrNumber(`${label}不正确`), v.transform(parsePhone), v.maxLength(most, `${label}不能超过${most}个字`)),
    '',
  )

/** A Chinese mobile number, to which text messages can be sent. */
export const mobile = v.pipe(
  textOrNumber('请输入手机号'),
  v.transform(parsePhone),
  v.regex(/^1\d{10}$/, '请输入正确的手机号'),
)

/** Formatted text, without scripts and the like; see `cleanHtml`. */
export const richText = (label: string) =>
  v.optional(v.pipe(v.string(`${label}不正确`), v.maxLength(100_000, `${label}太长`), v.transform(cleanHtml)), '')

/** "Y" or "N", as the database holds it. */
export const yesNo = v.picklist(['Y', 'N'], '请选择是或否')
/** For filters by a yes/no column: "" finds both. */
export const yesNoOrBoth = v.optional(v.picklist(['Y', 'N', ''], '请选择是或否'), '')

/** A whole number, sent as number or text; by default, from 0 to 1,000,000. An empty text counts as 0. */
export const wholeNumber = (label: string, least = 0, most = 1_000_000) =>
  v.pipe(
    v.union(
      [
        v.number(),
        v.pipe(v.string(), v.transform(withPlainDigits), v.trim(), v.regex(/^-?\d*$/, `${label}必须是整数`)),
      ],
      `${label}必须是整数`,
    ),
    v.transform(Number),
    v.integer(`${label}必须是整数`),
    v.minValue(least, `${label}不能小于${least}`),
    v.maxValue(most, `${label}不能大于${most}`),
  )

export const date = (label: string) => v.pipe(v.string(`请选择${label}`), v.check(isDate, `${label}不正确`))

/** A date, or "" for none. */
export const optionalDate = (label: string) =>
  v.optional(
    v.pipe(
      v.string(),
      v.check((value) => !value || isDate(value), `${label}不正确`),
    ),
    '',
  )

const readNumber = <Typed extends string | number>(
  label: string,
  read: (typed: Typed) => string | undefined,
  example: string,
  digits: [whole: number, decimals: number],
) =>
  v.rawTransform<Typed, string>(({ dataset: { value: typed }, addIssue, NEVER }) => {
    const limit = tooLongMessage(typed, ...digits)
    const number = limit ? undefined : read(typed)
    if (number !== undefined) return number
    addIssue({ message: label + (limit ?? `不正确，请按“${example}”这样输入`) })
    return NEVER
  })

/** An amount as people type it, positive or negative, kept as exact decimal text. */
export const amount = (label: string) =>
  v.pipe(
    textOrNumber(`请输入${label}`),
    v.regex(/\S/, `请输入${label}`),
    v.maxLength(100, `${label}不正确`),
    readNumber(label, parseMoney, '1234.50', [maxMoneyWholeDigits, 2]),
  )

/** An amount that is never below zero. An empty field counts as 0. */
export const amountOrZero = (label: string) =>
  v.optional(
    v.pipe(
      textOrNumber(`请输入${label}`),
      v.transform((typed) => (/\S/.test(typed) ? typed : '0')),
      amount(label),
      v.check((value) => !value.startsWith('-'), `${label}不能小于0`),
    ),
    '0',
  )

/**
 * A quantity or price as people type it, kept as exact decimal text; "" for an empty field. If the text isn't a number,
 * the message shows `example`.
 */
export const decimal = (label: string, decimals = 4, example = '1234.5') =>
  v.pipe(
    v.union([v.string(), v.number()], `请输入${label}`),
    readNumber(label, (typed) => (typed === '' ? '' : parseDecimal(typed, decimals)), example, [12, decimals]),
  )

/** Like `decimal`, with "" for an empty field, but refuses numbers below zero. */
export const decimalFromZero = (label: string, decimals = 4, example?: string) =>
  v.pipe(
    decimal(label, decimals, example),
    v.check((value) => !value.startsWith('-'), `${label}不能小于0`),
  )

/**
 * Rounds a number that a phone or another program has computed, so that digits beyond `decimals` aren't refused. Text
 * that isn't a number passes unchanged: put `decimal` after it.
 */
export const rounded = (label: string, decimals = 4) =>
  v.pipe(
    v.union([v.string(), v.number()], `请输入${label}`),
    v.transform((sent) => parseDecimal(sent, decimals) ?? sent),
  )

/**
 * A price or rate, never below zero; "" for an empty field. Many are the result of a division: 3.33333333 from a
 * calculator is rounded, not refused.
 */
export const price = (label: string, example?: string) => v.pipe(rounded(label), decimalFromZero(label, 4, example))

/** A longitude or latitude, as number or text. */
export const degrees = (label: string, most: 90 | 180) =>
  v.pipe(
    v.union(
      [
        v.number(),
        v.pipe(
          v.string(),
          v.trim(),
          v.regex(/^-?\d{1,3}(\.\d{1,20})?$/, `${label}不正确，请按“${most === 90 ? '30.2477' : '120.1547'}”这样输入`),
        ),
      ],
      `${label}不正确`,
    ),
    v.transform(Number),
    v.minValue(-most, `${label}不正确`),
    v.maxValue(most, `${label}不正确`),
  )

/** "in" for income, "out" for expenses. */
export const inOut = v.picklist(['in', 'out'], '请选择收入或支出')
export const inOutOrBoth = v.optional(v.picklist(['in', 'out', ''], '请选择收入或支出'), '')

export const productId = v.pipe(v.string('请选择产品'), v.check(isProduct, '没有这个产品'))

/** Page number and rows per page of a list. */
export const paging = {
  page: v.optional(wholeNumber('页码', 1), 1),
  rows: v.optional(wholeNumber('每页行数', 1, 1000), 20),
}

/** Like `paging`, for lists that some callers load whole: they send no `rows`. */
export const pagingOrAll = {
  page: paging.page,
  rows: v.optional(wholeNumber('每页行数', 1), 1_000_000),
}
