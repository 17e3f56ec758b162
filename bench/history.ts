import { startPostgres, createDatabase } from '../scripts/postgres.mjs'
import { findPostgres } from '../scripts/findPostgres.mjs'
import { dailyCalls, type MeasuredCall } from './calls'
import { isTrial, median, openCompany } from './company'
import { measureAndPrint } from './progress'

/** Number of documents that the company writes in a year, and of records that it has from the start, such as goods. */
const [documents, standing] = isTrial ? [100, 100] : [10_000, 100_000]
const limits = { ratio: 1.3, milliseconds: 10, everMilliseconds: 300 }

/**
 * Measures how long daily calls take with the records of one year and of ten, on the embedded database and on
 * PostgreSQL. Only covers calls whose name contains `namePart`.
 */
export async function compareYears(namePart: string) {
  const calls = dailyCalls.filter(({ name }) => name.includes(namePart))
  await compareOn('embedded database', calls, async () => '')
  const programs = findPostgres()
  if (!programs) return console.log('No PostgreSQL here')
  const postgres = await startPostgres(programs)
  await compareOn('PostgreSQL', calls, (name) => createDatabase(postgres.url, name))
  await postgres.stop()
}

async function compareOn(database: string, calls: readonly MeasuredCall[], make: (name: string) => Promise<string>) {
  const open = async (years: number) => {
    console.log(`${database}: writing what a company has after ${years === 1 ? 'a year' : `${years} years`}…`)
    const filling = { documents: years * documents, days: years * 365, standing }
    return openCompany(filling, await make(`years_${years}`))
  }
  const [young, old] = [await open(1), await open(10)]
  await measureAndPrint(database, ['ms after 1 year', 'after 10 years', 'ratio', ''], calls, async (call) => {
    const times = { young: [] as number[], old: [] as number[] }
    // Measures both companies alternately, so that a busy moment of the machine affects both.
    for (const _ of Array(isTrial ? 1 : 15)) {
      times.young.push(await millisecondsOf(young, call))
      times.old.push(await millisecondsOf(old, call))
    }
    const [first, tenth] = [median(times.young), median(times.old)]
    const grows = tenth > limits.milliseconds && tenth / first > limits.ratio
    const trouble = grows ? 'grows' : tenth > limits.everMilliseconds ? 'slow' : ''
    return [first.toFixed(1), tenth.toFixed(1), (tenth / first).toFixed(2), trouble]
  })
  await young.close()
  await old.close()
}

async function millisecondsOf(
  { call }: Awaited<ReturnType<typeof openCompany>>,
  { before, ...measured }: MeasuredCall,
) {
  if (before) await call({ ...measured, ...before })
  const start = performance.now()
  await call(measured)
  return performance.now() - start
}
