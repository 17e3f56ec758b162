/*
 * Lists, reads, writes and deletes a team's cash records, and sums them by account and by
 * category. The readers of single records share `selectRecords`, which joins the names, and the
 * period conditions come from `within`. Creating and updating both pass through `checkContent`
 * before the table is touched, and hand their files to `replaceFiles` afterwards. Updating and
 * deleting also go through `ownRecord`, which settles the right to change the record before the
 * handler runs. Balances start from the totals in `cashTotal` and are worked back to the wanted
 * day.
 */
import { and, asc, desc, eq, gt, gte, isNull, lte, sql, type SQL } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { mayChangeCashRecord } from '../../../rules/cash'
import { dateWithWeekday } from '../../../rules/dates'
import { compareMoney, type Money } from '../../../rules/money'
import type { Database } from '../../database'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { rowsContaining } from '../../database/longTexts'
import { isOnPage } from '../../database/paging'
import { orEmpty } from '../../database/sqlText'
import { replaceFiles, fileList, withFiles } from '../../domain/files'
import { anyMember, stricterGuard, recordGuard, role } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { expend, income } from '../../domain/cash/totals'
import { cashRecord } from '../../tables/cash'
import { dictionaryEntry } from '../../tables/dictionary'
import { teamMember } from '../../tables/teams'
import { cashTotal } from '../../tables/totals'

/**
 * Accounts and categories are both rows of `dictionaryEntry`, creators and editors both rows of
 * `teamMember`. The aliases let one query join the same table twice.
 */
const cashAccount = alias(dictionaryEntry, 'cash_account')
const cashType = alias(dictionaryEntry, 'cash_type')
const creator = alias(teamMember, 'creator')
const editor = alias(teamMember, 'editor')

/**
 * `checkContent` admits only amounts above 0, so the direction lies in `isInOut` alone. An 'in' of
 * 100 and an 'out' of 30 therefore add up to 70.
 */
const signedAmount = sql`case ${cashRecord.isInOut} when 'in' then ${cashRecord.amount} else -${cashRecord.amount} end`

const filters = {
  startDate: fields.optionalDate('开始日期'),
  endDate: fields.optionalDate('结束日期'),
  inOut: fields.inOutOrBoth,
  acId: fields.optionalId,
  typeId: fields.optionalId,
  detail: fields.text('备注'),
}

/** A page of the records that match the filter, newest first, with the totals of all that match. */
export const getList = query(anyMember, { ...filters, ...fields.paging }, async ({ db, team }, body) => {
  const { startDate, endDate, inOut, acId, typeId, detail, ...paging } = body
  // `and` leaves out undefined conditions, so an empty filter doesn't restrict anything. The
  // team's condition is always there, which is why the result can't be undefined.
  const among = and(
    eq(cashRecord.teamId, team.teamId),
    within(startDate, endDate),
    inOut ? eq(cashRecord.isInOut, inOut) : undefined,
    acId ? eq(cashRecord.acId, acId) : undefined,
    typeId ? eq(cashRecord.typeId, typeId) : undefined,
  )!
  const matches = await rowsContaining(db, cashRecord.recId, among, detail, cashRecord.detail)
  // The id decides between records of the same day. Without it their order could differ from one
  // query to the next, and a record could show up on two pages or on none. The choice of the page
  // and the final sorting must use the same order.
  const newestFirst = [desc(cashRecord.recDate), desc(cashRecord.recId)]
  const list = await selectRecords(db, isOnPage(db, cashRecord.recId, matches, newestFirst, paging)).orderBy(
    ...newestFirst,
  )
  // Takes `matches` without the paging, so the totals cover the other pages too. An aggregate
  // without grouping yields one row even if nothing matches; `balance` is then 0.00 instead of
  // null.
  const [totals] = await db
    .select({ income, expend, balance: sql<Money>`coalesce(sum(${signedAmount}), 0.00)::text` })
    .from(cashRecord)
    .where(matches)
  return { list: list.map((record) => ({ ...record, tempRecDate: dateWithWeekday(record.recDate) })), ...totals! }
})

export const getInfo = query(recordGuard(cashRecord, 'recId'), {}, async ({ db, record, member }) => {
  // The guard has already found the record, so a row is expected here. This second read adds the
  // joined names and the files.
  const [found] = await withFiles(db, await selectRecords(db, eq(cashRecord.recId, record.recId)), 'recId')
  return {
    ...found!,
    tempRecDate: dateWithWeekday(record.recDate),
    tempYMDRecDate: record.recDate,
    tempRole: member.role,
  }
})

/**
 * Asked for by both `create` and `update`, although `update` doesn't store `inOut`: a record keeps
 * its direction.
 */
const content = {
  inOut: fields.inOut,
  amount: fields.amount('金额'),
  acId: fields.optionalId,
  typeId: fields.optionalId,
  recDate: fields.date('日期'),
  detail: fields.text('摘要', 5000),
  fileList,
}

export const create = command(role('操作员'), content, async ({ db, team, member }, body) => {
  const { teamId } = team
  // Comes before the insert because it also locks the account and category that the new row will
  // point to.
  await checkContent(db, teamId, body)
  const { inOut: isInOut, amount, acId, typeId, recDate, detail } = body
  const [created] = await db
    .insert(cashRecord)
    .values({ teamId, isInOut, amount, acId, typeId, recDate, detail, creatorId: member.userId })
    .returning({ recId: cashRecord.recId })
  // The files need the id that the insert has just returned.
  await replaceFiles(db, teamId, created!.recId, body.fileList)
  return saved(created!)
})

/**
 * The inner guard finds the record and asks for the role. The added condition needs the member and
 * the record together, so it can't be expressed as a role alone.
 */
const ownRecord = stricterGuard(
  recordGuard(cashRecord, 'recId', role('操作员')),
  'operator for what is theirs of today or yesterday, or 管理员',
  ({ record, member }) => mayChangeCashRecord(member, record),
)

export const update = overwrite(ownRecord, content, async ({ db, record, member }, body) => {
  // The stored direction replaces the one in the request, since that is what the record keeps. If
  // an 'out' record is sent with 'in' and an income category, the category is checked against
  // 'out' and refused.
  await checkContent(db, record.teamId, { ...body, inOut: record.isInOut })
  // Drizzle skips undefined values in `set`, so a missing account or category would leave the
  // former one in place. Null clears it.
  const { amount, acId = null, typeId = null, recDate, detail } = body
  await db
    .update(cashRecord)
    .set({ amount, acId, typeId, recDate, detail, editorId: member.userId, editDate: sql`localtimestamp` })
    .where(eq(cashRecord.recId, record.recId))
  await replaceFiles(db, record.teamId, record.recId, body.fileList)
  return saved()
})

const remove = command(ownRecord, {}, async ({ db, record }) => {
  await replaceFiles(db, record.teamId, record.recId, [])
  await db.delete(cashRecord).where(eq(cashRecord.recId, record.recId))
  return deleted()
})
/**
 * `delete` is a reserved word and can't name a constant, so the handler gets that name only on
 * export.
 */
export { remove as delete }

/**
 * Balance of each account after all its records or, with `date`, at the end of that day. Money in records without an
 * account follows as "未选账户".
 */
export const getBalanceList = query(
  anyMember,
  { date: fields.optionalDate('日期') },
  async ({ db, team }, { date }) => {
    // What each account gained or lost after `date`, to be subtracted from its present balance.
    // With 500 now, and 80 in and 30 out since then, the balance at the end of that day was 500 -
    // 50 = 450. Without a date, `false` matches no records and nothing is subtracted.
    const since = db
      .select({ acId: cashRecord.acId, amount: sql<Money>`sum(${signedAmount})`.as('amount') })
      .from(cashRecord)
      .where(date ? and(eq(cashRecord.teamId, team.teamId), gt(cashRecord.recDate, date)) : sql`false`)
      .groupBy(cashRecord.acId)
      .as('since')
    // The left joins keep accounts that have no total yet or no later records; `coalesce` counts
    // either as 0.
    const accounts = await db
      .select({
        acId: dictionaryEntry.entryId,
        acName: dictionaryEntry.name,
        balance: sql<Money>`(coalesce(${cashTotal.balance}, 0.00) - coalesce(${since.amount}, 0))::text`,
      })
      .from(dictionaryEntry)
      .leftJoin(cashTotal, eq(cashTotal.acId, dictionaryEntry.entryId))
      .leftJoin(since, eq(since.acId, dictionaryEntry.entryId))
      .where(and(eq(dictionaryEntry.teamId, team.teamId), eq(dictionaryEntry.list, 'cash/ac')))
      .orderBy(asc(dictionaryEntry.entryId))
    // A null account never equals an entry's id, so the joins above miss this money. It is summed
    // directly, up to and including `date`. `having` drops the row if the sum is 0, and also if
    // there are no such records, because a comparison with null isn't true.
    const withoutAccount = await db
      .select({
        acId: sql<string>`''`,
        acName: sql<string>`'未选账户'`,
        balance: sql<Money>`sum(${signedAmount})::text`,
      })
      .from(cashRecord)
      .where(and(eq(cashRecord.teamId, team.teamId), isNull(cashRecord.acId), within('', date)))
      .having(sql`sum(${signedAmount}) <> 0`)
    return [...accounts, ...withoutAccount]
  },
)

/** Income and expenses of a period by category, largest first. */
export const getAmountByType = query(
  anyMember,
  { beginDate: fields.optionalDate('开始日期'), endDate: fields.optionalDate('结束日期') },
  async ({ db, team }, { beginDate, endDate }) => {
    // The inner sum adds up a category, the outer one runs over the grouped rows of the same
    // direction. If two income categories have 300 and 200, both rows carry 500 as `sideTotal`.
    // Grouping by id keeps categories of the same name apart, and gathers records without a
    // category in one group per direction.
    const rows = await db
      .select({
        isInOut: cashRecord.isInOut,
        typeName: sql<string>`coalesce(${cashType.name}, '未分类')`,
        amount: sql<Money>`sum(${cashRecord.amount})::text`,
        sideTotal: sql<Money>`sum(sum(${cashRecord.amount})) over (partition by ${cashRecord.isInOut})::text`,
      })
      .from(cashRecord)
      .leftJoin(cashType, eq(cashType.entryId, cashRecord.typeId))
      .where(and(eq(cashRecord.teamId, team.teamId), within(beginDate, endDate)))
      .groupBy(cashRecord.isInOut, cashType.entryId)
    // Every row of a side carries the same total, so the first one is enough; a side without rows
    // gets '0.00'. Amounts are text here, and sorting them as such would put '90.00' ahead of
    // '100.00', hence `compareMoney`.
    const side = (inOut: 'in' | 'out') => {
      const ofSide = rows.filter(({ isInOut }) => isInOut === inOut)
      return {
        total: ofSide[0]?.sideTotal ?? '0.00',
        types: ofSide
          .map(({ typeName, amount }) => ({ typeName, amount }))
          .sort((left, right) => compareMoney(right.amount, left.amount)),
      }
    }
    const [comesIn, goesOut] = [side('in'), side('out')]
    return {
      inInfo: { inAmount: comesIn.total, types: comesIn.types },
      outInfo: { outAmount: goesOut.total, types: goesOut.types },
    }
  },
)

/**
 * Both bounds are inclusive, and an empty one is left out. If both are empty the result is
 * undefined, which the surrounding `and` ignores.
 */
const within = (startDate: string, endDate: string) =>
  and(
    startDate ? gte(cashRecord.recDate, startDate) : undefined,
    endDate ? lte(cashRecord.recDate, endDate) : undefined,
  )

/**
 * Returns a query that hasn't run yet, so that `getList` can still add its order. Left joins keep
 * records without an account, category or editor. Members are matched by team as well as by user:
 * somebody who belongs to three teams would otherwise turn one record into three rows.
 */
const selectRecords = (db: Database, matches: SQL | undefined) =>
  db
    .select({
      recId: cashRecord.recId,
      isInOut: cashRecord.isInOut,
      amount: cashRecord.amount,
      acId: orEmpty(cashRecord.acId),
      acName: orEmpty(cashAccount.name),
      typeId: orEmpty(cashRecord.typeId),
      typeName: orEmpty(cashType.name),
      recDate: cashRecord.recDate,
      detail: cashRecord.detail,
      creatorId: cashRecord.creatorId,
      creatorName: creator.userName,
      createDate: cashRecord.createDate,
      editorId: orEmpty(cashRecord.editorId),
      editorName: editor.userName,
      editDate: cashRecord.editDate,
    })
    .from(cashRecord)
    .leftJoin(cashAccount, eq(cashAccount.entryId, cashRecord.acId))
    .leftJoin(cashType, eq(cashType.entryId, cashRecord.typeId))
    .leftJoin(creator, and(eq(creator.teamId, cashRecord.teamId), eq(creator.userId, cashRecord.creatorId)))
    .leftJoin(editor, and(eq(editor.teamId, cashRecord.teamId), eq(editor.userId, cashRecord.editorId)))
    .where(matches)
    .$dynamic()

/**
 * Refuses an amount that isn't above 0, accounts and categories of other teams, and an expense category for income or
 * the reverse.
 */
async function checkContent(
  db: Database,
  teamId: string,
  { inOut, amount, acId, typeId }: { inOut: string; amount: Money; acId?: string; typeId?: string },
) {
  if (compareMoney(amount, '0') <= 0) refuse('请输入大于0的金额', 'amount')
  // Id, team, list and details must all fit at once, so a deleted entry, one of another team and
  // one of the wrong list end in the same answer.
  const isThere = async (list: string, entryId: string, expected: Record<string, string>) => {
    const { teamId: ofTeam, list: ofList, details } = dictionaryEntry
    const [entry] = await db
      .select({ entryId: dictionaryEntry.entryId })
      .from(dictionaryEntry)
      .where(and(eq(dictionaryEntry.entryId, entryId), eq(ofTeam, teamId), eq(ofList, list), eq(details, expected)))
      // Locks the account or category until the record is written: otherwise somebody could delete it in between.
      .for('share')
    return Boolean(entry)
  }
  if (acId && !(await isThere('cash/ac', acId, {}))) refuse('所选账户不存在或已被删除，请重新选择', 'acId')
  // A category's details hold its direction, so an 'out' category isn't found for an 'in' record.
  // Accounts are looked up with empty details.
  if (typeId && !(await isThere('cash/type', typeId, { inOut })))
    refuse('所选分类不存在或已被删除，请重新选择', 'typeId')
}
