import * as v from 'valibot'
import { bodyOf, sampleOf, type SampleTeam } from '../server/calls/sampleCalls'

/** What fits into a body beside the rest. */
const mostBytes = 950_000

/** What texts are filled with: some mean something to the server, such as formatted text or several ids. */
const fillings = ['a', '文', '1', '1,', '(', '+1', '<b>', '<a b=c ', '<img src=', '%_', '{"a":', '[']

const sizeOf = (value: unknown) => Buffer.byteLength(JSON.stringify(value) ?? '')

/** Calls that end quickly with less than this do so with everything that the field accepts. */
const fewBytes = 1000

/** The body with one field after the other made as large as the field accepts, and with the widest limits. */
export function* costliestBodies(fields: v.ObjectEntries, usual: Record<string, unknown>, team: SampleTeam) {
  yield { body: usual, what: 'usual' }
  const widest = Object.entries(fields).flatMap(([name, field]) => {
    const limit = (/^start/.test(name) ? earliest : latest).find((value) => v.is(field, value))
    return limit === undefined || v.is(field, 'a') || /id$/i.test(name) ? [] : [[name, limit]]
  })
  yield { body: { ...usual, ...Object.fromEntries(widest) }, what: 'widest' }
  for (const [name, field] of Object.entries(fields)) {
    for (const { value, what } of largest(name, field, team)) {
      if (sizeOf(value) > fewBytes) yield { body: { ...usual, [name]: value }, what: `${name}: ${what}` }
    }
  }
}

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

function* largest(name: string, field: any, team: SampleTeam): Generator<Large> {
  const accepts = (value: unknown) => v.is(field, value)
  for (const part of partsOf(field)) {
    if (part.type === 'string') {
      const length = Math.max(...['a', '1', '1,'].map((digit) => most((times) => digit.repeat(times), accepts)))
      for (const filling of length > fewBytes ? fillings : ['a']) {
        yield { value: filling.repeat(length / filling.length), what: `${length} of ${filling}` }
      }
    }
    if (part.type === 'array') {
      const usual = sampleOf(name, part.item, team)
      for (const { value, what } of [{ value: usual, what: 'usual' }, ...largest(name, part.item, team)]) {
        const length = most((times) => Array(times).fill(value), accepts)
        yield { value: Array(length).fill(value), what: `${length} × [${what}]` }
      }
    }
    if (part.type === 'object') {
      const usual = bodyOf(part.entries, team)
      for (const [member, entry] of Object.entries(part.entries)) {
        for (const { value, what } of largest(member, entry, team)) {
          yield { value: { ...usual, [member]: value }, what: `${member}: ${what}` }
        }
      }
    }
  }
}

/** Texts, lists and objects that the field may hold, by the way it is made. */
function partsOf(field: any): any[] {
  if (field.pipe) return partsOf(field.pipe[0])
  if (field.wrapped) return partsOf(field.wrapped)
  if (field.options && field.type !== 'picklist') return field.options.flatMap(partsOf)
  return [field]
}

/** How often something can be repeated until the field refuses it, or the body gets too long. */
function most(repeat: (times: number) => unknown, accepts: (value: unknown) => boolean) {
  let [taken, refused] = [0, Math.floor(mostBytes / sizeOf(repeat(1))) + 1]
  let times = refused - 1
  while (refused - taken > 1 + taken / 50) {
    if (accepts(repeat(times))) taken = times
    else refused = times
    times = taken ? Math.ceil((taken + refused) / 2) : Math.ceil(refused / 8)
  }
  return taken
}
