/*
 * Lists a team's accounts with their opening balances and saves edited ones. Saving begins with
 * `lockBooks`, then checks the submitted rows against the team's accounts and writes just those
 * that differ from the table. The comparison of debit with credit comes last and reads the sums
 * back from the database, because accounts missing from the list keep their balances and count as
 * well.
 */
import { and, eq, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { compareMoney } from '../../../rules/money'
import { formatMoney } from '../../../rules/numbers'
import { overwrite, query, saved } from '../../calls/endpoint'
import { anyMember, permit } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import {
  accountNumber,
  amountOrEmpty,
  bookedAmount,
  chartOrder,
  ifCanVoucher,
  lockBooks,
} from '../../domain/acct/books'
import { isZero } from '../../domain/acct/vouchers'
import { lastPerKey } from '../../database/sqlText'
import { acctAccount, acctOpening } from '../../tables/acct'

/** All accounts with their opening balances. */
export const getList = query(anyMember, {}, ({ db, team }) =>
  db
    .select({
      acId: acctAccount.acId,
      acName: acctAccount.acName,
      path: acctAccount.path,
      ifCanVoucher,
      debit: amountOrEmpty(acctOpening.debit),
      credit: amountOrEmpty(acctOpening.credit),
    })
    .from(acctAccount)
    .leftJoin(acctOpening, and(eq(acctOpening.teamId, acctAccount.teamId), eq(acctOpening.acId, acctAccount.acId)))
    .where(eq(acctAccount.teamId, team.teamId))
    .orderBy(chartOrder),
)

const amounts = v.object({
  acId: accountNumber,
  debit: bookedAmount('借方余额'),
  credit: bookedAmount('贷方余额'),
})

/** Saves opening balances. Accounts that aren't in the list keep theirs. */
export const update = overwrite(
  permit('ac_init'),
  { list: v.pipe(v.array(amounts, '请输入余额'), v.maxLength(5000, '科目太多')) },
  async ({ db, team: { teamId } }, { list }) => {
    const { startPeriod, nowPeriod } = await lockBooks(db, teamId)
    // Periods compare as text, year before month. With books begun in 202401, balances can be
    // edited while 202401 is open, but not once 202402 is. Even an empty list is refused then.
    if (nowPeriod > startPeriod) refuse('已有期间结账，不能再修改期初余额')
    const accounts = await db
      .select({ acId: acctAccount.acId, acName: acctAccount.acName, ifCanVoucher })
      .from(acctAccount)
      .where(eq(acctAccount.teamId, teamId))
    // Rows with two zero amounts skip the checks below but stay in `list`, so they can still empty
    // a stored balance.
    const filled = list.filter(({ debit, credit }) => !isZero(debit) || !isZero(credit))
    for (const { acId, debit, credit } of filled) {
      const account = accounts.find((each) => each.acId === acId) ?? refuse(`会计科目${acId}不存在或已被删除`)
      if (account.ifCanVoucher === 'N') refuse(`“${account.acName}”是非明细科目，请在它的下级科目输入余额`)
      if (!isZero(debit) && !isZero(credit)) refuse(`“${account.acName}”不能同时有借方和贷方余额`)
    }
    const before = await db.select().from(acctOpening).where(eq(acctOpening.teamId, teamId))
    // One row per account has to remain: PostgreSQL rejects an `on conflict do update` that would
    // change the same row twice.
    const changed = lastPerKey(list, ({ acId }) => acId).filter(({ acId, debit, credit }) => {
      const was = before.find((each) => each.acId === acId)
      // An account without a stored row counts as zero, so submitting zeros for it writes nothing.
      return compareMoney(debit, was?.debit ?? '0') || compareMoney(credit, was?.credit ?? '0')
    })
    // Emptied balances stay as rows. If they were deleted, a page loaded earlier could restore the old amount
    // unnoticed.
    if (changed.length) {
      await db
        .insert(acctOpening)
        .values(changed.map((each) => ({ ...each, teamId })))
        .onConflictDoUpdate({
          target: [acctOpening.teamId, acctOpening.acId],
          set: { debit: sql`excluded.debit`, credit: sql`excluded.credit` },
        })
    }
    // An aggregate without `group by` returns exactly one row, even for a team with no balances.
    // `coalesce` then turns the empty sums into 0.
    const [total] = await db
      .select({
        debit: sql<string>`coalesce(sum(${acctOpening.debit}), 0)::text`,
        credit: sql<string>`coalesce(sum(${acctOpening.credit}), 0)::text`,
      })
      .from(acctOpening)
      .where(eq(acctOpening.teamId, teamId))
    if (compareMoney(total!.debit, total!.credit)) {
      refuse(`借贷不平：借方合计${formatMoney(total!.debit)}，贷方合计${formatMoney(total!.credit)}`)
    }
    return saved()
  },
)
