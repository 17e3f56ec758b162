/*
 * Lists, reads, creates, changes and deletes the customers of a team. Both create and update send
 * the form through `asRow`, which checks the level, the salesperson, the number and the phone
 * before it returns the row to write. An update also hands over the stored record, so that a
 * customer isn't compared with itself and unchanged values can stay. Update and delete first
 * refuse the customer that stands for all non-members, and delete then looks for sales and charges
 * that refer to the record.
 */
import { and, eq, inArray, ne, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { parsePhone } from '../../../rules/phones'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { recordGuard, permit, type Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { servicesLeft } from '../../domain/vip/cards'
import { pageOfCustomers, readCustomer } from '../../domain/vip/members'
import { withPicture } from '../../domain/goods/goods'
import { requireMember } from '../../domain/members'
import { nextCode } from '../../domain/numbering'
import { charge, customer, customerLevel, sale } from '../../tables/vip'

/** Also open to staff who may only read sales, charges or shipments: they choose a customer on those pages. */
const reader = permit('cus_read', 'sale_read', 'charge_read', 'sd_read')

export const getList = query(reader, { keyword: fields.text('搜索内容'), ...fields.paging }, ({ db, team }, asked) =>
  pageOfCustomers(db, team, asked),
)

export const getInfo = query(recordGuard(customer, 'cusId', reader), {}, ({ db, record }) =>
  readCustomer(db, record.cusId),
)

export const getNoUseTimes = query(
  recordGuard(customer, 'cusId', reader),
  { keyword: fields.text('搜索内容'), ...fields.paging },
  async ({ db, record: { cusId } }, { keyword, page, rows }) => {
    // Pages count from 1: with 20 rows, page 3 skips 40.
    const found = await servicesLeft(db, cusId, undefined, keyword)
      .limit(rows)
      .offset((page - 1) * rows)
    return { list: found.map(withPicture) }
  },
)

export const getNewNo = query(permit('cus_edit'), {}, ({ db, team }) => nextCode(db, team.teamId, customer.cusNo))

const content = {
  cusNo: fields.text('编号', 50),
  cusName: fields.requiredText('名称', 50),
  mobile: fields.phone('手机', 30),
  levelId: fields.optionalId,
  salesId: fields.optionalId,
  birthday: fields.optionalDate('生日'),
  remark: fields.text('备注', 2000),
  recManName: fields.text('收件人姓名', 50),
  recMobile: fields.phone('收件人电话'),
  recAddress: fields.text('收件地址', 500),
}
/**
 * The part of the form that `asRow` reads by name. Its type parameter keeps other fields, such as
 * `cusName`, in the returned row.
 */
type Content = Record<'cusNo' | 'mobile' | 'birthday', string> & { levelId?: string; salesId?: string }

/** Compares only digits: older numbers are stored as they were typed, with blanks or "+86". */
function isPhone(column: PgColumn, number: string) {
  const digits = number.replace(/\D/g, '')
  // Full-width digits become ASCII before everything else is stripped, so a stored "１38 0000 0021"
  // is compared as 13800000021.
  const storedDigits = sql`regexp_replace(translate(${column}, '０１２３４５６７８９', '0123456789'), '\\D', '', 'g')`
  // 13800000021 also finds 8613800000021 and 008613800000021. Input without a digit is compared as
  // it stands, because an empty string of digits would match every stored value that has none.
  return digits ? inArray(storedDigits, [digits, `86${digits}`, `0086${digits}`]) : eq(column, number)
}

/** Checks a form and converts it to a table row. */
async function asRow<Body extends Content>(
  db: Database,
  team: Team,
  body: Body,
  before?: typeof customer.$inferSelect,
) {
  const { teamId } = team
  const { levelId = null, salesId = null, birthday } = body
  if (levelId) {
    const isThere = and(eq(customerLevel.levelId, levelId), eq(customerLevel.teamId, teamId))
    // The shared lock stops other transactions from deleting or changing the level until this one
    // ends.
    const [level] = await db.select().from(customerLevel).where(isThere).for('share')
    if (!level) refuse('所选会员级别不存在或已被删除，请重新选择', 'levelId')
  }
  // A customer may keep a salesperson who has left the team. A newly chosen one must be a member.
  if (salesId && salesId !== before?.salesId) await requireMember(db, team, salesId)
  // On creation `before` is undefined and `and` drops that condition, so all customers of the team
  // are compared. On an update the customer itself is left out.
  const findAnother = async (isSame: SQL) => {
    const another = and(eq(customer.teamId, teamId), isSame, before && ne(customer.cusId, before.cusId))
    const [found] = await db.select().from(customer).where(another).limit(1)
    return found
  }
  // An empty number isn't looked up, so several customers may have none.
  const sameNo = body.cusNo && (await findAnother(eq(customer.cusNo, body.cusNo)))
  // If the stored phone parses to the submitted one, its old spelling is written back and the
  // search for duplicates is skipped. Customers who already share a phone can therefore still be
  // edited.
  const hasKeptNumber = before && parsePhone(before.mobile) === body.mobile
  const mobile = hasKeptNumber ? before.mobile : body.mobile
  const sameMobile = mobile && !hasKeptNumber && (await findAnother(isPhone(customer.mobile, mobile)))
  if (sameNo) refuse(`编号“${body.cusNo}”已用于“${sameNo.cusName}”`, 'cusNo')
  // Customers find their own record by this number, so it must be unique.
  if (sameMobile) refuse(`手机号“${body.mobile}”已用于“${sameMobile.cusName}”`, 'mobile')
  // A level or salesperson missing from the form becomes null, so an update clears it instead of
  // keeping the old one. An empty birthday also becomes null.
  return { ...body, mobile, levelId, salesId, birthday: birthday || null }
}

export const create = command(permit('cus_edit'), content, async ({ db, team }, body) => {
  const [created] = await db
    .insert(customer)
    .values(await asRow(db, team, body))
    .returning({ cusId: customer.cusId })
  return saved(created!)
})

function refuseWalkIn({ ifSanke, cusName }: typeof customer.$inferSelect) {
  if (ifSanke === 'Y') refuse(`“${cusName}”代表所有非会员，不能修改或删除`)
}

export const update = overwrite(
  recordGuard(customer, 'cusId', permit('cus_edit')),
  content,
  async ({ db, team, record }, body) => {
    // Comes before `asRow`, so this refusal wins over any complaint about the form.
    refuseWalkIn(record)
    await db
      .update(customer)
      .set(await asRow(db, team, body, record))
      .where(eq(customer.cusId, record.cusId))
    return saved()
  },
)

const remove = command(recordGuard(customer, 'cusId', permit('cus_del')), {}, async ({ db, record }) => {
  refuseWalkIn(record)
  // One row in either table is enough to refuse, hence the limit of 1.
  for (const documents of [sale, charge]) {
    const [found] = await db
      .select({ cusId: documents.cusId })
      .from(documents)
      .where(eq(documents.cusId, record.cusId))
      .limit(1)
    if (found) refuse('该会员已有销售或充值记录，不能删除')
  }
  await db.delete(customer).where(eq(customer.cusId, record.cusId))
  return deleted()
})
/**
 * `delete` is a reserved word and can't name a constant, so the endpoint gets that name only on
 * export.
 */
export { remove as delete }
