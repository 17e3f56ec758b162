import { sql } from 'drizzle-orm'
import { index, integer, pgTable, pgView, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import {
  dateTime,
  day,
  formattedText,
  id,
  money,
  moneyTotal,
  quantity,
  primaryId,
  insertTime,
  yesNo,
} from '../database/columns'

/** Goods that a team stores, sells or lends. Each of the app's products, such as "lend", uses only some fields. */
export const goods = pgTable(
  'goods',
  {
    prodId: primaryId(),
    teamId: id().notNull(),
    /** Code that a scanner reads; called `barcode` or `prodNo` in requests and replies. */
    code: text().notNull().default(''),
    prodName: text().notNull(),
    prodSpec: text().notNull().default(''),
    remark: text().notNull().default(''),
    /** The unit's name, not its id. */
    unit: text().notNull().default(''),
    catId: id(),
    /** "N" for a service, which has no stock. */
    ifGoods: yesNo('Y'),
    /** Whether members may borrow it ("LEND"), take it for good ("DRAW") or both ("ALL"). */
    prodType: text().$type<'ALL' | 'LEND' | 'DRAW'>().notNull().default('ALL'),
    stdPrice: quantity().notNull().default('0'),
    inPrice: quantity().notNull().default('0'),
    outPrice: quantity().notNull().default('0'),
    /** Opening stock, from before the first stock note. */
    initQty: quantity().notNull().default('0'),
    initPrice: quantity().notNull().default('0'),
    /** The app warns of stock below or above these limits. Null means no limit. */
    lowQty: quantity(),
    highQty: quantity(),
    imgFileId: text().notNull().default(''),
    /** The description for customers, as sanitized HTML. */
    detail: formattedText().notNull().default(''),
    ifTop: yesNo('N'),
    ifValue: yesNo('Y'),
    ifSale: yesNo('Y'),
    createDate: insertTime(),
  },
  (table) => [
    index('goods_team').on(table.teamId, table.ifTop, table.prodId),
    index('goods_of_category').on(table.catId),
    uniqueIndex('goods_code')
      .on(table.teamId, table.code)
      .where(sql`${table.code} <> ''`),
  ],
)

/** Price for members of one level, in stores with prices by level. */
export const goodsLevelPrice = pgTable(
  'goods_level_price',
  {
    prodId: id().notNull(),
    levelId: id().notNull(),
    teamId: id().notNull(),
    price: quantity().notNull(),
  },
  (table) => [primaryKey({ columns: [table.prodId, table.levelId] }), index('goods_level_price_team').on(table.teamId)],
)

/** Categories of goods, on at most two levels; `pId` is the category above. */
export const goodsCategory = pgTable(
  'goods_category',
  {
    catId: primaryId(),
    teamId: id().notNull(),
    pId: id(),
    catName: text().notNull(),
    /**
     * Position in the list. No two categories may share a value: sorting them only redistributes the existing values.
     */
    sort: id()
      .notNull()
      .default(sql`nextval('record_ids')`),
  },
  (table) => [index('goods_category_team').on(table.teamId)],
)

/** Suppliers and recipients of goods. */
export const partner = pgTable(
  'partner',
  {
    refId: primaryId(),
    teamId: id().notNull(),
    refName: text().notNull(),
    mobile: text().notNull().default(''),
    tel: text().notNull().default(''),
    remark: text().notNull().default(''),
  },
  (table) => [index('partner_team').on(table.teamId, table.refName)],
)

/** A document by which goods come in or leave. */
export const stockNote = pgTable(
  'stock_note',
  {
    noteId: primaryId(),
    teamId: id().notNull(),
    direction: text().$type<'in' | 'out'>().notNull(),
    noteNo: text().notNull(),
    noteDate: day().notNull(),
    /** Why the goods moved, in products that ask for it: "采购入库". */
    noteType: text().notNull().default(''),
    refId: id(),
    remark: text().notNull().default(''),
    /** Sum of the lines, updated by a trigger. */
    amount: moneyTotal().notNull().default('0'),
    /** Secret part of the link to this stock note: whoever has the link may open the note. */
    guid: text().notNull(),
    creatorId: id().notNull(),
    createDate: insertTime(),
    editorId: id(),
    editDate: dateTime(),
  },
  (table) => [
    index('stock_note_date').on(table.teamId, table.direction, table.noteDate, table.noteId),
    index('stock_note_day').on(table.teamId, table.noteDate),
    uniqueIndex('stock_note_number').on(table.teamId, table.noteNo, table.direction),
    uniqueIndex('stock_note_guid').on(table.guid),
    index('stock_note_partner').on(table.refId),
  ],
)

export const stockNoteLine = pgTable(
  'stock_note_line',
  {
    noteId: id().notNull(),
    position: integer().notNull(),
    teamId: id().notNull(),
    prodId: id().notNull(),
    qty: quantity().notNull(),
    price: quantity().notNull().default('0'),
    remark: text().notNull().default(''),
  },
  (table) => [
    primaryKey({ columns: [table.noteId, table.position] }),
    index('stock_note_line_goods').on(table.teamId, table.prodId),
  ],
)

/** Date that `stockMove` gives to opening stock: earlier than that of any stock note. */
export const openingDate = '0001-01-01'

/**
 * All movements of goods, from which every stock figure is summed; `qty` is below zero for goods that left. New kinds
 * of documents that move goods have to be added here.
 */
export const stockMove = pgView('stock_move', {
  teamId: id().notNull(),
  prodId: id().notNull(),
  /** "init" for the opening stock, "in" for what has come and "out" for what has left since. */
  recType: text().$type<'init' | 'in' | 'out'>().notNull(),
  recId: id(),
  recDate: day().notNull(),
  /** Id of the supplier or recipient (`partner`) or, for goods that were sold, of the sale. */
  refId: id(),
  qty: quantity().notNull(),
  /** Price paid for incoming goods. Null for goods that leave, and for loans that return: they cost the average price. */
  amount: money(),
}).as(sql`
  select team_id, prod_id, 'init' as rec_type, null::bigint as rec_id, date '0001-01-01' as rec_date,
    null::bigint as ref_id, init_qty as qty, round(init_qty * init_price, 2) as amount
  from goods where init_qty <> 0 and if_goods = 'Y'
  union all
  select line.team_id, line.prod_id, note.direction, note.note_id, note.note_date, note.ref_id,
    case note.direction when 'in' then line.qty else -line.qty end,
    case note.direction when 'in' then round(line.qty * line.price, 2) end
  from stock_note_line line join stock_note note using (team_id, note_id)
  union all
  select team_id, prod_id, 'out', coalesce(sd_id, sale_id), left_on, sale_id, -qty, null
  from sale_line where left_on is not null
  union all
  select line.team_id, line.prod_id, 'out', lend_id, lend_date::date, null, -lend_qty, null
  from lend_line line join lend using (lend_id) where lend_date is not null and lend_qty <> 0
  union all
  select team_id, prod_id, 'in', lend_id, return_day, null, qty, null from lend_return`)
