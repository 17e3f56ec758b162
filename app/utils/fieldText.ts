type Values = Readonly<Record<string, unknown>>

const isIdName = (name: string) => /Id$/.test(name)
const areValues = (value: unknown): value is Values => !!value && typeof value === 'object' && !Array.isArray(value)

/** Fields within a field are told one by one, as far as they differ: each has a label of its own in the form. */
export function partsOf(names: string[], mine: object, theirs: object) {
  const [ours, others] = [mine, theirs].map((record) => (record as Values)[names[0]!])
  if (names.length > 1 || !areValues(ours) || !areValues(others)) {
    return [{ names, mine: mine as Values, theirs: theirs as Values }]
  }
  const differing = Object.keys(ours).filter((name) => JSON.stringify(ours[name]) !== JSON.stringify(others[name]))
  return differing.map((name) => ({ names: [name], mine: ours, theirs: others }))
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
  const told = names.length > 1 ? names.filter((name) => !isIdName(name)) : names
  const texts = told.map((name) => {
    const [value, otherValue] = [record[name], other[name]]
    if (!value || typeof value !== 'object') return textOfValue(value)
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

function textOfValue(value: unknown) {
  const text = String(value ?? '')
  if (text === 'Y') return '是'
  if (text === 'N') return '否'
  return text.replace(/<[^>]*>/g, ' ').trim()
}

/** A line is known by its name and what it counts. */
function textOfEntry(entry: unknown) {
  if (!entry || typeof entry !== 'object') return textOfValue(entry)
  const told = Object.entries(entry).filter(([name, value]) => /(Name|^text|[qQ]ty|[aA]mt|price)$/.test(name) && value)
  return told.map(([, value]) => String(value)).join(' ')
}
