/**
 * Products that share pages and endpoints. `goods` names the folders app/pages/[goods] and server/api/[goods]: what is
 * in them answers under the paths of each product listed here, unless that product has a file of its own for it.
 * [projectId] does the same for all products.
 */
export const families = {
  /** Goods with categories, units and stock. */
  goods: ['lend', 'stock', 'vip'],
  /** Goods that are bought, sold or handed out for good. */
  trade: ['stock', 'vip'],
  /** Members sign in where their work takes them. */
  outsign: ['attend', 'crm'],
  /** Members choose the name by which they go in the team; elsewhere the administrator does. */
  ownName: ['appr', 'attend', 'cash', 'crm', 'vip'],
  /** Rights granted one by one. */
  permits: ['acct', 'stock', 'vip'],
} as const

export type Families = typeof families
export type MemberOf<Family extends keyof Families> = Families[Family][number]
