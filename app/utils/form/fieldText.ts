import { groupFields, isSameValue } from './mergeChanges'

type Values = Readonly<Record<string, unknown>>

/** Whether people can't make sense of the field, because it is an id or a coordinate. */
const isForMachines = (name: string) => /(Id|Jd|Wd)$/.test(name)
const areValues = (value: unknown): value is Values => !!value && typeof value === 'object' && !Array.isArray(value)

/** Describes in words how two people's versions of the disputed fields differ, for `DisputeSheet`. */
export function disputedFieldTexts(
  disputed: readonly string[][],
  mine: object,
  theirs: object,
  entryText?: (entry: any) => string,
) {
  const rows = disputed
    .flatMap((names) => partsOf(names, mine as Values, theirs as Values))
    .map(({ names, within, mine, theirs }) => ({
      names,
      within,
      mine: textOf(names, mine, theirs, entryText),
      theirs: textOf(names, theirs, mine, entryText),
    }))
  const relevant = rows.filter((row) => row.mine !== row.theirs)
  return relevant.length ? relevant : rows
}

/**
 * Returns the fields whose values differ, grouped if they belong together. If a field holds an object, returns the
 * differing fields inside it.
 */
function partsOf(names: string[], mine: Values, theirs: Values) {
  const [field] = names as [string]
  const [inner, otherInner] = [mine[field], theirs[field]]
  if (names.length > 1 || !areValues(inner) || !areValues(otherInner)) {
    const groups = groupFields(differingNames(names, mine, theirs))
    const relevant = groups.filter((group) => !group.every(isForMachines))
    return (relevant.length ? relevant : groups).map((group) => ({ names: group, within: '', mine, theirs }))
  }
  return differingNames(Object.keys(inner), inner, otherInner)
    .filter((name) => !isForMachines(name))
    .map((name) => ({ names: [name], within: field, mine: inner, theirs: otherInner }))
}

const differingNames = (names: string[], ours: Values, others: Values) =>
  names.filter((name) => !isSameValue(ours[name], others[name]))

/** Describes the content of fields in words, without ids. In a list, describes only entries that `other` lacks. */
function textOf(
  names: readonly string[],
  record: Values,
  other: Values,
  entryText: (entry: any) => string = textOfEntry,
) {
  const forPeople = names.filter((name) => !isForMachines(name))
  const readable = forPeople.length ? forPeople : names
  const texts = readable.map((name) => {
    const [value, otherValue] = [record[name], other[name]]
    if (!value || typeof value !== 'object') return aroundDifference(textOfValue(value), textOfValue(otherValue))
    return (
      differing(value, otherValue ?? {})
        .map(entryText)
        .filter(Boolean)
        .join('\n') || '（无）'
    )
  })
  return texts.filter(Boolean).join(' ') || '（空）'
}

/** Returns the entries that `otherList` lacks, or all of them if only the order differs. */
function differing(list: object, otherList: object) {
  const entries = Object.values(list)
  const others = new Set(Object.values(otherList).map((entry) => JSON.stringify(entry)))
  const own = entries.filter((entry) => !others.has(JSON.stringify(entry)))
  return own.length || entries.length !== others.size ? own : entries
}

/** Shortens a long text to the part that differs from `other`, with a few characters around it. */
function aroundDifference(text: string, other: string) {
  const [letters, others] = [[...text], [...other]]
  if (letters.length < 60) return text
  const context = 12
  const first = sharedStart(letters, others) - context
  const last = letters.length - sharedStart(letters.toReversed(), others.toReversed()) + context
  const shown = letters.slice(Math.max(first, 0), Math.max(last, first + 2 * context))
  return `${first > 0 ? '…' : ''}${shown.join('')}${last < letters.length ? '…' : ''}`
}

function sharedStart(letters: string[], others: string[]) {
  const index = letters.findIndex((letter, index) => letter !== others[index])
  return index < 0 ? letters.length : index
}

/**
 * Returns the text by which people read a single value, such as "是" for "Y". Leaves out HTML tags. Not for lists and
 * objects.
 */
export function textOfValue(value: unknown) {
  const text = String(value ?? '')
  if (text === 'Y') return '是'
  if (text === 'N') return '否'
  return text.replace(/<[^<>]*>/g, ' ').trim()
}

/** Describes an entry of a list by its name, quantity and amounts, or by all its values if it has none of these. */
function textOfEntry(entry: unknown) {
  if (!entry || typeof entry !== 'object') return textOfValue(entry)
  const readable = Object.entries(entry).filter(
    ([name, value]) => /(Name|^text|[qQ]ty|[aA]mt|price)$/.test(name) && value,
  )
  const texts = readable.length ? readable.map(([, value]) => value) : Object.values(entry)
  return texts.filter((text) => typeof text !== 'object').join(' ')
}
