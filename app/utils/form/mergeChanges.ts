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

export interface MergeSettings<Fields> {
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

type Entry = Record<string, unknown>

/** The settings of a form, with the lists that are merged entry by entry in every form. */
interface AllMergeSettings {
  entries: Readonly<Record<string, string | undefined>>
  identifiedByName: readonly PropertyKey[]
  together: readonly string[][]
  /** The version to take if both people have changed the same thing differently. */
  preferred: 'mine' | 'theirs'
}

/** Lists that are merged entry by entry in every form, with the name of their entries' id: attachments and people. */
const entriesOfAll = { fileList: 'fileId', people: 'userId' }

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** Whether two values are equal, apart from zeros at the end of amounts: "200" equals "200.00". */
export const isSameValue = (one: unknown, other: unknown) => withoutZeros(one) === withoutZeros(other)
const withoutZeros = (value: unknown) =>
  JSON.stringify(value, (_, part) =>
    typeof part === 'string' ? part.replace(/^(-?\d+)(?:\.0+|(\.\d*[1-9])0+)$/, '$1$2') : part,
  )

/**
 * Merges both people's changes. `disputed` lists the fields that both have changed differently. Of these, `merged` has
 * the values in `mine`, and `withTheirs` those in `theirs`.
 */
export function mergeChanges<Fields extends object>(
  versions: Versions<Fields>,
  { entries, identifiedByName = [], together = [] }: MergeSettings<Fields> = {},
) {
  const settings = { entries: { ...entriesOfAll, ...entries }, identifiedByName, together }
  const mergeFor = (preferred: 'mine' | 'theirs') =>
    mergeFields(versions as Versions<Entry>, { ...settings, preferred }) as Fields
  const [merged, withTheirs] = [mergeFor('mine'), mergeFor('theirs')]
  const disputed = groupFields(Object.keys(merged) as (keyof Fields & string)[], together).filter((names) =>
    names.some((name) => !isSame(merged[name], withTheirs[name])),
  )
  return { merged, withTheirs, disputed }
}

function mergeFields(versions: Versions<Entry>, settings: AllMergeSettings) {
  const { entries, together, preferred } = settings
  const merged = { ...versions.before, ...versions.theirs, ...versions.mine }
  for (const names of groupFields(Object.keys(merged), together)) {
    const parts = together.find((group) => group.includes(names[0]!)) ?? []
    const relevant = mapVersions(versions, (record) =>
      names.map((name) => whatCounts(record[name], entries[name], parts)),
    )
    const isGroupDisputed = names.length > 1 && isDisputed(relevant)
    for (const name of names)
      merged[name] = isGroupDisputed ? versions[preferred][name] : mergeField(name, versions, settings)
  }
  return merged
}

function mergeField(name: string, versions: Versions<Entry>, settings: AllMergeSettings) {
  const values = mapVersions(versions, (record) => record[name])
  if (isDisputed(values)) {
    const fields = versions as Versions<unknown> as Versions<DefinedField>
    if (name === 'fieldData' && Object.values(fields).every(hasOptions))
      return mergeEntries(mapVersions(fields, optionsOf), '', true, settings).join()
    const idName = settings.entries[name]
    if (idName && Object.values(values).every(Array.isArray))
      return mergeEntries(values as Versions<unknown[]>, idName, settings.identifiedByName.includes(name), settings)
  }
  return mergeValue(values, settings)
}

/** Merges any value but a list with ids. An entry that was added or removed is undefined in the versions without it. */
function mergeValue(versions: Versions<unknown>, settings: AllMergeSettings) {
  const { before, mine, theirs } = versions
  if (!isDisputed(versions)) return isSame(mine, before) ? theirs : mine
  const objects = { before: before === undefined ? {} : before, mine, theirs }
  const hasParts = Object.values(objects).every((value) => value && typeof value === 'object' && !Array.isArray(value))
  return hasParts ? mergeFields(objects as Versions<Entry>, settings) : versions[settings.preferred]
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

/**
 * Merges two people's versions of a list. If the person on this phone has rearranged the entries, their order wins,
 * else the other person's. If an id occurs twice, returns the preferred list as it is.
 */
function mergeEntries(lists: Versions<unknown[]>, idName: string, isNamed: boolean, settings: AllMergeSettings) {
  // New entries have no id yet, and texts never have one: they serve as their own keys.
  const idsOf = (list: unknown[]) => list.map((entry) => (entry as Entry)[idName] || entry)
  const entries = mapVersions(lists, (list) => {
    const ids = isNamed ? formerNames(idsOf(list), idsOf(lists.before)) : idsOf(list)
    return new Map(list.map((entry, index) => [ids[index], entry]))
  })
  const { before, mine, theirs } = entries
  if (before.size + mine.size + theirs.size < Object.values(lists).flat().length) return lists[settings.preferred]
  const [keys, others] = [[...mine.keys()], [...theirs.keys()]]
  const isReordered = !isSame(among(keys, before), among([...before.keys()], mine))
  const order = isReordered ? inOneOrder(keys, others) : inOneOrder(others, keys)
  const entryOf = (id: unknown) =>
    mergeValue(
      mapVersions(entries, (list) => list.get(id)),
      settings,
    )
  return order.map(entryOf).filter(Boolean)
}

const among = (ids: unknown[], others: ReadonlyMap<unknown, unknown>) => ids.filter((id) => others.has(id))

const mapVersions = <Value, Mapped>({ before, mine, theirs }: Versions<Value>, map: (value: Value) => Mapped) => ({
  before: map(before),
  mine: map(mine),
  theirs: map(theirs),
})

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
