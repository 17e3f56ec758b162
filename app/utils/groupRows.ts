/** Groups rows by their field `name`, in the order in which the groups first occur. */
export function groupRows<Row, Name extends keyof Row>(rows: readonly Row[], name: Name) {
  const groups = new Map<Row[Name], Row[]>()
  for (const row of rows) groups.set(row[name], [...(groups.get(row[name]) ?? []), row])
  return [...groups].map(([title, rows]) => ({ title, rows }))
}
