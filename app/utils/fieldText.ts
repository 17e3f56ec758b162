type Values = Readonly<Record<string, unknown>>

/** Ids and coordinates say nothing to people. */
const isForMachines = (name: string) => /(Id|Jd|Wd)$/.test(name)
const areValues = (value: unknown): value is Values => !!value && typeof value === 'object' && !Array.isArray(value)

/**
 * Fields within a field are told one by one, as far as they differ. The form may have a label for each of them, or one for
 * all.
 */
export function partsOf(names: string[], mine: object, theirs: object) {
  const [ours, others] = [mine, theirs].map((record) => (record as Values)[names[0]!])
  if (names.length > 1 || !areValues(ours) || !areValues(others)) {
    return [{ names, labelled: names, mine: mine as Values, theirs: theirs as Values }]
  }
  return Object.keys(ours)
    .filter((name) => !isForMachines(name) && JSON.stringify(ours[name]) !== JSON.stringify(others[name]))
    .map((name) => ({ names: [name], labelled: [name, ...names], mine: ours, theirs: others }))
}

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
  const told = names.length > 1 ? names.filter((name) => !isForMachines(name)) : names
  const texts = told.map((name) => {
    const [value, otherValue] = [record[name], other[name]]
    if (!value || typeof value !== 'object') return aroundDifference(textOfValue(value), textOfValue(otherValue))
    return (
      differing(value, otherValue ?? {})
        .map(entryText)
        .filter(Boolean)
        .join('、') || '（无）'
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
