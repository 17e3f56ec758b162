/** Groups rows by their `key`, such as a record's id. Returns a function that gives the rows of one record. */
export function createGroupFinder<Key extends string, Row extends Record<Key, string>>(rows: readonly Row[], key: Key) {
  const lists = new Map<string, Row[]>()
  for (const row of rows) {
    const list = lists.get(row[key])
    if (list) list.push(row)
    else lists.set(row[key], [row])
  }
  return (recordId: string): Row[] => lists.get(recordId) ?? []
}
