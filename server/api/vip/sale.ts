import { and, eq, not, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { today } from '../../../rules/dates'
import { compare } from '../../../rules/decimals'
import type { Money } from '../../../rules/money'
import { isValidRepayment } from '../../../rules/vip'
import { command, deleted, overwrite, query, saved, view } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { recordGuard, permit } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { noteResponse, printFields } from '../../printing/note'
import {
  createSale,
  isToShip,
  readSale,
  readSales,
  removeSale,
  saleContent,
  saleToPrintedNote,
  updateSale,
} from '../../domain/vip/sales'
import { documentPaging } from '../../domain/documentLines'
import { totalOfDocuments } from '../../domain/documentTotals'
import { documentFilters, documentFilterCondition } from '../../domain/goods/documents'
import { sale } from '../../tables/vip'

const reader = permit('sale_read')
const editor = permit('sale_edit')

/** A page of the sales that match the filter, with the total of all that match and, if there is a filter, their debts. */
export const getListWithItem = query(
  reader,
  { ...documentFilters, ifSd: fields.yesNoOrBoth, ifRec: fields.yesNoOrBoth, ...documentPaging },
  async ({ db, team }, asked) => {
    const { prodId, ifSd, ifRec } = asked
    const hasGoods = sql`exists (select from sale_line line where line.sale_id = ${sale.saleId} and line.prod_id = ${prodId})`
    const isOwed = sql`${sale.arAmt} > 0`
    const filters = and(
      documentFilterCondition(sale, sale.saleDate, asked),
      prodId ? hasGoods : undefined,
      ifSd ? (ifSd === 'N' ? isToShip : not(isToShip)) : undefined,
      ifRec ? (ifRec === 'N' ? isOwed : not(isOwed)) : undefined,
    )
    const matches = and(eq(sale.teamId, team.teamId), filters)
    const sales = await readSales(db, matches, asked)
    // Other programs take any text in `arAmt` except "" for a debt, even "0.00", and older apps fail to format "".
    const list = sales.map((each) => ({ ...each, arAmt: Number(each.arAmt) ? each.arAmt : 0 }))
    const sums = {
      saleAmt: sql<Money>`coalesce(sum(${sale.saleAmt}), 0.00)::text`,
      arAmt: sql<Money>`coalesce(sum(${sale.arAmt}) filter (where ${isOwed}), 0.00)::text`,
    }
    const totals: { saleAmt: Money; arAmt?: Money } = filters
      ? (await db.select(sums).from(sale).where(matches))[0]!
      : { saleAmt: (await totalOfDocuments(db, team, 'sale')).amount }
    return { list, ...totals }
  },
)

/** Staff who ship orders may open sales, too. */
export const getInfo = query(recordGuard(sale, 'saleId', permit('sale_read', 'sd_edit')), {}, ({ db, record }) =>
  readSale(db, eq(sale.saleId, record.saleId)),
)

/** Opens a sale by its link, for members with the right to read sales. */
export const getInfoByGuid = query(reader, { saleGuid: fields.requiredText('单据') }, ({ db, team }, { saleGuid }) =>
  readSale(db, and(eq(sale.saleGuid, saleGuid), eq(sale.teamId, team.teamId))),
)

export const printNote = view(recordGuard(sale, 'saleId', reader), printFields, async ({ db, team, record }, asked) =>
  noteResponse(saleToPrintedNote(team, await readSale(db, eq(sale.saleId, record.saleId))), asked),
)

export const create = command(
  editor,
  {
    ...saleContent,
    bizType: v.picklist(['amt', 'times'], '请选择收款或计次卡消费'),
    ifSo: v.optional(fields.yesNo, 'N'),
    cusId: fields.optionalId,
    saleDate: fields.optionalDate('日期'),
  },
  async ({ db, team, member }, body) => {
    const ifSo = body.bizType === 'times' ? 'N' : body.ifSo
    return saved(await createSale(db, { team, member }, { ...body, ifSo, saleDate: body.saleDate || today() }))
  },
)

const owned = recordGuard(sale, 'saleId', editor)

/** Changes a sale, but not its customer, date and kind. */
export const update = overwrite(owned, saleContent, async ({ db, team, record }, body) => {
  await updateSale(db, team, record, body)
  return saved()
})

/** Saves a payment for the sale or, with a negative amount, the return of what was paid too much. */
export const addRecAmt = command(owned, { recAmt: fields.amount('还款金额') }, async ({ db, record }, { recAmt }) => {
  if (!compare(recAmt, '0')) refuse('请输入还款金额', 'recAmt')
  if (!isValidRepayment(recAmt, record.arAmt)) refuse('不能大于还款金额', 'recAmt')
  await db
    .update(sale)
    .set({ recAmt: sql`${sale.recAmt} + ${recAmt}` })
    .where(eq(sale.saleId, record.saleId))
  return saved(null, '还款成功')
})

const remove = command(recordGuard(sale, 'saleId', permit('sale_del')), {}, async ({ db, team, record }) => {
  await removeSale(db, team, record)
  return deleted()
})
export { remove as delete }
