type Values = Readonly<Record<string, unknown>>

/** Ids and coordinates say nothing to people. */
const isForMachines = (name: string) => /(Id|Jd|Wd)$/.test(name)
const areValues = (value: unknown): value is Values => !!value && typeof value === 'object' && !Array.isArray(value)

/** What of these fields, which belong together, differs. Fields within a field are told one by one. */
export function partsOf(names: string[], mine: object, theirs: object) {
  const [ours, others] = [mine as Values, theirs as Values]
  const [field] = names as [string]
  const [inner, otherInner] = [ours[field], others[field]]
  const isWhole = names.length > 1 || !areValues(inner) || !areValues(otherInner)
  if (isWhole) return [{ names: differingNames(names, ours, others), within: '', mine: ours, theirs: others }]
  return differingNames(Object.keys(inner), inner, otherInner)
    .filter((name) => !isForMachines(name))
    .map((name) => ({ names: [name], within: field, mine: inner, theirs: otherInner }))
}

const differingNames = (names: string[], ours: Values, others: Values) =>
  names.filter((name) => JSON.stringify(ours[name]) !== JSON.stringify(others[name]))

/**
 * In words what fields that belong together hold; their ids say nothing to people. Of a list it tells the entries that
 * the `other` record hasn't got.
 */
export function textOf(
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
  const place = letters.findIndex((letter, place) => letter !== others[place])
  return place < 0 ? letters.length : place
}

export function textOfValue(value: unknown) {
  const text = String(value ?? '')
  if (text === 'Y') return '是'
  if (text === 'N') return '否'
  return text.replace(/<[^>]*>/g, ' ').trim()
}

/** A line is known by its name and what it counts. */
function textOfEntry(entry: unknown) {
  if (!entry || typeof entry !== 'object') return textOfValue(entry)
  const told = Object.entries(entry).filter(([name, value]) => /(Name|^text|[qQ]ty|[aA]mt|price)$/.test(name) && value)
  const texts = told.length ? told.map(([, value]) => value) : Object.values(entry)
  return texts.filter((text) => typeof text !== 'object').join(' ')
}
