import * as v from 'valibot'
import { refuseOversized } from '../server/calls/defaultLimits'
import { sampleBody, sampleValue, type SampleTeam } from '../server/testing/sampleCalls'

/** Size up to which request bodies are filled, in bytes: the server refuses those over 1 MB. */
export const maxBodyBytes = 950_000

/**
 * Texts that are repeated to fill a field. Many look like something that the server parses, such as HTML, JSON or
 * several ids.
 */
const fillings = ['a', '文', '1', '1,', '(', '+1', '<b>', '<a b=c ', '<img src=', '%_', '{"a":', '[']

/**
 * Texts that take long to parse once `mislead` has repeated them and appended an "x". Slow regular expressions try many
 * ways to match before they fail at the "x". Unicode normalization has to sort the combining marks of the last text.
 */
const misleading = ['1', ' ', '\u0300\u0316']
const mislead = (filling: string, length: number) => filling.repeat(length / filling.length - 1) + 'x'

type Accepts = (field: any) => (value: unknown) => boolean
const isTaken: Accepts = (field) => (value) => v.is(field, value)
/** True for a value within the server's size limits: the server parses it, even if it then refuses it. */
const isRead: Accepts = (field) => (value) => {
  try {
    refuseOversized({ field }, { field: value })
    return true
  } catch {
    return false
  }
}

export const sizeOf = (value: unknown) => Buffer.byteLength(JSON.stringify(value) ?? '')

/** Values with fewer bytes are too small to slow a call down. */
const fewBytes = 1000

/** Yields the usual request body, then one with the widest range: the earliest start date, the latest end date… */
export function* usualAndWidestBodies(fields: v.ObjectEntries, usual: Record<string, unknown>) {
  yield { body: usual, what: 'usual' }
  const widest = Object.entries(fields).flatMap(([name, field]) => {
    const limit = (/^start/.test(name) ? earliest : latest).find((value) => v.is(field, value))
    return limit === undefined || v.is(field, 'a') || /id$/i.test(name) ? [] : [[name, limit]]
  })
  const body = { ...usual, ...Object.fromEntries(widest) }
  yield { body, what: 'widest' }
  // On the page with the highest number, a list is empty: also ask for the first page.
  if ('page' in fields) yield { body: { ...body, page: 1 }, what: 'widest, first page' }
}

/** Yields the bodies of `usualAndWidestBodies`, then bodies in which one field is as large as possible. */
export function* costliestBodies(fields: v.ObjectEntries, usual: Record<string, unknown>, team: SampleTeam) {
  yield* usualAndWidestBodies(fields, usual)
  for (const [name, field] of Object.entries(fields)) {
    for (const accepts of [isTaken, isRead]) {
      for (const { value, what } of largest(name, field, team, accepts)) {
        if (sizeOf(value) > fewBytes) yield { body: { ...usual, [name]: value }, what: `${name}: ${what}` }
      }
    }
  }
  for (const [name, value] of Object.entries(unlisted(team))) yield { body: { ...usual, [name]: value }, what: name }
}

/** Yields for each field the largest value that it accepts, with texts like "aaaa". */
export function* largestValues(fields: v.ObjectEntries, team: SampleTeam) {
  for (const [name, field] of Object.entries(fields)) {
    for (const { value } of largest(name, field, team, isTaken, ['a'])) yield { name, value: withRowNumbers(value) }
  }
}

/** Gives rows with an `itemId` different ids: the server would take rows with the same id for a single row. */
const withRowNumbers = (value: unknown) =>
  Array.isArray(value) ? value.map((row, index) => (row?.itemId ? { ...row, itemId: index + 1 } : row)) : value

/** Large values for fields that the server reads although the endpoint doesn't define them. */
const unlisted = ({ id }: SampleTeam) => ({
  asOf: `1:999999999:${fillBody('1,')}`,
  formId: fillBody('1'),
  wxFormId: fillBody('1'),
  [`${id}_price`]: fillBody('1') + 'x',
})
const fillBody = (filling: string) => filling.repeat(maxBodyBytes / filling.length)

const earliest = [
  '0001-01-01',
  '0001-01',
  '000101',
  '1000-01-01',
  '1000-01',
  '100001',
  '1900-01-01',
  '1900-01',
  '190001',
]
const latest = ['9999-12-31', '9999-12', '999912', '9999年12月', 9999, 1e9, 1e6, 1000, 100]

interface Large {
  value: unknown
  what: string
}

function* largest(name: string, field: any, team: SampleTeam, isAccepted: Accepts, texts = fillings): Generator<Large> {
  const accepts = isAccepted(field)
  for (const part of partsOf(field)) {
    if (part.type === 'string') {
      const length = Math.max(...['a', '1', '1,'].map((digit) => maxRepeats((times) => digit.repeat(times), accepts)))
      for (const filling of length <= fewBytes ? ['a'] : isAccepted === isTaken ? texts : []) {
        yield { value: filling.repeat(length / filling.length), what: `${length} of ${filling}` }
      }
      for (const filling of length > fewBytes && texts === fillings ? misleading : []) {
        yield { value: mislead(filling, length), what: `${length} of ${filling} with an x` }
      }
    }
    if (part.type === 'array') {
      const usual = isAccepted === isTaken ? [{ value: sampleValue(name, part.item, team), what: 'usual' }] : []
      for (const { value, what } of [...usual, ...largest(name, part.item, team, isAccepted, texts)]) {
        const length = maxRepeats((times) => Array(times).fill(value), accepts)
        yield { value: Array(length).fill(value), what: `${length} × [${what}]` }
      }
    }
    if (part.type === 'object') {
      const usual = sampleBody(part.entries, team)
      for (const [member, entry] of Object.entries(part.entries)) {
        for (const { value, what } of largest(member, entry, team, isAccepted, texts)) {
          yield { value: { ...usual, [member]: value }, what: `${member}: ${what}` }
        }
      }
    }
  }
}

/** Returns the schemas inside a field's schema: those of the texts, lists and objects that it accepts. */
function partsOf(field: any): any[] {
  if (field.pipe) return partsOf(field.pipe[0])
  if (field.wrapped) return partsOf(field.wrapped)
  if (field.options && field.type !== 'picklist') return field.options.flatMap(partsOf)
  return [field]
}

/** Returns roughly the largest number of repetitions that the field accepts and that fit into the request body. */
function maxRepeats(repeat: (times: number) => unknown, accepts: (value: unknown) => boolean) {
  let [taken, refused] = [0, Math.floor(maxBodyBytes / sizeOf(repeat(1))) + 1]
  let times = refused - 1
  while (refused - taken > 1 + taken / 50) {
    if (accepts(repeat(times))) taken = times
    else refused = times
    times = taken ? Math.ceil((taken + refused) / 2) : Math.ceil(refused / 8)
  }
  return taken
}
