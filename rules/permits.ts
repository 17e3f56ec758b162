/**
 * Grants or withdraws one permission, such as "prod_edit". Writing needs reading: the actions in `needRead` bring
 * "prod_read" along, and without "prod_read" nothing about "prod" stays.
 */
export function togglePermit(held: readonly string[], permit: string, needRead: readonly string[]): string[] {
  const [about, action = ''] = permit.split('_')
  const read = `${about}_read`
  if (!held.includes(permit)) return [...new Set([...held, permit, ...(needRead.includes(action) ? [read] : [])])]
  return held.filter((each) => each !== permit && !(permit === read && each.startsWith(`${about}_`)))
}
