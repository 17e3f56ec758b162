import { computed, ref } from 'vue'
import { choose } from '@/app/shell/choose'
import { usePage } from '@/app/shell/page'
import { open } from '@/app/shell/stack'
import { lastPicks, rememberPicks } from '@/app/utils/lastPicks'
import type { PageRequest } from '@/app/utils/paging'
import { HandledError, send, type ObjOf, type RequestOptions } from '@/app/utils/request'
import { usePagedList } from '@/app/utils/usePagedList'
import { deleteRow } from '@/app/utils/useSave'
import { useTeam } from '@/app/utils/useTeam'

type Team = ReturnType<typeof useTeam>

/** A flat list of names that a team keeps, with the words that its endpoints and pages have for it. */
export interface Dictionary<Word extends string = string> {
  /** Its endpoints are below this path. */
  path: string
  /** Names of an entry's fields. */
  id: Word
  name: Word
  /** What one entry is called. */
  noun: string
  /** Title of the list and of the form, and what the button adds, where they say more than the noun. */
  title?: string
  /** Title of the page on which one is picked, where it isn't "选择" and the noun. */
  pickerTitle?: string
  /** What the button that adds one says after "新增", where that isn't the title. */
  adds?: string
  placeholder?: string
  /** A second field: chosen from a sheet, where a new entry has the first choice, or a number with its unit. */
  detail?: { name: Word; label: string } & ({ choices: readonly string[] } | { unit: string })
  /** For a list in parts, a tab each: the word for a part in calls and addresses, and the titles by part. */
  parts?: { word: string; tabs: Readonly<Record<string, string>>; colors: Readonly<Record<string, string>> }
  mayChange(team: Team): boolean
  /** Who may add entries, where others may as well. */
  mayAdd?(team: Team): boolean
  /** The endpoint that gives the entries; "getList" when left out. */
  list?: string
  /** The endpoint that changes an entry; "update" when left out. */
  update?: string
  /** For a list without ids: what the call that changes an entry names its old and its new name. */
  renaming?: { from: string; to: string }
  /** Where an entry can be deleted: on its row, in the menu that a tap on the row opens, or in its form. */
  deletedOn: readonly ('row' | 'menu' | 'form')[]
  /** May hold fields of the team record: "{cusLabel}". */
  deleteQuestion?: string
  /** Asked in the menu of a row, where that has words of its own. */
  menuQuestion?: string
  /** In the box that narrows the list; there is none without it. */
  searchHint?: string
  /** What the search calls the name, where it has another word for it. */
  soughtAs?: string
  /** Several are picked at once, and handed back as names with commas between. */
  picksSeveral?: boolean
  /** The form of a new entry offers to go on with the next one. */
  goesOn?: boolean
  /** Fields of the entry picked last with which a new record starts. */
  remembers?: readonly Word[]
}

export type Entry = Readonly<Record<string, string>>

type RowOf<Obj> = Obj extends readonly (infer Row)[] ? Row : Obj extends { list: readonly (infer Row)[] } ? Row : never
type WordOf<Path extends string> = keyof RowOf<ObjOf<`${Path}/getList`>> & string

/** Describes the list whose endpoints are below `path`. They decide which words there are. */
export const dictionary = <Path extends string>(
  path: Path,
  settings: Omit<Dictionary<WordOf<Path>>, 'path'>,
): Dictionary => ({ path, ...settings })

export const detailOf = ({ detail }: Dictionary, entry: Entry) =>
  detail && (entry[detail.name] ?? '') + ('unit' in detail ? detail.unit : '')

interface Wanted {
  teamId: string
  /** Of a list in parts. */
  part?: string
  /** What their fields hold. */
  like?: Entry
}

/** A page of the entries, or all of them. */
export async function loadEntries(
  { path, parts, list = 'getList' }: Dictionary,
  { teamId, part, like }: Wanted,
  paging?: PageRequest,
  options?: RequestOptions,
) {
  const body = { teamId, ...(parts && { [parts.word]: part }), ...like, ...paging }
  const { obj } = await send(`${path}/${list}`, body, options)
  return { obj: (Array.isArray(obj) ? { list: obj } : obj) as { list: readonly Entry[]; total?: number } }
}

/** The entry whose id, or whatever else tells it from others, is this one; none where it has gone. */
export async function findEntry(
  dictionary: Dictionary,
  { like, ...wanted }: Wanted & { like: Entry },
  options?: RequestOptions,
) {
  const { obj } = await loadEntries(dictionary, { ...wanted, like }, undefined, options)
  // Some lists only look for a part of a name, or give all that there is.
  return obj.list.find((entry) => Object.entries(like).every(([word, value]) => entry[word] === value))
}

/** The entry that the query names, as it is now. */
export async function loadEntry(dictionary: Dictionary, query: Entry) {
  const { id, parts } = dictionary
  const part = parts && query[parts.word]
  const obj = await findEntry(dictionary, { teamId: query.teamId!, part, like: { [id]: query[id]! } })
  if (!obj) throw new HandledError('gone', '记录不存在或已被删除')
  return { obj }
}

/** What there is to see and to do on the pages of a list. */
export function useDictionary(dictionary: Dictionary) {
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
    deleteRow(() => send(`${path}/delete`, { teamId: team.teamId, [id]: entry[id] }), entries.reload, { question })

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

/** The parts of a list are remembered apart: "inTypeId", "outTypeId". */
const keyOf = (word: string, part = '') => (part ? part + word[0]!.toUpperCase() + word.slice(1) : word)

/** What a record takes from an entry, or from none. */
export const remembered = ({ remembers = [] }: Dictionary, entry?: Entry) =>
  Object.fromEntries(remembers.map((word) => [word, entry?.[word] ?? '']))

/** What was picked last in the team. */
export function lastEntry({ remembers = [] }: Dictionary, teamId: string, part?: string) {
  const picks = lastPicks(teamId)
  return Object.fromEntries(remembers.map((word) => [word, picks[keyOf(word, part)] ?? '']))
}

/** Lets new records start with this entry, or with none. */
export function rememberEntry({ remembers = [] }: Dictionary, teamId: string, part?: string, entry?: Entry) {
  rememberPicks(teamId, Object.fromEntries(remembers.map((word) => [keyOf(word, part), entry?.[word] ?? ''])))
}
