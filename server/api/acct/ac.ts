/*
 * Maintains a team's chart of accounts, a tree in which path and full name repeat the accounts
 * above. Renaming therefore has to touch the whole branch. Amounts belong to accounts without
 * subaccounts, so create and remove refuse accounts used in vouchers and move the opening balance
 * between an account and its subaccount. Both lock the books before they check anything, so that
 * what they find still holds when they write.
 */
import { and, eq, like, or, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, permit } from '../../calls/guards'
import { refuse, refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { contains } from '../../database/sqlText'
import {
  accountNumber,
  isAccount,
  accountTypeFilter,
  chartOrder,
  ifCanVoucher,
  lockBooks,
} from '../../domain/acct/books'
import { newSubAccount, newFirstLevelAccount, twoDigits, standardAccounts } from '../../domain/acct/chartOfAccounts'
import { acctAccount, acctLine, acctOpening } from '../../tables/acct'

const asked = { acType: accountTypeFilter, keyword: fields.text('关键字'), ...fields.paging }

export const getList = query(anyMember, asked, async ({ db, team }, { acType, keyword, page, rows }) => {
  const { teamId, acId, acName, selfName, path, type, dc } = acctAccount
  // An omitted acType sets no condition, because `and` skips undefined. The keyword matches the
  // start of a number, so 1002 also finds 100201, or else the name. Page 3 with 20 rows skips 40.
  const list = await db
    .select({ acId, acName, selfName, path, type, dc, ifCanVoucher })
    .from(acctAccount)
    .where(
      and(
        eq(teamId, team.teamId),
        acType ? eq(type, acType) : undefined,
        or(sql`starts_with(${acId}, ${keyword})`, contains(keyword, acName)),
      ),
    )
    .orderBy(chartOrder)
    .limit(rows)
    .offset((page - 1) * rows)
  return { list }
})

/** Proposes a number for a new subaccount. */
export const getNewAc = query(anyMember, { pId: accountNumber }, async ({ db, team: { teamId } }, { pId }) => {
  const above = await findAccount(db, teamId, pId)
  // Cuts pId off the numbers of its direct subaccounts and takes the highest rest. Under 1002, the
  // accounts 100201 and 100203 give 1 and 3, so 04 is proposed and the gap stays. Without
  // subaccounts, coalesce gives 0 and the proposal is 01.
  const [last] = await db
    .select({ position: sql<number>`coalesce(max(substr(${acctAccount.acId}, ${pId.length + 1})::bigint), 0)::int` })
    .from(acctAccount)
    .where(and(eq(acctAccount.teamId, teamId), eq(acctAccount.pId, pId)))
  // Nothing is reserved by this: create checks the number and the vouchers again.
  return {
    pId,
    pName: above.acName,
    selfId: twoDigits(last!.position + 1),
    selfName: '',
    ifCanAdd: (await isBooked(db, teamId, pId)) ? ('N' as const) : ('Y' as const),
  }
})

const selfName = fields.requiredText('科目名称', 50)

export const create = command(
  anyMember,
  {
    pId: accountNumber,
    selfId: v.pipe(fields.textOrNumber('请输入科目编号'), v.regex(/^\d{2,4}$/, '科目编号应为2到4位数字')),
    selfName,
  },
  async ({ db, team: { teamId } }, { pId, selfId, selfName }) => {
    await lockBooks(db, teamId)
    const above = await findAccount(db, teamId, pId)
    if (await isBooked(db, teamId, pId)) refuse('该会计科目已在记账凭证中使用,无法添加下级科目')
    const account = newSubAccount(above, selfId, selfName)
    // Each level appends two to four digits. From a first-level number of four digits, two-digit
    // parts allow seven levels below, as 4 + 7 × 2 = 18.
    if (account.acId.length > 18) refuse('科目层级太多，不能再添加下级科目')
    // Refuses a number in use, so the opening balance moves only to an account that was really
    // added.
    await add(db, account)
    // Only accounts without subaccounts hold amounts: the first subaccount takes over the opening balance.
    await db
      .update(acctOpening)
      .set({ acId: account.acId })
      .where(and(eq(acctOpening.teamId, teamId), eq(acctOpening.acId, pId)))
    return saved({ acId: account.acId })
  },
)

export const addMainAc = command(
  permit('ac_admin'),
  { acId: accountNumber },
  async ({ db, team: { teamId } }, { acId }) => {
    const account = standardAccounts.find((each) => each.acId === acId) ?? refuse('没有这个一级科目')
    await add(db, newFirstLevelAccount(teamId, account))
    return saved(null, '添加成功')
  },
)

export const updateAcName = overwrite(
  permit('ac_admin'),
  { acId: accountNumber, selfName },
  async ({ db, team: { teamId } }, { acId, selfName }) => {
    const account = await findAccount(db, teamId, acId)
    if (!account.pId) refuse('一级科目不能改名')
    // Swaps the last part of the full name: 银行存款-工商银行 loses its last four characters and becomes
    // 银行存款-建设银行.
    const acName = account.acName.slice(0, -account.selfName.length) + selfName
    // Sets only the short name. The next update reaches this account as well, since its path ends
    // in its own number, and rewrites the full name. PostgreSQL measures the old name there,
    // because JavaScript counts some characters as two.
    await db.update(acctAccount).set({ selfName }).where(isAccount(teamId, acId))
    // Names of subaccounts begin with the name of the account above: rename them, too.
    await db
      .update(acctAccount)
      .set({ acName: sql`${acName} || substr(${acctAccount.acName}, length(${account.acName}) + 1)` })
      .where(and(eq(acctAccount.teamId, teamId), sql`${acId} = any(string_to_array(${acctAccount.path}, '-'))`))
    return saved()
  },
)

const remove = command(permit('ac_admin'), { acId: accountNumber }, async ({ db, team: { teamId } }, { acId }) => {
  await lockBooks(db, teamId)
  const { path, pId } = await findAccount(db, teamId, acId)
  // The hyphen excludes the account itself: 0-1002-% matches 0-1002-100201 but not 0-1002.
  const isBelow = and(eq(acctAccount.teamId, teamId), like(acctAccount.path, `${path}-%`))
  if (await db.$count(acctAccount, isBelow)) refuse('请先删除下级科目')
  if (await isBooked(db, teamId, acId)) refuse('该会计科目已在记账凭证中使用，不能删除')
  const isOpening = and(eq(acctOpening.teamId, teamId), eq(acctOpening.acId, acId))
  // Includes the account to be deleted, so a count of 1 means that it is the last one.
  const isSibling = and(eq(acctAccount.teamId, teamId), eq(acctAccount.pId, pId))
  // The last subaccount gives the opening balance back to the account above, from which the first one took it over.
  if (pId && (await db.$count(acctAccount, isSibling)) === 1) {
    await db.update(acctOpening).set({ acId: pId }).where(isOpening)
  }
  // Must follow the move above, after which the last subaccount has no balance left to object to.
  // A row whose amounts are zero doesn't count and is deleted with the account.
  if (await db.$count(acctOpening, and(isOpening, sql`${acctOpening.debit} + ${acctOpening.credit} <> 0`))) {
    refuse('该会计科目有期初余额，不能删除')
  }
  await db.delete(acctOpening).where(isOpening)
  await db.delete(acctAccount).where(isAccount(teamId, acId))
  return deleted()
})
export { remove as delete }

async function findAccount(db: Database, teamId: string, acId: string) {
  const [account] = await db.select().from(acctAccount).where(isAccount(teamId, acId))
  return account ?? refuseGone('会计科目不存在或已被删除')
}

/**
 * Looks for lines on this very account; those on its subaccounts don't count.
 */
async function isBooked(db: Database, teamId: string, acId: string) {
  const lines = await db
    .select({ acId: acctLine.acId })
    .from(acctLine)
    .where(and(eq(acctLine.teamId, teamId), eq(acctLine.acId, acId)))
    .limit(1)
  return lines.length > 0
}

/**
 * Leaves it to the database whether the number is free: on a conflict nothing is inserted and no
 * row comes back.
 */
async function add(db: Database, account: typeof acctAccount.$inferInsert) {
  const added = await db.insert(acctAccount).values(account).onConflictDoNothing().returning({ acId: acctAccount.acId })
  if (!added.length) refuse(`科目编号${account.acId}已被使用`, 'selfId')
}
