import type { ProjectId } from '../../../products/types'
import { permitsOf } from '../../calls/permits'
import type { Membership } from '../../calls/guards'

/**
 * What goods cost and what they are worth: the permissions of which a member needs one to
 * see each. Whoever reads notes about goods finds their prices there anyway, and whoever edits goods sets some of them.
 * A product that isn't named here, or a field, hides nothing.
 */
const shownTo: Readonly<Record<ProjectId, Partial<Record<CostField, readonly string[]>>>> = {
  stock: {
    inPrice: ['stockreport_read', 'stockin_read', 'prod_edit'],
    outPrice: ['stockreport_read', 'stockout_read', 'prod_edit'],
    initPrice: ['stockreport_read', 'prod_edit'],
    stockPrice: ['stockreport_read'],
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

type WithoutCosts<Row> = Omit<Row, CostField> & Partial<Pick<Row, CostField & keyof Row>>

/** Makes of a row what this member may see of it. */
export function withoutCosts(membership: Membership) {
  const hidden = costFields.filter((field) => !seesCost(membership, field))
  return <Row extends object>(row: Row) => {
    const shown: Partial<Record<CostField, unknown>> = { ...row }
    for (const field of hidden) delete shown[field]
    return shown as WithoutCosts<Row>
  }
}
