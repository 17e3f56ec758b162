import type { Database } from '../database'
import { dictionaryEntry } from '../tables/dictionary'

interface FirstEntries {
  /** The path of the list's endpoints. */
  list: string
  details?: Record<string, string>
  names: readonly string[]
}

/** Fills the lists of a new team, so that its first record can be written at once. */
export const addFirstEntries = (db: Database, teamId: string, lists: readonly FirstEntries[]) =>
  db
    .insert(dictionaryEntry)
    .values(lists.flatMap(({ names, ...ofList }) => names.map((name) => ({ teamId, name, ...ofList }))))
