import { and, asc, eq, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { emptyIfZero, type Money } from '../../../rules/money'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { accountBalances, balanceSubquery } from '../../domain/acct/balances'
import { chartOrder, entryType, ifCanVoucher, optionalAccountNumber, period } from '../../domain/acct/books'
import { balanceSheet, profitStatement, returnOnEquityTree } from '../../domain/acct/statements'
import { acctAccount } from '../../tables/acct'
import { dictionaryEntry } from '../../tables/dictionary'

const firstLevel = eq(acctAccount.pId, '')

/** Balance sheet as a table: each row has an asset on the left, and a liability or equity on the right. */
export const getBalancesheet = query(anyMember, { period }, async ({ db, team }, { period }) => {
  const { left, right } = balanceSheet(await accountBalances(db, team.teamId, period, period, firstLevel))
  const total = right.pop()
  return left.map(({ name, amount }, index) => {
    // The last row has the totals of both sides.
    const beside = index === left.length - 1 ? total : right[index]
    return {
      name1: name,
      amt1_2: emptyIfZero(amount),
      name2: beside?.name ?? '',
      amt2_2: emptyIfZero(beside?.amount ?? ''),
    }
  })
})

export const getProfitloss = query(anyMember, { period }, async ({ db, team }, { period }) =>
  profitStatement(await accountBalances(db, team.teamId, period, period, firstLevel)).map((line) => ({
    ...line,
    amt2: emptyIfZero(line.amt2),
  })),
)

export const dupont = query(anyMember, { period }, async ({ db, team }, { period }) =>
  returnOnEquityTree(await accountBalances(db, team.teamId, period, period, firstLevel)),
)

const year = fields.wholeNumber('年份', 1900, 9999)

const months = ['01', '02', '03', '04', '05', '06', '07', '08', '09', '10', '11', '12'] as const

/** Income minus expenses of the year and of each month. Vouchers that carry the profit forward don't count. */
function monthly(sign = sql`1`) {
  const sumOf = (isWanted: string) =>
    sql<Money>`(coalesce(sum(balance.carried - balance.debit + balance.credit)
      filter (where balance.period ${sql.raw(isWanted)}), 0.00) * ${sign})::text`
  const ofMonths = Object.fromEntries(months.map((month) => [`m${month}`, sumOf(`like '%${month}'`)]))
  return { total: sumOf(`<> ''`), ...(ofMonths as Record<`m${(typeof months)[number]}`, ReturnType<typeof sumOf>>) }
}

/**
 * A year's income and expenses by account, both as positive amounts. Returns accounts of the first level or, with
 * `pId`, those right below that account. With `entryId`, only amounts of that project, department or clerk count.
 */
export const getExpense = query(
  anyMember,
  {
    year,
    pId: optionalAccountNumber,
    entryId: fields.optionalId,
    entryType: v.optional(v.union([v.literal(''), entryType], '请选择核算项目类别'), ''),
  },
  ({ db, team }, { year, pId, entryId, entryType }) => {
    const isOfItem = entryId ? sql`and balance.entry_id = ${entryId}` : sql``
    return (
      db
        .select({
          acId: acctAccount.acId,
          acName: acctAccount.acName,
          ifCanVoucher,
          ...monthly(sql`-${acctAccount.dc}`),
        })
        .from(acctAccount)
        .leftJoin(
          balanceSubquery(team.teamId, `${year}01`, `${year}12`, entryId ? entryType : ''),
          sql`balance.ac_id = ${acctAccount.acId} ${isOfItem}`,
        )
        .where(and(eq(acctAccount.teamId, team.teamId), eq(acctAccount.type, '损益'), eq(acctAccount.pId, pId)))
        .groupBy(acctAccount.teamId, acctAccount.acId)
        // With `entryId`, leave out accounts on which that project, department or clerk has no amounts.
        .having(entryId ? sql`count(balance.ac_id) > 0` : undefined)
        .orderBy(chartOrder)
    )
  },
)

/** Income minus expenses of each project, department or clerk: `entryType` says which of the three. */
export const getAssitExpense = query(anyMember, { year, entryType }, ({ db, team }, { year, entryType }) => {
  const { entryId, name, teamId, list, details } = dictionaryEntry
  const profitAccounts = sql`(select ac_id from acct_account where team_id = ${team.teamId} and p_id = '' and type = '损益')`
  return db
    .select({ acId: entryId, acName: name, ...monthly() })
    .from(dictionaryEntry)
    .leftJoin(
      balanceSubquery(team.teamId, `${year}01`, `${year}12`, entryType),
      // The month is "" for everything before this year: without that condition, the database would add it all up.
      sql`balance.entry_id = ${entryId} and balance.period <> '' and balance.ac_id in ${profitAccounts}`,
    )
    .where(and(eq(teamId, team.teamId), eq(list, 'acct/assit'), eq(details, { entryType })))
    .groupBy(entryId)
    .orderBy(asc(entryId))
})
