/*
 * Records customers' prepayments and reads them with their totals. The handlers check permission
 * and input, then leave reading and writing to the functions in the domain folder. A single charge
 * is loaded by `recordGuard` first, and changing or deleting passes that record on.
 */
import { and, eq, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { today } from '../../../rules/dates'
import type { Money } from '../../../rules/money'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { recordGuard, permit } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { chargeContent, createCharge, readCharges, removeCharge, updateCharge } from '../../domain/vip/charges'
import { documentPaging } from '../../domain/documentLines'
import { totalOfDocuments } from '../../domain/documentTotals'
import { documentFilters, documentFilterCondition } from '../../domain/goods/documents'
import { charge } from '../../tables/vip'

const reader = permit('charge_read')
const editor = permit('charge_edit')

/** A page of the prepayments that match the filter, with the total of all that match. */
export const getListWithItem = query(reader, { ...documentFilters, ...documentPaging }, async ({ db, team }, asked) => {
  // A join would list and add up a charge twice if two of its lines had the same goods; `exists`
  // keeps it to one row.
  const hasGoods = sql`exists (select from charge_line line where line.charge_id = ${charge.chargeId} and line.prod_id = ${asked.prodId})`
  // `and` gives undefined if no condition is set, which is how the code below recognises an
  // unfiltered list.
  const filters = and(documentFilterCondition(charge, charge.chargeDate, asked), asked.prodId ? hasGoods : undefined)
  const matches = and(eq(charge.teamId, team.teamId), filters)
  const list = await readCharges(db, matches, asked)
  if (!filters) return { list, chargeAmt: (await totalOfDocuments(db, team, 'charge')).amount }
  // Sums all matches, not just the page. Without a match the sum is null, so `coalesce` turns it
  // into '0.00'. An aggregate without grouping returns one row even then.
  const [totals] = await db
    .select({ chargeAmt: sql<Money>`coalesce(sum(${charge.chargeAmt}), 0.00)::text` })
    .from(charge)
    .where(matches)
  return { list, ...totals! }
})

export const getInfo = query(
  recordGuard(charge, 'chargeId', reader),
  {},
  async ({ db, record }) => (await readCharges(db, eq(charge.chargeId, record.chargeId)))[0]!,
)

export const create = command(
  editor,
  { ...chargeContent, chargeType: v.picklist(['amt', 'times'], '请选择储值卡或计次卡'), cusId: fields.optionalId },
  async ({ db, team, member }, { cusId, ...body }) => {
    // The field is optional in the schema, so a missing customer gets this message, tied to
    // `cusId`.
    if (!cusId) refuse('请选择会员', 'cusId')
    // `chargeDate` comes after `body`, so the date is always the current day.
    const { chargeId } = await createCharge(db, { team, member }, { ...body, cusId, chargeDate: today() })
    return saved({ chargeId }, '充值成功')
  },
)

const owned = recordGuard(charge, 'chargeId', editor)

/** Changes the amounts and goods of a charge, but not its customer, kind and date. */
export const update = overwrite(owned, chargeContent, async ({ db, team, record }, body) => {
  await updateCharge(db, team, record, body)
  return saved(null, '充值成功')
})

const remove = command(owned, {}, async ({ db, team, record }) => {
  await removeCharge(db, team, record)
  return deleted()
})
/**
 * `delete` is a reserved word and can't name a constant, but it can be an export name.
 */
export { remove as delete }
