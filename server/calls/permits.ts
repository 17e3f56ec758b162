import { allPermits, products } from '../../products'
import type { Membership } from './guards'

/** Whether the member may do everything in the team, whatever was granted one by one. */
export function mayDoEverything({ team, member }: Membership) {
  const bindsSupervisors = products[team.projectId]!.permits?.bindSupervisors
  return member.userId === team.adminId || (member.role === '主管' && !bindsSupervisors)
}

/** What the member may do, one by one. */
export const permitsOf = (membership: Membership): readonly string[] =>
  mayDoEverything(membership) ? allPermits(products[membership.team.projectId]!) : membership.member.permitActs
