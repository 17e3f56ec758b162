/**
 * Two people have edited the same record at the same time, and both began with the version `before`. The changes of the
 * person on this phone are in `mine`, those that the server already has in `theirs`. If only one of them has changed a
 * field, that change is taken. Lists whose entries have ids are merged entry by entry. If both have changed a field
 * differently, it is `disputed`, and the form asks the person whose version to take.
 */

import { hasOptions, optionsOf, type DefinedField } from '@/rules/definedFields'

/**
 * Three versions of a value: before both people's changes, as changed on this phone, and as changed by the other
 * person.
 */
interface Versions<Fields> {
  before: Fields
  mine: Fields
  theirs: Fields
}

export interface JoinSettings<Fields> {
  /** Lists whose entries have ids, such as `{ lines: 'lineId' }`: they are merged entry by entry. */
  entries?: Partial<Record<keyof Fields, string>>
  /** Lists in `entries` whose id is a name, such as a status. A renamed entry still counts as the same one. */
  identifiedByName?: readonly (keyof Fields)[]
  /**
   * Groups of fields that depend on each other: if two people have changed different fields of a group, the form asks
   * whose version of the group to take. With `['lines', 'qty', 'paid']`, a changed `qty` in `lines` conflicts with a
   * changed `paid`, but a changed remark in `lines` doesn't. An id and its name, such as `catId` and `catName`, always
   * form a group.
   */
  together?: readonly string[][]
}

type Name<Fields> = keyof Fields & string
type Entry = Record<string, unknown>

/**
 * A merged value, in two versions. If both people have changed the same thing differently, `joined` has the change made
 * on this phone, and `yielding` the other person's. Otherwise both versions are the same.
 */
interface Joined<Value> {
  joined: Value
  yielding: Value
  isDisputed: boolean
}

/** Lists that are merged entry by entry in every form, with the name of their entries' id: attachments and people. */
const entriesOfAll: Readonly<Record<string, string>> = { fileList: 'fileId', people: 'userId' }

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** Whether two values are equal, apart from zeros at the end of amounts: "200" equals "200.00". */
export const isSameValue = (one: unknown, other: unknown) => withoutZeros(one) === withoutZeros(other)
const withoutZeros = (value: unknown) =>
  JSON.stringify(value, (_, part) =>
    typeof part === 'string' ? part.replace(/^(-?\d+)(?:\.0+|(\.\d*[1-9])0+)$/, '$1$2') : part,
  )

/**
 * Merges both people's changes. `disputed` lists the fields that both have changed differently. Of these, `joined` has
 * the values in `mine`, and `yielding` those in `theirs`.
 */
export function joinChanges<Fields extends object>(
  { before, mine, theirs }: Versions<Fields>,
  { entries = {}, identifiedByName = [], together = [] }: JoinSettings<Fields> = {},
) {
  const [joined, yielding] = [{ ...mine }, { ...mine }]
  const disputed: Name<Fields>[][] = []
  const idNameOf = (name: Name<Fields>) => entries[name] ?? entriesOfAll[name]
  const join = (name: Name<Fields>) => {
    const versions = { before: before[name], mine: mine[name], theirs: theirs[name] }
    if (!isDisputed(versions)) {
      if (isSame(mine[name], before[name])) joined[name] = yielding[name] = theirs[name]
      return
    }
    const both =
      name === 'fieldData'
        ? joinOptions({ before, mine, theirs } as unknown as Versions<DefinedField>)
        : joinWithin(versions, { idName: idNameOf(name), isNamed: identifiedByName.includes(name) }, together)
    Object.assign(joined, both && { [name]: both.joined })
    Object.assign(yielding, { [name]: both ? both.yielding : theirs[name] })
    if (!both || both.isDisputed) disputed.push([name])
  }

  for (const names of groupFields(Object.keys(mine) as Name<Fields>[], together)) {
    const parts = together.find((group) => group.includes(names[0]!)) ?? []
    const [was, ours, others] = [before, mine, theirs].map((record) =>
      names.map((name) => whatCounts(record[name], idNameOf(name), parts)),
    )
    if (names.length > 1 && isDisputed({ before: was, mine: ours, theirs: others })) {
      for (const name of names) yielding[name] = theirs[name]
      disputed.push(names)
    } else names.forEach(join)
  }
  return { joined, yielding, disputed }
}

const isDisputed = ({ before, mine, theirs }: Versions<unknown>) =>
  !isSame(mine, before) && !isSame(theirs, before) && !isSameValue(mine, theirs)

/**
 * Reduces the entries of a list to their id and the fields in `parts`. Changes of other fields, such as a remark, then
 * don't conflict with the rest of a group in `together`.
 */
const whatCounts = (value: unknown, idName: string | undefined, parts: readonly string[]) =>
  idName && Array.isArray(value) ? value.map((entry: Entry) => [idName, ...parts].map((part) => entry[part])) : value

/**
 * Groups fields that belong together: those that `together` lists, and those whose names differ only in "Id", "Name" or
 * "Url" at the end, such as "catId" and "catName".
 */
export function groupFields<Field extends string>(names: Field[], together: readonly string[][] = []) {
  const stemOf = (name: Field) => {
    const given = together.findIndex((group) => group.includes(name))
    return given < 0 ? name.replace(/(Id|Name|Url)$/, '') : given
  }
  const groups = new Map<string | number, Field[]>()
  for (const name of names) groups.set(stemOf(name), [...(groups.get(stemOf(name)) ?? []), name])
  return [...groups.values()]
}

/** Merges a field that contains an object or a list. Returns undefined if its parts can't be merged one by one. */
function joinWithin(
  versions: Versions<unknown>,
  { idName, isNamed }: { idName?: string; isNamed: boolean },
  together: readonly string[][],
) {
  if (idName) return joinEntries({ idName, isNamed }, versions as Versions<Entry[]>, together)
  const hasParts = Object.values(versions).every((value) => value && typeof value === 'object' && !Array.isArray(value))
  return hasParts ? joinParts(versions as Versions<Entry>, together) : undefined
}

/** Merges the options of a custom field. Returns undefined if this type of field has none. */
function joinOptions({ before, mine, theirs }: Versions<DefinedField>): Joined<string> | undefined {
  if (![before, mine, theirs].every(hasOptions)) return undefined
  const lists = { before: optionsOf(before), mine: optionsOf(mine), theirs: optionsOf(theirs) }
  const asEntries = (list: string[]) => list.map((name) => ({ name }))
  const both = joinEntries({ idName: 'name', isNamed: true }, mapVersions(lists, asEntries), [])
  const inText = (entries: Entry[]) => entries.map(({ name }) => name).join()
  return both && { ...both, joined: inText(both.joined), yielding: inText(both.yielding) }
}

function joinParts({ before, mine, theirs }: Versions<Entry>, together: readonly string[][]): Joined<Entry> {
  const none = Object.fromEntries(Object.keys({ ...before, ...theirs }).map((name) => [name, undefined]))
  const { disputed, ...both } = joinChanges({ before, mine: { ...none, ...mine }, theirs }, { together })
  return { ...both, isDisputed: disputed.length > 0 }
}

/**
 * Merges two people's versions of a list. If the person on this phone has rearranged the entries, their order wins,
 * else the other person's. Returns undefined if an id occurs twice.
 */
function joinEntries(
  { idName, isNamed }: { idName: string; isNamed: boolean },
  lists: Versions<Entry[]>,
  together: readonly string[][],
): Joined<Entry[]> | undefined {
  const idsOf = (list: Entry[]) => {
    // A new entry has no id yet: the entry itself serves as its key.
    const ids = list.map((entry) => entry[idName] || entry)
    return isNamed
      ? formerNames(
          ids,
          lists.before.map((entry) => entry[idName]),
        )
      : ids
  }
  const { before, mine, theirs } = mapVersions(lists, (list) => {
    const ids = idsOf(list)
    return new Map(list.map((entry, index) => [ids[index], entry]))
  })
  if (before.size + mine.size + theirs.size < Object.values(lists).flat().length) return undefined
  const [keys, others] = [[...mine.keys()], [...theirs.keys()]]
  const isReordered = !isSame(among(keys, before), among([...before.keys()], mine))
  const both: Joined<Entry[]> = { joined: [], yielding: [], isDisputed: false }

  for (const id of isReordered ? inOneOrder(keys, others) : inOneOrder(others, keys)) {
    const entry = joinEntry({ before: before.get(id), mine: mine.get(id), theirs: theirs.get(id) }, together)
    if (entry.joined) both.joined.push(entry.joined)
    if (entry.yielding) both.yielding.push(entry.yielding)
    both.isDisputed ||= entry.isDisputed
  }
  return both
}

const among = (ids: unknown[], others: ReadonlyMap<unknown, unknown>) => ids.filter((id) => others.has(id))

const mapVersions = <Value, Mapped>({ before, mine, theirs }: Versions<Value>, map: (value: Value) => Mapped) => ({
  before: map(before),
  mine: map(mine),
  theirs: map(theirs),
})

/** Merges an entry that some versions may lack, because it was added or removed. */
function joinEntry(
  { before, mine, theirs }: Versions<Entry | undefined>,
  together: readonly string[][],
): Joined<Entry | undefined> {
  if (mine && theirs) return joinParts({ before: before ?? {}, mine, theirs }, together)
  const left = mine ?? theirs
  if (!before) return { joined: left, yielding: left, isDisputed: false }
  const isRemoved = isSame(left, before)
  return isRemoved
    ? { joined: undefined, yielding: undefined, isDisputed: false }
    : { joined: mine, yielding: theirs, isDisputed: true }
}

/**
 * Returns the name by which to recognize each entry: its former one, if it was renamed. A new name in the place of a
 * removed one counts as a renaming.
 */
function formerNames(names: unknown[], before: unknown[]) {
  let index = -1
  return names.map((name) => {
    const isKnown = before.includes(name)
    const next = before[index + 1]
    if (!isKnown && (next === undefined || names.includes(next))) return name
    index = isKnown ? before.indexOf(name) : index + 1
    return before[index]
  })
}

/**
 * Merges two lists of keys, in the order of `first`. Keys that only `second` has keep their place among the common
 * ones: [1, 2, 3] and [1, 9, 3] become [1, 2, 9, 3].
 */
function inOneOrder(first: unknown[], second: unknown[]) {
  const order = [...first]
  for (const [index, key] of second.entries()) {
    if (order.includes(key)) continue
    const above = order.indexOf(second[index - 1])
    const next = order.findIndex((other, at) => at > above && second.includes(other))
    order.splice(next < 0 ? order.length : next, 0, key)
  }
  return order
}
