const isIdName = (name: PropertyKey) => /Id$/.test(String(name))

/**
 * In words what fields that belong together hold; their ids say nothing to people. Of a list it tells the entries that
 * the `other` record hasn't got.
 */
export function textOf<Fields>(
  names: readonly (keyof Fields)[],
  record: Fields,
  other: Fields,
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
