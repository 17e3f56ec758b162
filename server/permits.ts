import { allPermits, products } from '../products'
import type { Membership } from './guards'

/** What the member may do, one by one: everything for the administrator and supervisors, else what was granted. */
export function permitsOf({ team, member }: Membership): readonly string[] {
  const isTrusted = member.userId === team.adminId || member.role === '主管'
  return isTrusted ? allPermits(products[team.projectId]!) : member.permitActs
}
