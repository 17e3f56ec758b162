import type { Database } from '../database'
import { dictionaryEntry } from '../tables/dictionary'

interface FirstEntries {
  /** Path of the list's endpoints, such as "cash/ac"; see dictionary.ts. */
  list: string
  details?: Record<string, string>
  names: readonly string[]
}

/** Fills a new team's lists, such as units of goods, so that members can write records at once. */
export const addFirstEntries = (db: Database, teamId: string, lists: readonly FirstEntries[]) =>
  db
    .insert(dictionaryEntry)
    .values(lists.flatMap(({ names, ...ofList }) => names.map((name) => ({ teamId, name, ...ofList }))))
