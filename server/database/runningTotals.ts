import { sql, type SQL } from 'drizzle-orm'
import type { Database } from './handle'
import { inTransaction } from './inTransaction'
import { fileUseCounts } from './namedFiles'
import { rowsOf } from './rowsOf'

interface RunningTotal {
  table: string
  keys: string[]
  sums: string[]
  /** Columns that a trigger computes anew when `sums` are corrected. */
  derived?: string[]
  counted: SQL
  /** Sets further columns when `sums` are corrected. */
  follows?: SQL
}

/** Totals that triggers update as documents change. Each must equal the result of its query `counted`. */
const runningTotals: RunningTotal[] = [
  {
    table: 'stock_day',
    keys: ['team_id', 'prod_id', 'day'],
    sums: ['in_qty', 'in_amount', 'out_qty'],
    derived: ['cost', 'qty', 'value', 'price'],
    // Includes the days of `stock_day` itself: they remain when their documents are deleted, and still have a stock.
    counted: sql`select (valued(moved) over (partition by team_id, prod_id order by day)).* from (
        select (team_id, prod_id, day, coalesce(sum(qty) filter (where amount is not null), 0), coalesce(sum(amount), 0),
          coalesce(-sum(qty) filter (where amount is null), 0), null, null, null, null)::stock_day as moved, team_id, prod_id, day
        from (
          select team_id, prod_id, rec_date as day, qty, amount from stock_move
          union all select team_id, prod_id, day, 0, null from stock_day
        ) move group by team_id, prod_id, day
      ) days`,
    follows: sql`, value = null`,
  },
  {
    table: 'stock_total',
    keys: ['team_id', 'prod_id'],
    sums: ['qty', 'value', 'price'],
    counted: sql`select distinct on (team_id, prod_id) team_id, prod_id, qty, value, price from stock_day
      order by team_id, prod_id, day desc`,
  },
  {
    table: 'acct_total',
    keys: ['team_id', 'period', 'ac_id', 'flag'],
    sums: ['debit', 'credit'],
    counted: sql`select team_id, counted.period, ac_id, flag, sum(debit) as debit, sum(credit) as credit
      from acct_line line, unnest(array[line.period, '']) counted(period) group by team_id, counted.period, ac_id, flag`,
  },
  {
    table: 'cash_total',
    keys: ['ac_id'],
    sums: ['balance'],
    counted: sql`select ac_id, sum(case is_in_out when 'in' then amount else -amount end) as balance
      from cash_record where ac_id is not null group by ac_id`,
  },
  {
    table: 'document_total',
    keys: ['team_id', 'kind', 'owner_id'],
    sums: ['qty', 'amount'],
    counted: sql`select team_id, kind, owner_id, count(*) as qty, sum(amount) as amount from (
        select team_id, 'crm_act' as kind, editor_id as owner_id, 0 as amount from crm_act
        union all select team_id, 'crm_deal', sales_id, amount from crm_deal
        union all select team_id, 'sale', 0, sale_amt from sale
        union all select team_id, 'charge', 0, charge_amt from charge
        union all select team_id, 'form_record', form_id, 0 from form_record
        union all select team_id, 'quotation', 0, tax_amt from quotation
        union all select team_id, 'stock_' || direction, 0, amount from stock_note
        union all select team_id, 'flow', applicant_id, 0 from flow
        union all select flow.team_id, 'flow_copy', user_id, 0
          from flow join flow_copy using (doc_id) where apply_status <> '草稿'
      ) document group by team_id, kind, owner_id`,
  },
  {
    table: 'crm_total',
    keys: ['team_id', 'sales_id', 'if_cus', 'if_public', 'list', 'name'],
    sums: ['qty'],
    counted: sql`select team_id, coalesce(sales_id, 0) as sales_id, if_cus, if_public, list, name, count(*) as qty
      from crm_record cross join lateral (
        values ('', ''), ('status', cus_status), ('level', level) union all select 'tag', unnest(tags)
      ) listed (list, name)
      group by team_id, coalesce(sales_id, 0), if_cus, if_public, list, name`,
  },
  {
    table: 'stock_note',
    keys: ['note_id'],
    sums: ['amount'],
    counted: sql`select note_id, sum(round(qty * price, 2)) as amount
      from stock_note_line join stock_note using (note_id) group by note_id`,
  },
  {
    table: 'stored_file',
    keys: ['file_id'],
    sums: ['times_named'],
    counted: fileUseCounts,
    // Files that no record uses have a `dropped_at` and aren't served. If `times_named` was wrongly 0, this clears
    // `dropped_at`. `total.times_named` still has the value from before this update.
    follows: sql`, dropped_at = case when total.times_named > 0 then total.dropped_at end`,
  },
]

type Difference = Record<string, string> & { total: string }

/** Number of wrong totals that a recount reports for each table: a million of them could exhaust the memory. */
export const mostReported = 1000

/** Recomputes all totals and corrects wrong ones. Returns by how much they were wrong. */
export async function recountTotals(db: Database) {
  const differences: Difference[] = []
  for (const { table, keys, sums, derived = [], counted, follows = sql`` } of runningTotals) {
    const compared = [...sums, ...derived]
    const total = sql.identifier(table)
    const key = each(keys, (name) => name)
    const missing = sql`(
      select ${key}, ${each(compared, (name) => sql`coalesce(counted.${name}, 0) - coalesce(kept.${name}, 0) as ${name}`)},
        kept.${sql.identifier(sums[0]!)} is null as is_new
      from (${counted}) counted full join ${total} kept using (${key})
      where ${each(compared, (name) => sql`coalesce(counted.${name}, 0) <> coalesce(kept.${name}, 0)`, sql` or `)}
    ) missing`
    if (!(await rowsOf(db, sql`select from ${missing} limit 1`)).length) continue

    await inTransaction(db, async (open) => {
      // Calls that change this total wait, and then add to the corrected one.
      await open.execute(sql`lock table ${total} in share row exclusive mode`)
      await open.execute(sql`create temporary table missing as select * from ${missing}`)
      await open.execute(sql`insert into ${total} (${key}) select ${key} from missing where is_new`)
      await open.execute(
        sql`update ${total} total set ${each(sums, (name) => sql`${name} = total.${name} + missing.${name}`)} ${follows}
          from missing where ${each(keys, (name) => sql`total.${name} = missing.${name}`, sql` and `)}`,
      )
      const columns = each([...keys, ...compared], (name) => sql`${name}::text`)
      const found = await rowsOf(open, sql`select ${columns} from missing limit ${mostReported}`)
      await open.execute(sql`drop table missing`)
      differences.push(...found.map((row) => ({ total: table, ...row })))
    })
  }
  return differences
}

const each = (names: readonly string[], write: (name: SQL) => SQL, between = sql`, `) =>
  sql.join(
    names.map((name) => write(sql`${sql.identifier(name)}`)),
    between,
  )
