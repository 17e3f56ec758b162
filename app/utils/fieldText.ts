const isIdName = (name: PropertyKey) => /Id$/.test(String(name))

/** In words what fields that belong together hold; their ids say nothing to people. */
export function textOf<Fields>(names: readonly (keyof Fields)[], record: Fields) {
  const told = names.length > 1 ? names.filter((name) => !isIdName(name)) : names
  return told.map((name) => textOfValue(record[name])).find(Boolean) ?? '（空）'
}

function textOfValue(value: unknown): string {
  if (Array.isArray(value)) return value.map(textOfEntry).join('、')
  if (value && typeof value === 'object') return textOfEntry(value)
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
