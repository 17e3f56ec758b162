import { and, eq, isNull } from 'drizzle-orm'
import { monthStart, today } from '../../../rules/dates'
import { formatMoney } from '../../../rules/numbers'
import { command, query, saved } from '../../calls/endpoint'
import { anyMember, permit } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { firstDayOf, lockBooks, periodOf, setOpenPeriod, setStartPeriod } from '../../domain/acct/books'
import { carryProfit, profitToCarry } from '../../domain/acct/settlement'
import { isZero } from '../../domain/acct/vouchers'
import { acctVoucher } from '../../tables/acct'
import { acctTotal } from '../../tables/totals'
import { settingsOf } from '../../domain/teamRecord'

export const getInfo = query(anyMember, {}, async ({ db, team }) => {
  const settings = settingsOf(team)
  const nowPeriod = String(settings.nowPeriod)
  const { teamId } = team
  return {
    startPeriod: String(settings.startPeriod),
    nowPeriod,
    totalQty: await db.$count(acctVoucher, vouchersOf(teamId, nowPeriod)),
    unApproveQty: await countUnapproved(db, teamId, nowPeriod),
    noSettleProfitLossAmt: await profitToCarry(db, teamId, nowPeriod),
  }
})

export const settleProfitLoss = command(permit('settle'), {}, async ({ db, team: { teamId }, member }) => {
  const { nowPeriod } = await lockBooks(db, teamId)
  await refuseOutdatedBooks(db, teamId, nowPeriod)
  await carryProfit(db, teamId, nowPeriod, member.userId)
  return saved(null, '生成成功')
})

export const settle = command(permit('settle'), {}, async ({ db, team: { teamId } }) => {
  const { startPeriod, nowPeriod } = await lockBooks(db, teamId)
  await refuseOutdatedBooks(db, teamId, nowPeriod)
  const isEmpty = !(await db.$count(acctVoucher, vouchersOf(teamId, nowPeriod)))
  // If the first month has no vouchers, the books begin a month later instead. This undoes `settleBack`.
  const beginsLater = isEmpty && nowPeriod === startPeriod
  const profit = await profitToCarry(db, teamId, nowPeriod)
  // Carrying the profit forward creates another voucher that needs approval, so this step comes before the approval.
  const steps = [
    !beginsLater && !isZero(profit) && `生成结转凭证（未结转损益${formatMoney(profit)}）`,
    (await countUnapproved(db, teamId, nowPeriod)) && '审批全部待审批凭证',
  ].filter(Boolean)
  if (steps.length) refuse(`请先${steps.join('，再')}`)
  // Refuse to close an empty month before its end: otherwise a second tap would close the new month, too.
  const nextPeriod = monthFrom(nowPeriod, 1)
  if (isEmpty && firstDayOf(nextPeriod) > today()) refuse('当前期间还没有凭证，要等期间结束后才能结账')
  const proceedTo = beginsLater ? setStartPeriod : setOpenPeriod
  await proceedTo(db, teamId, nextPeriod)
  return saved(null, '结帐成功')
})

/** Opens the previous month again. If there is none, the books begin a month earlier. */
export const settleBack = command(permit('settle'), {}, async ({ db, team: { teamId } }) => {
  const { startPeriod, nowPeriod } = await lockBooks(db, teamId)
  await refuseOutdatedBooks(db, teamId, nowPeriod)
  const returnTo = nowPeriod === startPeriod ? setStartPeriod : setOpenPeriod
  await returnTo(db, teamId, monthFrom(nowPeriod, -1))
  return saved(null, '反结帐成功')
})

/**
 * Refuses the call if vouchers have changed since the page was loaded. To find out, it writes the open month and its
 * totals unchanged; see server/README.md, "Optimistic locking".
 */
async function refuseOutdatedBooks(db: Database, teamId: string, nowPeriod: string) {
  await setOpenPeriod(db, teamId, nowPeriod)
  await db
    .update(acctTotal)
    .set({ period: nowPeriod })
    .where(and(eq(acctTotal.teamId, teamId), eq(acctTotal.period, nowPeriod)))
}

const monthFrom = (period: string, offset: number) => periodOf(monthStart(offset, firstDayOf(period)))

const vouchersOf = (teamId: string, period: string) =>
  and(eq(acctVoucher.teamId, teamId), eq(acctVoucher.period, period))

const countUnapproved = (db: Database, teamId: string, period: string) =>
  db.$count(acctVoucher, and(vouchersOf(teamId, period), isNull(acctVoucher.approverId)))
