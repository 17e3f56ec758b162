import type { ProductId } from '../../../products/types'
import { permitsOf, type Membership } from '../../calls/guards'

/**
 * Fields with the cost or value of goods. To see a field, a member needs one of the permissions in its list. Some lists
 * include permissions to read stock notes or edit goods, because the same prices are shown there. Fields and products
 * that aren't listed here are open to every member.
 */
const shownTo: Readonly<Record<ProductId, Partial<Record<CostField, readonly string[]>>>> = {
  stock: {
    inPrice: ['stockreport_read', 'stockin_read', 'prod_edit'],
    outPrice: ['stockreport_read', 'stockout_read', 'prod_edit'],
    initPrice: ['stockreport_read', 'prod_edit'],
    stockPrice: ['stockreport_read', 'stockin_read'],
    stockAmt: ['stockreport_read'],
  },
  vip: {
    inPrice: ['stockreport_read', 'prod_edit'],
    outPrice: ['stockreport_read', 'prod_edit'],
    initPrice: ['stockreport_read', 'prod_edit'],
    stockPrice: ['stockreport_read', 'stockin_read', 'stockout_read'],
    stockAmt: ['stockreport_read'],
  },
}
const costFields = ['inPrice', 'outPrice', 'initPrice', 'stockPrice', 'stockAmt'] as const
type CostField = (typeof costFields)[number]

export function seesCost(membership: Membership, field: CostField) {
  const permits = shownTo[membership.team.projectId]?.[field]
  return !permits || permitsOf(membership).some((held) => permits.includes(held))
}

type WithOptionalCosts<Row> = Omit<Row, CostField> & Partial<Pick<Row, CostField & keyof Row>>

/** Returns a function that removes from a row the costs that this member may not see. */
export function costRemover(membership: Membership) {
  const hidden = costFields.filter((field) => !seesCost(membership, field))
  return <Row extends object>(row: Row) => {
    const shown: Partial<Record<CostField, unknown>> = { ...row }
    for (const field of hidden) delete shown[field]
    return shown as WithOptionalCosts<Row>
  }
}
