/** Sorts rows that belong to several records into one list for each; gives the list of a record. */
export function groupBy<Key extends string, Row extends Record<Key, string>>(rows: readonly Row[], key: Key) {
  const lists = new Map<string, Row[]>()
  for (const row of rows) {
    const list = lists.get(row[key])
    if (list) list.push(row)
    else lists.set(row[key], [row])
  }
  return (recordId: string): Row[] => lists.get(recordId) ?? []
}
