/**
 * Products that share pages and endpoints: app/pages/[goods] and server/api/[goods] serve each product listed under
 * `goods`, unless it has a file of its own. [projectId] serves all products.
 */
export const families = {
  /** Products for goods with categories, units and stock. */
  goods: ['lend', 'stock', 'vip'],
  /** Products for goods that are bought and sold, or handed out without being returned. */
  trade: ['stock', 'vip'],
  /** Products whose members can check in at places outside the office. */
  outsign: ['attend', 'crm'],
  /** Products whose members choose their own name in the team; elsewhere, the administrator does. */
  ownName: ['appr', 'attend', 'cash', 'crm', 'vip'],
  /** Products whose administrators grant permissions one by one. */
  permits: ['acct', 'stock', 'vip'],
} as const

export type Families = typeof families
export type ProductIdIn<Family extends keyof Families> = Families[Family][number]
