/*
 * Runs the benchmark that the first word on the command line names, or all of them in turn if
 * `isTrial` is set.
 */
import { compareWithBareSql } from './bareSql'
import { isTrial } from './company'
import { compareYears } from './history'
import { measureStalls } from './stalls'

const measures = { sql: compareWithBareSql, history: compareYears, stalls: measureStalls }

const words = process.argv.slice(2).filter((word) => !word.startsWith('--'))
const isNamed = words[0]! in measures
/**
 * `stalls crm` passes `crm` to `measureStalls`; `crm` alone names no measure, so it goes to `sql`.
 * Without words, `wanted` is empty.
 */
const [name, wanted = ''] = isNamed ? words : ['sql', words[0]]
for (const [each, measure] of Object.entries(measures)) {
  if (isTrial || each === name) await measure(wanted)
}
