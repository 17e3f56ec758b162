import { allPermitsOf, products } from '../../products'
import type { Membership } from './guards'

/** True for members who have all permissions: the administrator and, in most products, those with the role "主管". */
export function hasAllPermits({ team, member }: Membership) {
  const bindsSupervisors = products[team.projectId]!.permits?.bindSupervisors
  return member.userId === team.adminId || (member.role === '主管' && !bindsSupervisors)
}

/** The ids of all permissions that the member has. */
export const permitsOf = (membership: Membership): readonly string[] =>
  hasAllPermits(membership) ? allPermitsOf(products[membership.team.projectId]!) : membership.member.permitActs
