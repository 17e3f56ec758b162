import { dailyCalls, type MeasuredCall } from './calls'
import { isTrial, median, openCompany } from './company'

/** What the company writes in a year, and what it has from the first day on, such as goods. */
const [documents, standing] = isTrial ? [100, 100] : [10_000, 100_000]
const most = { ratio: 1.3, milliseconds: 10 }

/** How long the daily calls take whose names hold this word, after one year and after ten. */
export async function compareYears(wanted: string) {
  const open = (years: number) => openCompany({ documents: years * documents, days: years * 365, standing })
  const [young, old] = [await open(1), await open(10)]
  const results = []
  for (const call of dailyCalls) {
    if (!call.name.includes(wanted)) continue
    const times = { young: [] as number[], old: [] as number[] }
    // In turns, so that a busy moment of the machine hits both.
    for (const _ of Array(isTrial ? 1 : 15)) {
      times.young.push(await millisecondsOf(young, call))
      times.old.push(await millisecondsOf(old, call))
    }
    const [first, tenth] = [median(times.young), median(times.old)]
    results.push({
      call: call.name,
      'ms after 1 year': Number(first.toFixed(1)),
      'after 10 years': Number(tenth.toFixed(1)),
      ratio: Number((tenth / first).toFixed(2)),
      '': tenth > most.milliseconds && tenth / first > most.ratio ? 'grows' : '',
    })
  }
  await young.close()
  await old.close()
  return results
}

async function millisecondsOf({ call }: Awaited<ReturnType<typeof openCompany>>, measured: MeasuredCall) {
  const start = performance.now()
  await call(measured)
  return performance.now() - start
}
