import { hasOptions, optionsOf, type DefinedField } from '@/rules/definedFields'

/** What two people have made of one record, of which both began with `before`. */
interface Versions<Fields> {
  before: Fields
  mine: Fields
  theirs: Fields
}

export interface JoinSettings<Fields> {
  /**
   * Lists whose entries have a lasting id, and its name: what either changed in another entry is kept. Texts that are there
   * only once, such as statuses, are their own ids, whatever name is given.
   */
  entries?: Partial<Record<keyof Fields, string>>
  /**
   * Fields that only make sense together, beside an id and its name. Where one of them is a list of `entries`, the parts
   * of an entry that count are named beside it.
   */
  together?: readonly string[][]
}

type Name<Fields> = keyof Fields & string
type Entry = Record<string, unknown>

/** Both people's changes, with mine or with theirs where both have changed the same differently. */
interface Joined<Value> {
  joined: Value
  yielding: Value
  isDisputed: boolean
}

/** Attachments and people have ids wherever they are. */
const entriesOfAll: Readonly<Record<string, string>> = { fileList: 'fileId', people: 'userId' }

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** People type "200" where the server says "200.00". */
export const meansSame = (one: unknown, other: unknown) => withoutZeros(one) === withoutZeros(other)
const withoutZeros = (value: unknown) =>
  JSON.stringify(value, (_, part) =>
    typeof part === 'string' ? part.replace(/^(-?\d+)(?:\.0+|(\.\d*[1-9])0+)$/, '$1$2') : part,
  )

/**
 * Joins both people's changes. What both have changed, and differently, is in `disputed` by the names of the fields: it
 * stays as it is in `mine`, while `yielding` has it as it is in `theirs`.
 */
export function joinChanges<Fields extends object>(
  { before, mine, theirs }: Versions<Fields>,
  { entries = {}, together = [] }: JoinSettings<Fields> = {},
) {
  const [joined, yielding] = [{ ...mine }, { ...mine }]
  const disputed: Name<Fields>[][] = []
  const idNameOf = (name: Name<Fields>) => entries[name] ?? entriesOfAll[name]
  const join = (name: Name<Fields>) => {
    const versions = { before: before[name], mine: mine[name], theirs: theirs[name] }
    if (!isDisputed(versions)) {
      if (meansSame(mine[name], before[name])) joined[name] = yielding[name] = theirs[name]
      return
    }
    const both =
      name === 'fieldData'
        ? joinOptions({ before, mine, theirs } as unknown as Versions<DefinedField>)
        : joinWithin(versions, idNameOf(name), together)
    Object.assign(joined, both && { [name]: both.joined })
    Object.assign(yielding, { [name]: both ? both.yielding : theirs[name] })
    if (!both || both.isDisputed) disputed.push([name])
  }

  for (const names of groupsOf(Object.keys(mine) as Name<Fields>[], together)) {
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
  !meansSame(mine, before) && !meansSame(theirs, before) && !meansSame(mine, theirs)

/** Of a list beside other fields, such as the lines of a sale beside its payments: not whether a line was shipped. */
const whatCounts = (value: unknown, idName: string | undefined, parts: readonly string[]) =>
  idName && Array.isArray(value) ? value.map((entry: Entry) => [idName, ...parts].map((part) => entry[part])) : value

/** "catId" and "catName" say the same in two ways, and so do a picture's id and its address. */
export function groupsOf<Field extends string>(names: Field[], together: readonly string[][] = []) {
  const stemOf = (name: Field) => {
    const given = together.findIndex((group) => group.includes(name))
    return given < 0 ? name.replace(/(Id|Name|Url)$/, '') : given
  }
  const groups = new Map<string | number, Field[]>()
  for (const name of names) groups.set(stemOf(name), [...(groups.get(stemOf(name)) ?? []), name])
  return [...groups.values()]
}

/** For a field that holds fields or entries in turn; nothing where it only makes sense as a whole. */
function joinWithin(versions: Versions<unknown>, idName: string | undefined, together: readonly string[][]) {
  if (idName) return joinEntries(idName, versions as Versions<Entry[]>, together)
  const hasParts = Object.values(versions).every((value) => value && typeof value === 'object' && !Array.isArray(value))
  return hasParts ? joinParts(versions as Versions<Entry>, together) : undefined
}

/** Of a field that a team defines; a formula in their place only makes sense as a whole. */
function joinOptions({ before, mine, theirs }: Versions<DefinedField>): Joined<string> | undefined {
  if (![before, mine, theirs].every(hasOptions)) return undefined
  const lists = { before: optionsOf(before), mine: optionsOf(mine), theirs: optionsOf(theirs) }
  const both = joinEntries('', lists as unknown as Versions<Entry[]>, [])
  return both && { ...both, joined: both.joined.join(), yielding: both.yielding.join() }
}

function joinParts({ before, mine, theirs }: Versions<Entry>, together: readonly string[][]): Joined<Entry> {
  const none = Object.fromEntries(Object.keys({ ...before, ...theirs }).map((name) => [name, undefined]))
  const { disputed, ...both } = joinChanges({ before, mine: { ...none, ...mine }, theirs }, { together })
  return { ...both, isDisputed: disputed.length > 0 }
}

/** The entries of both, in the order of whoever has changed it; nothing where an id doesn't tell them apart. */
function joinEntries(
  idName: string,
  { before, mine, theirs }: Versions<Entry[]>,
  together: readonly string[][],
): Joined<Entry[]> | undefined {
  // One that is new here has no id yet.
  const keyOf = (entry: Entry) => entry[idName] || entry
  const find = (list: Entry[], key: unknown) => list.find((entry) => keyOf(entry) === key)
  const keysOf = (list: Entry[], among = list) => list.map(keyOf).filter((key) => find(among, key))
  if ([before, mine, theirs].some((list) => new Set(keysOf(list)).size < list.length)) return undefined
  const isReordered = !isSame(keysOf(mine, before), keysOf(before, mine))
  const [first, second] = isReordered ? [mine, theirs] : [theirs, mine]
  const both: Joined<Entry[]> = { joined: [], yielding: [], isDisputed: false }

  for (const key of inOneOrder(keysOf(first), keysOf(second))) {
    const [was, ours, others] = [before, mine, theirs].map((list) => find(list, key))
    const one = (ours ?? others)!
    const hasGone = was && !(ours && others)
    if (hasGone && isSame(one, was)) continue
    const isAlike = !ours || !others || meansSame(ours, others)
    const entry = hasGone
      ? { joined: ours, yielding: others, isDisputed: true }
      : isAlike
        ? { joined: one, yielding: one, isDisputed: false }
        : joinParts({ before: was ?? {}, mine: ours, theirs: others }, together)
    if (entry.joined) both.joined.push(entry.joined)
    if (entry.yielding) both.yielding.push(entry.yielding)
    both.isDisputed ||= entry.isDisputed
  }
  return both
}

/** What only the second list has comes after what it follows there, and after what only the first has at that place. */
function inOneOrder(first: unknown[], second: unknown[]) {
  const order = [...first]
  for (const [place, key] of second.entries()) {
    if (order.includes(key)) continue
    const above = order.indexOf(second[place - 1])
    const next = order.findIndex((other, at) => at > above && second.includes(other))
    order.splice(next < 0 ? order.length : next, 0, key)
  }
  return order
}
