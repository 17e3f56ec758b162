/*
 * Serves the ledger of one account and the table of movements one level below a parent, both for a
 * range of months. Opening, movement and closing figures come from `accountBalances`, and
 * `sidesOf` spreads a signed balance over the debit and credit columns. The ledger adds the
 * voucher lines behind those figures and, if the opening balance isn't zero, puts it on top of the
 * first page, which shifts the paging of the lines by one.
 */
import { and, asc, eq, gte, lte } from 'drizzle-orm'
import { compare, negate, round } from '../../../rules/decimals'
import { emptyIfZero, type Money } from '../../../rules/money'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { accountBalances } from '../../domain/acct/balances'
import { isAccount, amountOrEmpty, isWithinAccount, optionalAccountNumber, period } from '../../domain/acct/books'
import { acctAccount, acctLine, acctVoucher } from '../../tables/acct'

const range = { startPeriod: period, endPeriod: period }

/** A balance in two columns, debit and credit, one of which is "". */
const sidesOf = (balance: Money) => ({
  debit: compare(balance, '0') > 0 ? balance : '',
  credit: compare(balance, '0') < 0 ? round(negate(balance), 2) : '',
})

/** Ledger of an account and its subaccounts: opening balance, lines and totals. */
export const getAcDetail = query(
  anyMember,
  { ...range, acId: optionalAccountNumber, ...fields.paging },
  async ({ db, team: { teamId } }, { startPeriod, endPeriod, acId, page, rows }) => {
    // Without an account number, or with one that isn't found, the ledger is empty with zero
    // totals instead of an error.
    const [account] = acId ? await accountBalances(db, teamId, startPeriod, endPeriod, isAccount(teamId, acId)) : []
    if (!account) return { list: [], debit: '0.00', credit: '0.00' }
    const sides = sidesOf(account.opening)
    // Has the fields of a voucher line, but an empty `vId` and number 0, since it belongs to no
    // voucher.
    const opening = { vId: '', vNo: 0, vDate: '0001-01-01', position: 0, detail: '', ...sides }
    /** Number of rows that the opening balance takes up on the first page: none if it is zero. */
    const above = sides.debit || sides.credit ? 1 : 0
    // With an opening row and 4 rows per page, page 1 reads 3 lines from offset 0 and page 2 reads
    // 4 lines from offset 1 * 4 - 1 = 3. Without the shift, page 2 would skip a line.
    const lines = await db
      .select({
        vId: acctVoucher.vId,
        vNo: acctVoucher.vNo,
        vDate: acctVoucher.vDate,
        position: acctLine.position,
        detail: acctLine.detail,
        debit: amountOrEmpty(acctLine.debit),
        credit: amountOrEmpty(acctLine.credit),
      })
      .from(acctLine)
      .innerJoin(acctVoucher, eq(acctVoucher.vId, acctLine.vId))
      .where(
        and(
          eq(acctLine.teamId, teamId),
          isWithinAccount(acctLine.acId, teamId, acId),
          gte(acctLine.period, startPeriod),
          lte(acctLine.period, endPeriod),
        ),
      )
      .orderBy(asc(acctVoucher.period), asc(acctVoucher.vNo), asc(acctLine.position))
      .limit(page === 1 ? rows - above : rows)
      .offset(page === 1 ? 0 : (page - 1) * rows - above)
    // The totals cover the whole range of months, not just the lines on this page.
    return { list: page === 1 && above ? [opening, ...lines] : lines, debit: account.debit, credit: account.credit }
  },
)

/**
 * Opening balances, movements and closing balances of the first-level accounts or, with `pId`, of the accounts directly
 * below that one.
 */
export const getAcMoveList = query(
  anyMember,
  { ...range, pId: optionalAccountNumber, ...fields.paging },
  async ({ db, team }, { startPeriod, endPeriod, pId, page, rows }) => {
    // An empty `pId` selects the first level. Balances are worked out for all accounts found, and
    // the page is cut from the result afterwards.
    const accounts = await accountBalances(db, team.teamId, startPeriod, endPeriod, eq(acctAccount.pId, pId))
    const list = accounts
      .slice((page - 1) * rows, page * rows)
      .map(({ acId, acName, dc, ifCanVoucher, opening, debit, credit, closing }) => {
        // Split separately, because an account can open with a debit balance and close with a
        // credit one.
        const [before, after] = [sidesOf(opening), sidesOf(closing)]
        return {
          acId,
          acName,
          dc,
          ifCanVoucher,
          openDebit: before.debit,
          openCredit: before.credit,
          debit: emptyIfZero(debit),
          credit: emptyIfZero(credit),
          balDebit: after.debit,
          balCredit: after.credit,
        }
      })
    return { list }
  },
)
