import { groupsOf, meansSame } from './joinChanges'

type Values = Readonly<Record<string, unknown>>

/** Ids and coordinates say nothing to people. */
const isForMachines = (name: string) => /(Id|Jd|Wd)$/.test(name)
const areValues = (value: unknown): value is Values => !!value && typeof value === 'object' && !Array.isArray(value)

/** What two people have made of the fields that they dispute, in words. */
export function disputedRows(
  disputed: readonly string[][],
  mine: object,
  theirs: object,
  entryText?: (entry: any) => string,
) {
  const rows = disputed
    .flatMap((names) => partsOf(names, mine as Values, theirs as Values))
    .map(({ names, within, mine, theirs }) => ({
      ...{ names, within },
      mine: textOf(names, mine, theirs, entryText),
      theirs: textOf(names, theirs, mine, entryText),
    }))
  const telling = rows.filter((row) => row.mine !== row.theirs)
  return telling.length ? telling : rows
}

/** What of these fields, which belong together, differs. Fields within a field are told one by one, too. */
function partsOf(names: string[], mine: Values, theirs: Values) {
  const [field] = names as [string]
  const [inner, otherInner] = [mine[field], theirs[field]]
  if (names.length > 1 || !areValues(inner) || !areValues(otherInner)) {
    const groups = groupsOf(differingNames(names, mine, theirs))
    const telling = groups.filter((group) => !group.every(isForMachines))
    return (telling.length ? telling : groups).map((group) => ({ names: group, within: '', mine, theirs }))
  }
  return differingNames(Object.keys(inner), inner, otherInner)
    .filter((name) => !isForMachines(name))
    .map((name) => ({ names: [name], within: field, mine: inner, theirs: otherInner }))
}

const differingNames = (names: string[], ours: Values, others: Values) =>
  names.filter((name) => !meansSame(ours[name], others[name]))

/**
 * In words what fields that belong together hold; their ids say nothing to people. Of a list it tells the entries that
 * the `other` record hasn't got.
 */
function textOf(
  names: readonly string[],
  record: Values,
  other: Values,
  entryText: (entry: any) => string = textOfEntry,
) {
  const forPeople = names.filter((name) => !isForMachines(name))
  const told = forPeople.length ? forPeople : names
  const texts = told.map((name) => {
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

/** All of them where only the order differs. */
function differing(list: object, otherList: object) {
  const entries = Object.values(list)
  const others = new Set(Object.values(otherList).map((entry) => JSON.stringify(entry)))
  const own = entries.filter((entry) => !others.has(JSON.stringify(entry)))
  return own.length || entries.length !== others.size ? own : entries
}

/** Of a long text, what it has in common with the other at both ends is only hinted at. */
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

export function textOfValue(value: unknown) {
  const text = String(value ?? '')
  if (text === 'Y') return '是'
  if (text === 'N') return '否'
  return text.replace(/<[^<>]*>/g, ' ').trim()
}

/** A line is known by its name and what it counts. */
function textOfEntry(entry: unknown) {
  if (!entry || typeof entry !== 'object') return textOfValue(entry)
  const told = Object.entries(entry).filter(([name, value]) => /(Name|^text|[qQ]ty|[aA]mt|price)$/.test(name) && value)
  const texts = told.length ? told.map(([, value]) => value) : Object.values(entry)
  return texts.filter((text) => typeof text !== 'object').join(' ')
}
