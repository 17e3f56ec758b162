/** What two people have made of one record, of which both began with `before`. */
interface Versions<Fields> {
  before: Fields
  mine: Fields
  theirs: Fields
}

export interface JoinSettings<Fields> {
  /** Lists whose entries have a lasting id, and its name: what either changed in another entry is kept. */
  entries?: Partial<Record<keyof Fields, string>>
  /** Fields that only make sense together, beside an id and its name. */
  together?: readonly string[][]
}

type Name<Fields> = keyof Fields & string
type Entry = Record<string, unknown>

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/**
 * Joins both people's changes. What both have changed, and differently, is in `disputed` by the names of the fields,
 * and stays as it is in `mine`.
 */
export function joinChanges<Fields extends object>(
  { before, mine, theirs }: Versions<Fields>,
  { entries = {}, together = [] }: JoinSettings<Fields> = {},
) {
  const joined = { ...mine }
  const disputed: Name<Fields>[][] = []
  for (const names of groupsOf(Object.keys(mine) as Name<Fields>[], together)) {
    const [was, ours, others] = [before, mine, theirs].map((record) => names.map((name) => record[name]))
    if (isSame(others, was) || isSame(ours, others)) continue
    if (isSame(ours, was)) {
      for (const name of names) joined[name] = theirs[name]
      continue
    }
    const idName = entries[names[0]!]
    const versions = { before: was![0], mine: ours![0], theirs: others![0] }
    const both =
      names.length > 1
        ? undefined
        : idName
          ? joinEntries(idName, versions as Versions<Entry[]>, together)
          : joinParts(versions, together)
    if (both) joined[names[0]!] = both as Fields[Name<Fields>]
    else disputed.push(names)
  }
  return { joined, disputed }
}

/** "catId" and "catName" say the same in two ways, and so do a picture's id and its address. */
function groupsOf<Field extends string>(names: Field[], together: readonly string[][]) {
  const stemOf = (name: Field) => {
    const given = together.findIndex((group) => group.includes(name))
    return given < 0 ? name.replace(/(Id|Name|Url)$/, '') : given
  }
  const groups = new Map<string | number, Field[]>()
  for (const name of names) groups.set(stemOf(name), [...(groups.get(stemOf(name)) ?? []), name])
  return [...groups.values()]
}

/** For a field that holds fields in turn. */
function joinParts(versions: Versions<unknown>, together: readonly string[][]) {
  const hasParts = Object.values(versions).every((value) => value && typeof value === 'object' && !Array.isArray(value))
  if (!hasParts) return undefined
  const { before, mine, theirs } = versions as Versions<Entry>
  const none = Object.fromEntries(Object.keys({ ...before, ...theirs }).map((name) => [name, undefined]))
  const { joined, disputed } = joinChanges({ before, mine: { ...none, ...mine }, theirs }, { together })
  return disputed.length ? undefined : joined
}

/** The list of both, in my order; nothing where both have changed the same entry differently. */
function joinEntries(idName: string, { before, mine, theirs }: Versions<Entry[]>, together: readonly string[][]) {
  const idsOf = (list: Entry[]) => list.flatMap(({ [idName]: id }) => (id ? [id] : []))
  if ([before, mine, theirs].some((list) => new Set(idsOf(list)).size < idsOf(list).length)) return undefined
  const find = (list: Entry[], { [idName]: id }: Entry) => list.find((entry) => id && entry[idName] === id)
  const joined: Entry[] = []
  for (const entry of mine) {
    const [was, other] = [find(before, entry), find(theirs, entry)]
    if (!was) {
      if (other && !isSame(entry, other)) return undefined
      joined.push(entry)
    } else if (!other) {
      if (!isSame(entry, was)) return undefined
    } else {
      const both = joinChanges({ before: was, mine: entry, theirs: other }, { together })
      if (both.disputed.length) return undefined
      joined.push(both.joined)
    }
  }
  for (const [place, entry] of theirs.entries()) {
    if (find(mine, entry)) continue
    const was = find(before, entry)
    if (was && !isSame(entry, was)) return undefined
    if (was) continue
    const above = place ? joined.findIndex((other) => other[idName] === theirs[place - 1]![idName]) : -1
    joined.splice(above + 1 || (place ? joined.length : 0), 0, entry)
  }
  return joined
}
