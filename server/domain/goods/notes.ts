/*
 * Stores, reads and prints stock notes and keeps the stock of goods in step with them. Creating,
 * changing and removing follow one pattern: collect the goods concerned, put the database writes
 * into a `write` function and hand both to `changeStock` with the dates affected. Lines are kept
 * by position, counted from 0, and written by `writeLines`, which also refuses bad quantities and
 * disabled goods. Single notes, lists and shared links go through `readNotes`, so they have the
 * same fields until one of them takes some away.
 */
import { and, asc, desc, eq, gte, or, sql, type SQL } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import { today } from '../../../rules/dates'
import { compare } from '../../../rules/decimals'
import { formatMoney, formatUpToFourDecimals } from '../../../rules/numbers'
import { formatUnitPrice, lineAmount, type Direction } from '../../../rules/goods'
import { Question } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import type { Membership, Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import type { PrintedNote } from '../../printing/printedNote'
import { randomSecretId } from '../../randomIds'
import { asInserted, contains, moneyText, orEmpty, plainNumber } from '../../database/sqlText'
import { goods, partner, stockNote, stockNoteLine } from '../../tables/goods'
import { teamMember } from '../../tables/teams'
import { nextDocumentNumber } from '../numbering'
import { documentPaging, withLines, type DocumentPaging } from '../documentLines'
import { totalOfDocuments } from '../documentTotals'
import { goodsColumns } from './documents'
import { withPicture } from './goods'
import { changeStock, lockGoods, prodIdsOf, refuseDisabled, refuseHuge, withStock } from './stock'

/**
 * Fields of the form for a stock note: goods that come in or leave. The fields for date and type are missing here,
 * because their names depend on the direction.
 */
export const noteContent = {
  refId: fields.optionalId,
  remark: fields.text('备注', 5000),
  itemList: v.pipe(
    v.array(
      v.object({
        prodId: fields.id,
        qty: fields.decimal('数量'),
        price: v.optional(fields.price('单价'), ''),
        remark: fields.text('备注', 500),
        /** If the note comes from a stock count: the recorded stock with which the count was compared. */
        bookQty: v.optional(fields.decimal('盘点时的库存')),
      }),
      '请选择商品',
    ),
    v.minLength(1, '请选择商品'),
    v.maxLength(1000, '一张单据最多1000行'),
  ),
}
/**
 * A form after its date and type have lost their direction's names. An empty `noteDate` stands for
 * today.
 */
export type NoteBody = v.InferOutput<v.ObjectSchema<typeof noteContent, undefined>> & {
  noteDate: string
  noteType?: string
}
type Note = typeof stockNote.$inferSelect

/**
 * Returns a question if the stock of goods has changed since they were counted: somebody may have recorded the same
 * difference already. Locks the goods until the transaction ends.
 */
export async function outdatedStockCountQuestion(db: Database, team: Team, { itemList }: NoteBody) {
  // Only lines from a stock count have `bookQty`, so ordinary notes skip the lock here. A recorded
  // stock of "0" still counts, because it is text that isn't empty.
  if (!itemList.some(({ bookQty }) => bookQty)) return undefined
  // The lock is awaited before the stock is read. The other way round, another transaction could
  // change the stock between reading and locking.
  const found = await withStock(db, team.teamId, await lockGoods(db, team, prodIdsOf(itemList)))
  // Keeps the lines whose counted-against stock differs from the present one: with `bookQty` 12
  // and a stock of 10 the line stays, with 12 and 12 it goes.
  const moved = itemList
    .map((line) => ({ ...line, ...found.find(({ prodId }) => prodId === line.prodId)! }))
    .filter(({ bookQty, stockQty }) => bookQty && compare(bookQty, stockQty) !== 0)
  if (!moved.length) return undefined
  const changes = moved.map(
    ({ prodName, unit, bookQty, stockQty }) =>
      `“${prodName}”由${formatUpToFourDecimals(bookQty)}${unit}变为${formatUpToFourDecimals(stockQty)}${unit}`,
  )
  // Keyed by goods, so goods that stand on several lines appear once here, though the message
  // names them for each such line.
  const stockNow = Object.fromEntries(moved.map(({ prodId, stockQty }) => [prodId, stockQty]))
  return new Question({ stockNow }, ['盘点后，以下商品的库存有变动，请核对，以免重复登记：', ...changes].join('\n'))
}

export async function createNote(db: Database, { team, member }: Membership, direction: Direction, body: NoteBody) {
  const { teamId } = team
  const head = await headOf(db, team, body)
  const write = async () => {
    const prefix = direction === 'in' ? 'RK' : 'CK'
    // The number is drawn for the note's own date, not for the day of entry, so a note dated back
    // is numbered under its earlier date.
    const noteNo = await nextDocumentNumber(db, teamId, prefix, head.noteDate)
    const [note] = await db
      .insert(stockNote)
      .values({ ...head, teamId, direction, noteNo, guid: randomSecretId(), creatorId: member.userId })
      .returning({ noteId: stockNote.noteId })
    // The lines need the id that the insert has just returned, so the note is written first.
    await writeLines(db, teamId, note!.noteId, body)
    return note!
  }
  return changeStock(db, team, prodIdsOf(body.itemList), write, head.noteDate)
}

/**
 * Replaces head and lines but leaves `noteNo`, `guid` and `creatorId` alone. So a note keeps its
 * number even when its date moves.
 */
export async function updateNote(db: Database, { team, member }: Membership, note: Note, body: NoteBody) {
  const { noteId } = note
  const head = await headOf(db, team, body)
  // Read before anything is written, because goods that the new form drops can't be found in the
  // lines afterwards.
  const before = await db.select().from(stockNoteLine).where(eq(stockNoteLine.noteId, noteId))
  const write = async () => {
    await db
      .update(stockNote)
      .set({ ...head, editorId: member.userId, editDate: sql`localtimestamp` })
      .where(eq(stockNote.noteId, noteId))
    await writeLines(db, team.teamId, noteId, body, prodIdsOf(before))
    // Positions count from 0. If a note had 5 lines and now has 3, positions 0 to 2 have been
    // overwritten, and 3 and 4 are deleted here.
    const isSurplus = gte(stockNoteLine.position, body.itemList.length)
    await db.delete(stockNoteLine).where(and(eq(stockNoteLine.noteId, noteId), isSurplus))
  }
  // Goods of both versions: if A and B become B and C, then A gets its stock back, B may have a
  // new quantity and C is new.
  const prodIds = prodIdsOf([...before, ...body.itemList])
  // Both dates matter. A note moved from the 5th to the 8th changes the stock of the days between,
  // too.
  await changeStock(db, team, prodIds, write, note.noteDate, head.noteDate)
}

export async function removeNote(db: Database, team: Team, { noteId, noteDate }: Note) {
  // The goods must be known before `write` deletes the lines that name them.
  const lines = await db.select().from(stockNoteLine).where(eq(stockNoteLine.noteId, noteId))
  const write = async () => {
    await db.delete(stockNoteLine).where(eq(stockNoteLine.noteId, noteId))
    await db.delete(stockNote).where(eq(stockNote.noteId, noteId))
  }
  await changeStock(db, team, prodIdsOf(lines), write, noteDate)
}

async function headOf(db: Database, { teamId }: Team, { noteDate, noteType = '', refId, remark }: NoteBody) {
  if (refId) {
    const isThere = and(eq(partner.refId, refId), eq(partner.teamId, teamId))
    // The share lock keeps the partner from being deleted or changed by others until the
    // transaction ends, so the note can't be saved with a partner that has just vanished. Partners
    // of other teams count as not found.
    const [found] = await db.select({ refId: partner.refId }).from(partner).where(isThere).for('share')
    if (!found) refuse('所选往来单位不存在或已被删除，请重新选择')
  }
  return { noteDate: noteDate || today(), noteType, refId: refId ?? null, remark }
}

/**
 * Writes the lines of a stock note over those at the same positions. Deleting these first would value the stock of all
 * days since twice. Disabled goods are refused, except those that the note `had` before.
 */
async function writeLines(
  db: Database,
  teamId: string,
  noteId: string,
  { itemList }: NoteBody,
  had: readonly string[] = [],
) {
  const index = itemList.findIndex(({ qty }) => !qty || compare(qty, '0') <= 0)
  if (index >= 0) refuse(`第${index + 1}行商品的数量必须大于0`)
  refuseHuge(...itemList.map(({ price, qty }) => lineAmount(price || '0', qty)))
  // For a new note `had` is empty and all goods are checked. If a note had A and B and now has A
  // and C, only C is.
  const added = prodIdsOf(itemList).filter((prodId) => !had.includes(prodId))
  await refuseDisabled(db, added)
  const { prodId, qty, price, remark } = stockNoteLine
  // The array index becomes the position, which keeps the order of the form. This needs a unique
  // key on note and position, or the database rejects the conflict target.
  await db
    .insert(stockNoteLine)
    .values(itemList.map((line, position) => ({ ...line, noteId, position, teamId, price: line.price || '0' })))
    .onConflictDoUpdate({
      target: [stockNoteLine.noteId, stockNoteLine.position],
      set: asInserted(prodId, qty, price, remark),
    })
}

const editor = alias(teamMember, 'editor')
/**
 * Rounds each line to cents by itself: 3 at 1.335 make 4.005, which becomes 4.01.
 */
const amountOfLine = sql`round(${stockNoteLine.qty} * ${stockNoteLine.price}, 2)`

const noteLines = { table: stockNoteLine, id: 'noteId' as const, read: readLines }

/** Stock notes with their lines, or with the first `lines` of each. */
async function readNotes(
  db: Database,
  matches: SQL | undefined,
  { page = 1, rows = 20, lines }: Partial<DocumentPaging> = {},
) {
  // Left joins keep notes without a partner or an editor. The id as second sort key gives notes of
  // the same day a fixed order, so that pages neither repeat nor skip them. Page 3 with 20 rows
  // starts after 40 notes.
  const notes = await db
    .select({
      noteId: stockNote.noteId,
      teamId: stockNote.teamId,
      direction: stockNote.direction,
      noteNo: stockNote.noteNo,
      noteDate: stockNote.noteDate,
      noteType: stockNote.noteType,
      refId: orEmpty(stockNote.refId),
      refName: orEmpty(partner.refName),
      remark: stockNote.remark,
      guid: stockNote.guid,
      amount: moneyText(stockNote.amount),
      editorId: orEmpty(stockNote.editorId),
      editorName: orEmpty(editor.userName),
      editDate: stockNote.editDate,
    })
    .from(stockNote)
    .leftJoin(partner, eq(partner.refId, stockNote.refId))
    .leftJoin(editor, and(eq(editor.teamId, stockNote.teamId), eq(editor.userId, stockNote.editorId)))
    .where(matches)
    .orderBy(desc(stockNote.noteDate), desc(stockNote.noteId))
    .limit(rows)
    .offset((page - 1) * rows)
  return withLines(db, notes, noteLines, lines)
}

async function readLines(db: Database, matches: SQL) {
  const lines = await db
    .select({
      noteId: stockNoteLine.noteId,
      ...goodsColumns,
      qty: plainNumber(stockNoteLine.qty),
      price: plainNumber(stockNoteLine.price),
      amount: moneyText(amountOfLine),
      remark: stockNoteLine.remark,
    })
    .from(stockNoteLine)
    .innerJoin(goods, eq(goods.prodId, stockNoteLine.prodId))
    .where(matches)
    .orderBy(asc(stockNoteLine.noteId), asc(stockNoteLine.position))
  return lines.map(withPicture)
}
/**
 * Follows the columns selected in `readNotes`. A column added there also reaches the replies of
 * the endpoints, and the shared note unless `readSharedNote` takes it out.
 */
export type NoteRecord = Awaited<ReturnType<typeof readNotes>>[number]

/**
 * Expects the note to exist, as it does when a guard has just found it. Without `lines`, all its
 * lines are read.
 */
export const readStockNote = async (db: Database, { noteId }: Pick<Note, 'noteId'>) =>
  (await readNotes(db, eq(stockNote.noteId, noteId)))[0]!

/**
 * Finds a stock note by the id in its link. Leaves out prices and who changed the note, because the link may have been
 * sent to a stranger.
 */
export async function readSharedNote(db: Database, teamId: string, guid: string) {
  const [note] = await readNotes(db, and(eq(stockNote.guid, guid), eq(stockNote.teamId, teamId)))
  if (!note) refuse('单据不存在或已被删除')
  // Names what is left out, and everything else goes into the reply. Prices and amounts of the
  // lines are taken out separately below.
  const { amount: _amount, refId: _refId, editorId: _editorId, editorName: _name, editDate: _date, ...rest } = note
  return { ...rest, itemList: note.itemList.map(({ price: _price, amount: _amount, ...line }) => line) }
}

export const noteFilters = {
  /** Part of a partner's name, of a note's number or of the name of goods. */
  q: fields.text('搜索内容'),
  prodId: fields.optionalId,
  ...documentPaging,
}
interface Filters extends DocumentPaging {
  q: string
  prodId?: string
  noteType?: string
}

/** A page of the stock notes that match, newest first, with the total amount of all. */
export async function listNotes(db: Database, { teamId }: Team, direction: Direction, filters: Filters) {
  const { q, prodId, noteType } = filters
  // A subquery rather than a join, so that a note with several fitting lines is listed and summed
  // once. The table `goods` keeps its name here because conditions such as the one on
  // `goods.prodName` refer to it.
  const hasLine = (condition?: SQL) =>
    sql`exists (select from stock_note_line line join goods using (prod_id) where line.note_id = ${stockNote.noteId} and ${condition})`
  // Stays undefined when no filter is set. The partner's name is looked up in a subquery of its
  // own, because the query for the totals below uses the same condition without joining partners.
  const narrowed = and(
    noteType ? eq(stockNote.noteType, noteType) : undefined,
    prodId ? hasLine(sql`line.prod_id = ${prodId}`) : undefined,
    q
      ? or(
          contains(q, stockNote.noteNo),
          sql`exists (select from partner where partner.ref_id = ${stockNote.refId} and ${contains(q, partner.refName)})`,
          hasLine(contains(q, goods.prodName)),
        )
      : undefined,
  )
  const matches = and(eq(stockNote.teamId, teamId), eq(stockNote.direction, direction), narrowed)
  const list = await readNotes(db, matches, filters)
  // With filters, the notes that match are summed across all pages, and no match gives 0 instead
  // of null. Without filters, the total for the whole direction is taken from `totalOfDocuments`.
  const [totals] = narrowed
    ? await db
        .select({ amount: moneyText(sql`coalesce(sum(${stockNote.amount}), 0)`) })
        .from(stockNote)
        .where(matches)
    : [await totalOfDocuments(db, { teamId }, `stock_${direction}`)]
  // The same total under two names: products differ in which one they read.
  return { list, amount: totals!.amount, amt: totals!.amount }
}

/** A stock note for printing, with prices if the team shows them. */
export function toPrintedNote({ teamName, projectId, settings }: Team, note: NoteRecord): PrintedNote {
  // The "vip" project shows prices whatever the setting says. Elsewhere, without "Y", the lines
  // lack both price columns and the total at the foot stays empty.
  const showsPrices = projectId === 'vip' || settings.ifEnablePrice === 'Y'
  return {
    teamName,
    title: note.direction === 'in' ? '入库单' : '出库单',
    head: { 单号: note.noteNo, 日期: note.noteDate, 类型: note.noteType, 往来单位: note.refName },
    lines: note.itemList.map(({ prodName, prodSpec, qty, unit, price, amount, remark }) => ({
      商品: [prodName, prodSpec, remark].filter(Boolean).join('\n'),
      数量: qty + unit,
      ...(showsPrices && { 单价: formatUnitPrice(projectId, price), 金额: formatMoney(amount) }),
    })),
    numbers: ['数量', '单价', '金额'],
    foot: { 合计: showsPrices ? `￥${formatMoney(note.amount)}` : '', 备注: note.remark },
  }
}
