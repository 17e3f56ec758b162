/**
 * Grants or withdraws one permission, such as "prod_edit". Granting an action in `actionsNeedingRead` also grants
 * "prod_read"; withdrawing "prod_read" withdraws every permission for "prod".
 */
export function togglePermit(held: readonly string[], permit: string, actionsNeedingRead: readonly string[]): string[] {
  const [about, action = ''] = permit.split('_')
  const read = `${about}_read`
  if (!held.includes(permit))
    return [...new Set([...held, permit, ...(actionsNeedingRead.includes(action) ? [read] : [])])]
  return held.filter((each) => each !== permit && !(permit === read && each.startsWith(`${about}_`)))
}
