import type { PGlite } from '@electric-sql/pglite'
import { randomBytes } from 'node:crypto'
import { callsComparedWithSql, type MeasuredCall } from './calls'
import { isTrial, median, openCompany, type RecordedStatement } from './company'
import { measureAndPrint } from './progress'

const [rounds, milliseconds, documents] = isTrial ? [1, 0, 100] : [5, 600, 100_000]

/**
 * Compares how many requests the server answers per second with how many it could answer if it only ran their SQL.
 * Covers only calls whose name contains `namePart`.
 */
export async function compareWithBareSql(namePart: string) {
  console.log('Writing what a company has after three years…')
  const company = await openCompany({ documents, days: 1000, standing: documents })
  const measured = callsComparedWithSql.filter(({ name }) => name.includes(namePart))
  const columns = ['requests/s', 'bare SQL/s', 'ratio', 'statements']
  await measureAndPrint('', columns, measured, (call) => measure(company, call))
  await company.close()
}

async function measure(company: Awaited<ReturnType<typeof openCompany>>, measured: MeasuredCall) {
  const { client } = company
  const call = () => company.call(measured)
  const statements = await company.statementsOf(call)

  const writes = statements.some(({ text }) => !/^select/i.test(text))
  const next = renewing(statements)
  const bare = () => (writes ? client.transaction((open) => runAll(open, next())) : runAll(client, next()))
  // Measures the call and its bare SQL alternately, so that a busy moment of the machine affects both.
  const rates: { call: number; bare: number }[] = []
  for (let round = 0; round < rounds; round++) {
    rates.push({ call: await rate(call), bare: measured.isUnrepeatable ? NaN : await rate(bare) })
  }
  const [ofCall, ofBare] = [median(rates.map((each) => each.call)), median(rates.map((each) => each.bare))]
  const compared = measured.isUnrepeatable ? ['', ''] : [Math.round(ofBare), (ofCall / ofBare).toFixed(2)]
  return [Math.round(ofCall), ...compared, statements.length]
}

async function runAll(open: Pick<PGlite, 'query'>, statements: RecordedStatement[]) {
  for (const { text, values } of statements) await open.query(text, values, { rowMode: 'array' })
}

/**
 * Returns a function that gives the statements for the next run. A sign-in ends the person's last session and opens a
 * new one, so its statements need other session ids in every run.
 */
function renewing(statements: RecordedStatement[]) {
  const isHash = (value: unknown) => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value)
  const [ended, opened] = new Set(statements.flatMap(({ values }) => values).filter(isHash))
  let last = opened
  return () => {
    if (!opened) return statements
    const [before, now] = [last, randomBytes(32).toString('hex')]
    last = now
    const renewed = (value: unknown) => (value === ended ? before : value === opened ? now : value)
    return statements.map(({ text, values }) => ({ text, values: values.map(renewed) }))
  }
}

/** Returns how often `work` runs in a second. */
async function rate(work: () => Promise<unknown>) {
  const start = performance.now()
  let times = 0
  do {
    await work()
    times++
  } while (performance.now() - start < milliseconds)
  return (times * 1000) / (performance.now() - start)
}
