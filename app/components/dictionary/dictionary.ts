import { computed, ref } from 'vue'
import { choose } from '@/app/shell/choose'
import { HandledError } from '@/app/shell/handledError'
import { usePage } from '@/app/shell/page'
import { open } from '@/app/shell/stack'
import { lastPicks, rememberPicks } from '@/app/utils/lastPicks'
import type { PageRequest } from '@/app/utils/paging'
import { requestUntyped, type ObjOf, type RequestOptions } from '@/app/utils/request'
import { usePagedList } from '@/app/utils/usePagedList'
import { deleteRow } from '@/app/utils/useSave'
import { useTeam } from '@/app/utils/useTeam'

type Team = ReturnType<typeof useTeam>

/** Describes a list of names that a team maintains, such as its units: the endpoints, and the texts on its pages. */
export interface DictionaryDescription<Word extends string = string> {
  /** Path of the endpoints: "/stock/unit". */
  path: string
  /** Names of the fields with an entry's id and its name. */
  id: Word
  name: Word
  /** Word for an entry: "单位". */
  noun: string
  /** Title of the list and of the form, and the word after "新增" on the button; `noun` by default. */
  title?: string
  /** Title of the picker; "选择" and `noun` by default. */
  pickerTitle?: string
  /** Word after "新增" on the button; `title` by default. */
  adds?: string
  placeholder?: string
  /** A second field of an entry: one of `choices`, the first by default, or a number with its unit. */
  detail?: { name: Word; label: string } & ({ choices: readonly string[] } | { unit: string })
  /**
   * Parts of the list, each with a tab, such as types of income and of expenses. `word` is the name of the request
   * field and query parameter for the part, `tabs` has the titles.
   */
  parts?: { word: string; tabs: Readonly<Record<string, string>>; colors: Readonly<Record<string, string>> }
  mayChange(team: Team): boolean
  /** Returns whether the person may add entries; `mayChange` by default. */
  mayAdd?(team: Team): boolean
  /** Endpoint that returns the entries; "getList" by default. */
  list?: string
  /** Endpoint that changes an entry; "update" by default. */
  update?: string
  /** For lists without ids: names of the request fields with the old and the new name of an entry. */
  renaming?: { from: string; to: string }
  /** Where an entry can be deleted: on its row, in the menu that a tap on the row opens, or in its form. */
  deletedOn: readonly ('row' | 'menu' | 'form')[]
  /** Question before an entry is deleted in its form. It may contain fields of the team record: "{cusLabel}". */
  deleteQuestion?: string
  /** Question before an entry is deleted from the menu of its row; "确定要删除吗?" by default. */
  menuQuestion?: string
  /** Message if there are no entries; "没有数据" by default. */
  empty?: string
  /** Placeholder of the search box. Without it, there is no search. */
  searchHint?: string
  /** Name of the request field for the search text; `name` by default. */
  soughtAs?: string
  /** Lets people choose several entries at once. The picker then returns their names, joined by commas. */
  picksSeveral?: boolean
  /** Offers "保存并继续" in the form for a new entry. */
  goesOn?: boolean
  /**
   * Fields of the chosen entry that are copied into a record. The first one identifies the entry. New records start
   * with the entry that was chosen last.
   */
  remembers?: readonly Word[]
}

export type Entry = Readonly<Record<string, string>>

type RowOf<Obj> = Obj extends readonly (infer Row)[] ? Row : Obj extends { list: readonly (infer Row)[] } ? Row : never
type WordOf<Path extends string> = keyof RowOf<ObjOf<`${Path}/getList`>> & string

/** Creates a `DictionaryDescription`. TypeScript accepts only the field names that the endpoints below `path` have. */
export const dictionary = <Path extends string>(
  path: Path,
  settings: Omit<DictionaryDescription<WordOf<Path>>, 'path'>,
): DictionaryDescription => ({ path, ...settings })

export const detailOf = ({ detail }: DictionaryDescription, entry: Entry) =>
  detail && (entry[detail.name] ?? '') + ('unit' in detail ? detail.unit : '')

interface Wanted {
  teamId: string
  /** Part of the list, such as "in" for types of income; see `parts`. */
  part?: string
  /** Field values by which to search. */
  like?: Entry
}

/** Loads a page of the entries or, without `paging`, all of them. */
export async function loadEntries(
  { path, parts, list = 'getList' }: DictionaryDescription,
  { teamId, part, like }: Wanted,
  paging?: PageRequest,
  options?: RequestOptions,
) {
  const body = { teamId, ...(parts && { [parts.word]: part }), ...like, ...paging }
  const { obj } = await requestUntyped(`${path}/${list}`, body, options)
  return { obj: (Array.isArray(obj) ? { list: obj } : obj) as { list: readonly Entry[]; total?: number } }
}

/** Returns the entry whose fields equal `like`, or undefined if there is none any more. */
export async function loadMatchingEntry(
  dictionary: DictionaryDescription,
  { like, ...wanted }: Wanted & { like: Entry },
  options?: RequestOptions,
) {
  const { obj } = await loadEntries(dictionary, { ...wanted, like }, undefined, options)
  // Endpoints may return more than asked for: names that only contain the text, or all entries.
  return obj.list.find((entry) => Object.entries(like).every(([word, value]) => entry[word] === value))
}

/** Loads the entry whose id is in the query. Throws if it was deleted. */
export async function loadEntry(dictionary: DictionaryDescription, query: Entry) {
  const { id, parts } = dictionary
  const part = parts && query[parts.word]
  const obj = await loadMatchingEntry(dictionary, { teamId: query.teamId!, part, like: { [id]: query[id]! } })
  if (!obj) throw new HandledError('gone', '记录不存在或已被删除')
  return { obj }
}

/** State and actions that the list and the picker of a dictionary have in common. */
export function useDictionary(dictionary: DictionaryDescription) {
  const { path, id, name, parts, soughtAs = name } = dictionary
  const team = useTeam()
  const part = ref(parts ? (usePage().query[parts.word] ?? Object.keys(parts.tabs)[0]!) : '')
  const sought = ref('')
  const entries = usePagedList(
    (paging) =>
      loadEntries(dictionary, { teamId: team.teamId, part: part.value, like: { [soughtAs]: sought.value } }, paging),
    { rowsAPage: 50 },
  )

  const remove = (entry: Entry, question?: string) =>
    deleteRow(() => requestUntyped(`${path}/delete`, { teamId: team.teamId, [id]: entry[id] }), entries.reload, {
      question,
    })

  const edit = (entry?: Entry) =>
    open('edit', { [id]: entry?.[id], ...(parts && { [parts.word]: part.value }), teamId: team.teamId })

  async function change(entry: Entry) {
    const action = await choose('编辑', '删除')
    if (action === '编辑') edit(entry)
    if (action === '删除') remove(entry, dictionary.menuQuestion)
  }

  return {
    entries,
    part,
    sought,
    mayChange: computed(() => dictionary.mayChange(team)),
    mayAdd: computed(() => (dictionary.mayAdd ?? dictionary.mayChange)(team)),
    edit,
    remove,
    change,
  }
}

/**
 * Key under which the device stores a field of the entry that was chosen last. If the list has parts, each has its own
 * key: "inTypeId", "outTypeId".
 */
const keyOf = (word: string, part = '') => (part ? part + word[0]!.toUpperCase() + word.slice(1) : word)

/** Returns the fields that a record copies from an entry, or empty ones without an entry. */
export const copiedFields = ({ remembers = [] }: DictionaryDescription, entry?: Entry) =>
  Object.fromEntries(remembers.map((word) => [word, entry?.[word] ?? '']))

/** Returns the fields of the entry that was chosen last in the team on this device. */
export function lastChosenEntry({ remembers = [] }: DictionaryDescription, teamId: string, part?: string) {
  const picks = lastPicks(teamId)
  return Object.fromEntries(remembers.map((word) => [word, picks[keyOf(word, part)] ?? '']))
}

/** Stores the entry with which new records start. Without `entry`, they start with none. */
export function storeLastChosenEntry(
  { remembers = [] }: DictionaryDescription,
  teamId: string,
  part?: string,
  entry?: Entry,
) {
  rememberPicks(teamId, Object.fromEntries(remembers.map((word) => [keyOf(word, part), entry?.[word] ?? ''])))
}
