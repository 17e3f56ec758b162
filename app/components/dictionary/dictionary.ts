import { whileBusy } from '@/app/shell/busy'
import { confirm } from '@/app/shell/dialogs'
import { usePage } from '@/app/shell/page'
import { open } from '@/app/shell/stack'
import { lastPicks, rememberPicks } from '@/app/utils/lastPicks'
import { send } from '@/app/utils/request'
import { useLoaded } from '@/app/utils/useLoaded'

/** A flat list of names that a team keeps, with the words that its pages and endpoints have for it. */
export interface Dictionary {
  /** Its pages and endpoints are below this path. */
  path: string
  /** Names of an entry's fields. */
  id: string
  name: string
  /** Name of the endpoint that changes the name. */
  rename: string
  /** What one entry is called. */
  noun: string
  /** Whether there is one list for what comes in and one for what goes out. */
  isSided?: boolean
}

export type Entry = Record<string, string>
export type InOut = 'in' | 'out'

/** The two sides are remembered apart: "inTypeId", "outTypeId". */
const keyOf = (field: string, inOut?: InOut) => (inOut ? inOut + field[0]!.toUpperCase() + field.slice(1) : field)

/** What was chosen last in the team. */
export function lastEntry({ id, name }: Dictionary, teamId: string, inOut?: InOut): Entry {
  const picks = lastPicks(teamId)
  return { [id]: picks[keyOf(id, inOut)] ?? '', [name]: picks[keyOf(name, inOut)] ?? '' }
}

/** Lets new records start with this entry, or with none. */
export const rememberEntry = ({ id, name }: Dictionary, teamId: string, inOut?: InOut, entry?: Entry) =>
  rememberPicks(teamId, { [keyOf(id, inOut)]: entry?.[id] ?? '', [keyOf(name, inOut)]: entry?.[name] ?? '' })

/** The entries, and what one does with them, for the list page and the picker. */
export function useDictionary({ path, id, name }: Dictionary, inOut: () => InOut | undefined) {
  const { teamId } = usePage().query
  const entries = useLoaded(() => send(`${path}/getList`, { teamId, inOut: inOut() }) as Promise<{ obj: Entry[] }>)

  const edit = (entry?: Entry) =>
    open(`${path}/edit`, { teamId, inOut: inOut(), ...(entry && { [id]: entry[id], [name]: entry[name] }) })

  async function remove(entry: Entry) {
    if (!(await confirm('确定要删除吗?', '删除'))) return
    try {
      await whileBusy('删除中...', () => send(`${path}/delete`, { [id]: entry[id] }))
    } finally {
      // Somebody else may have been quicker.
      entries.reload()
    }
  }
  return { entries, edit, remove }
}
