/*
 * Checks that the totals kept by triggers still equal a fresh count after many overlapping calls.
 * Each `open…` function sets up a team and returns a generator of random content, which `callFor`
 * sends to an endpoint. `written` remembers the existing documents and `outcomes` what happened;
 * all simulated users share both. `recountTotals` then acts as the judge, since it returns a row
 * for each wrong total. The second test damages totals on purpose, to show that this judge notices
 * and repairs them.
 */
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { previousDay, monthStart, today } from '../../rules/dates'
import { openTestServer, teamIdOfProduct } from '../testing/server'
import { recountTotals } from './runningTotals'
import { rowsOf } from './rowsOf'

const testServer = await openTestServer()
const lin = await testServer.signIn('lin')

/** To repeat the same random choices, set SEED to the number that was printed. */
const seed = Number(process.env.SEED) || Date.now() % 1_000_000
console.log(`SEED=${seed}`)
/**
 * The same seed gives the same sequence of numbers, but not the same timing of the calls. Products
 * stay below about 1.04e14, so they are exact in a JavaScript number.
 */
let state = seed
function random() {
  state = (state * 48_271) % 2_147_483_647
  return state / 2_147_483_647
}
const below = (end: number) => Math.floor(random() * end)
/**
 * Undefined for an empty list, which `callFor` and the generators rely on.
 */
const anyOf = <T>(list: readonly T[]) => list[below(list.length)]

/** The documents that exist now, by the path of their endpoints, such as "/lend/lend". */
const written: Record<string, object[]> = {}
/**
 * The path of each call that succeeded, such as "/vip/sale/create", or else the state of the
 * reply, such as "HTTP 500".
 */
const outcomes: string[] = []

const nextStep: Record<string, string> = { 待审批: 'approve', 待出库: 'take', 待归还: 'still' }

/**
 * Creates a document of this kind if `asked` is "create". Otherwise, calls the endpoint `asked` for a random existing
 * one. "next" stands for the step that a lending waits for, such as "approve".
 */
async function callFor(kind: string, asked: string, more: object = {}) {
  const documents = (written[kind] ??= [])
  const document = asked === 'create' ? {} : anyOf(documents)
  if (!document) return
  // A lending is loaded first, because its status decides what "next" means. Statuses that aren't
  // in `nextStep` lead to "delete".
  const seen = kind === '/lend/lend' && asked !== 'create' ? (await lin('/lend/lend/getInfo', document)).obj : {}
  const what = asked === 'next' ? (nextStep[seen?.lendStatus] ?? 'delete') : asked
  // The order matters: new content replaces what was loaded, but the document's own fields come
  // last, so that random content can't redirect the call to another one.
  const { state, obj } = await lin(`${kind}/${what}`, { ...seen, ...more, ...document })
  outcomes.push(state === 'success' ? `${kind}/${what}` : state)
  if (state !== 'success') return
  if (what === 'create') documents.push(obj)
  if (what === 'delete') documents.splice(documents.indexOf(document), 1)
}

async function openWarehouse(projectId: string) {
  const { teamId } = (await lin(`/${projectId}/team/create`, { teamName: '仓库' })).obj
  await lin(`/${projectId}/team/updateIfEnableNegativeStock`, { teamId, ifEnable: 'Y' })
  const anyGoods = () => ({ teamId, prodName: '茶', initQty: below(50), initPrice: below(9) })
  for (let count = 0; count < 5; count++) await callFor(`/${projectId}/prod`, 'create', anyGoods())
  // The list can be fixed here because the test later only updates goods, and never creates or
  // deletes any.
  const prodIds = written[`/${projectId}/prod`]!.map((goods) => (goods as { prodId: string }).prodId)

  /** Random content, with the fields of every kind of document. */
  const anyContent = () => {
    // Days run from 2026-01-10 to 2026-06-19 and quantities from 3.0 to 11.9. `returnQty` is at
    // most 3, so it never exceeds the quantity of its line. Of the five shuffled goods, `slice`
    // drops up to four, which leaves one to five lines, each with different goods.
    const [day, qty] = [`2026-0${1 + below(6)}-1${below(10)}`, `${3 + below(9)}.${below(10)}`]
    const line = { qty, lendQty: qty, returnQty: below(4), price: `${below(9)}.37`, stdPrice: 9 }
    return {
      ...{ ...anyGoods(), inDate: day, outDate: day, saleDate: day, sdDate: day },
      ...{ bizType: 'amt', ifSo: anyOf(['Y', 'N']), ifNeedReturn: 'Y' },
      itemList: [...prodIds]
        .sort(() => random() - 0.5)
        .slice(below(5))
        .map((prodId) => ({ ...line, prodId })),
    }
  }
  return anyContent
}

/**
 * One of the choices for the account is undefined, so some records have none. `cash_total` must
 * leave these out.
 */
async function openCashBook() {
  const { teamId } = (await lin('/cash/team/create', { teamName: '现金' })).obj
  const accounts = (await lin('/cash/ac/getList', { teamId })).obj as { acId: string }[]
  return () => ({
    ...{ teamId, inOut: anyOf(['in', 'out']), amount: `${1 + below(99)}.37`, recDate: previousDay(today()) },
    acId: anyOf([...accounts, undefined])?.acId,
  })
}

/**
 * Debit and credit have the same amount, so each voucher balances. Both lines may name the same
 * account.
 */
async function openBooks() {
  const { teamId } = (await lin('/acct/team/create', { teamName: '账套' })).obj
  return () => {
    const [vDate, amount, accounts] = [monthStart(below(2)), `${1 + below(99)}.37`, ['1001', '1002', '1403', '2202']]
    return {
      ...{ teamId, vDate, vNo: 1 + below(99) },
      itemList: [
        { acId: anyOf(accounts), debit: amount },
        { acId: anyOf(accounts), credit: amount },
      ],
    }
  }
}

/**
 * The customer is chosen anew for each call. Until the first one has been created, `cusId` is
 * undefined.
 */
async function openCustomers() {
  const teamId = await teamIdOfProduct(lin, 'crm')
  const people = (await lin('/crm/user/getList', { teamId })).obj as { userId: string }[]
  const statuses = (await lin('/crm/cusstatus/getList', { teamId })).obj as { status: string }[]
  return () => {
    const { cusId } = (anyOf(written['/crm/cus'] ?? []) ?? {}) as { cusId?: string }
    const about = { cusName: '客户', cusNo: String(below(1e9)), cusStatus: anyOf(statuses)?.status }
    return {
      ...{ teamId, cusId, cusIds: cusId, salesId: anyOf(people)?.userId, ...about, ifCheckRepeat: 'N' },
      ...{ actDate: today(), recDate: today(), detail: '试吃', amount: `${1 + below(99)}.37` },
    }
  }
}

test('whatever people do at the same time, all totals equal a count from the documents', async () => {
  const [inShop, inStore] = [await openWarehouse('vip'), await openWarehouse('lend')]
  const actions: (() => Promise<void>)[] = []
  // "create" is listed twice so that documents are added more often than deleted, and later steps
  // find some to work on.
  for (const what of ['create', 'create', 'update', 'delete']) {
    for (const kind of ['/vip/stockin', '/vip/stockout', '/vip/sale']) actions.push(() => callFor(kind, what, inShop()))
    for (const kind of ['/lend/stockin', '/lend/lend']) actions.push(() => callFor(kind, what, inStore()))
  }
  // The fields of a random sale replace the random content, so that the delivery refers to it.
  // `written` is read at each call, because sales come and go.
  const ship = () => callFor('/vip/sd', 'create', { ...inShop(), ...anyOf(written['/vip/sale'] ?? []) })
  actions.push(ship, ship, ship, () => callFor('/vip/sd', 'delete'))
  // Six entries, because a lending has to pass through several steps before it can be returned.
  actions.push(...Array(6).fill(() => callFor('/lend/lend', 'next', inStore())))
  actions.push(
    () => callFor('/vip/prod', 'update', inShop()),
    () => callFor('/lend/prod', 'update', inStore()),
  )

  const [inCash, inBooks] = [await openCashBook(), await openBooks()]
  const bookkeeping = ['create', 'create', 'update', 'delete'].flatMap((what) => [
    () => callFor('/cash/rec', what, inCash()),
    () => callFor('/acct/voucher', what, inBooks()),
  ])

  const aboutCustomers = await openCustomers()
  const selling = ['create', 'create', 'update', 'delete'].flatMap((what) =>
    ['/crm/cus', '/crm/act', '/crm/bizrecord'].map((kind) => () => callFor(kind, what, aboutCustomers())),
  )
  selling.push(...['sendBack', 'claim'].map((what) => () => callFor('/crm/cus', what, aboutCustomers())))

  const differences: object[] = []
  // Also runs while others are writing: a total that is wrong even for a moment between two
  // commits counts as a failure.
  const compare = async () => void differences.push(...(await recountTotals(testServer.db)))
  // These steps need others before them: "still", for example, is only called for a lending that
  // has the status 待归还.
  const lastSteps = ['/vip/sale/delete', '/vip/sd/delete', '/lend/lend/still', '/lend/lend/delete']
  lastSteps.push('/cash/rec/update', '/cash/rec/delete', '/acct/voucher/update', '/acct/voucher/delete')
  lastSteps.push('/crm/cus/claim', '/crm/cus/delete', '/crm/act/delete', '/crm/bizrecord/delete')
  // Makes at least 50 calls, then goes on until each of `lastSteps` has succeeded for anyone. A
  // step that can no longer succeed would therefore keep the test running until its timeout.
  const someone = async (does: typeof actions) => {
    const isDone = () => lastSteps.every((step) => outcomes.includes(step))
    for (let count = 0; count < 50 || !isDone(); count++) await anyOf(does)!()
  }
  // Eighteen loops overlap: eight on the warehouses, four on the books and six on customers. Only
  // the first eight also recount.
  await Promise.all(
    [...Array(8).fill([...actions, compare]), ...Array(4).fill(bookkeeping), ...Array(6).fill(selling)].map(someone),
  )
  await compare()
  expect(differences).toEqual([])
  // Refused calls are fine, as people do get in each other's way, but none may crash.
  expect(outcomes).not.toContain('HTTP 500')
})

test('a recount reports wrong totals and corrects them', async () => {
  const run = (statement: string) => rowsOf(testServer.db, sql.raw(statement))
  const rows = await run('select * from stock_total order by prod_id limit 1')
  const { prod_id } = rows[0]!
  await run(`update stock_total set qty = qty + 0.5 where prod_id = ${prod_id}`)
  // The difference is the count minus the stored total: 0.5 too much gives -0.5. The match also
  // requires that no other total is wrong.
  expect(await recountTotals(testServer.db)).toMatchObject([
    { total: 'stock_total', prod_id: `${prod_id}`, qty: '-0.5000' },
  ])
  // Without the days on which goods moved, as before these were stored.
  await run(`delete from stock_day where prod_id = ${prod_id}`)
  await run(`delete from stock_total where prod_id = ${prod_id}`)
  // `recountTotals` must handle `stock_day` before `stock_total`, which is computed from it. Here
  // it first rebuilds the days from the stock movements, then the total from the last day.
  expect((await recountTotals(testServer.db)).length).toBeGreaterThan(0)
  expect(await run(`select * from stock_total where prod_id = ${prod_id}`)).toEqual(rows)
})
