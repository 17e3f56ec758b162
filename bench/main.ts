import { compareWithBareSql } from './bareSql'
import { isTrial } from './company'
import { compareYears } from './history'

const words = process.argv.slice(2).filter((word) => !word.startsWith('--'))
const isAboutYears = words[0] === 'history'
const wanted = words[isAboutYears ? 1 : 0] ?? ''
if (isTrial || !isAboutYears) console.table(await compareWithBareSql(wanted))
if (isTrial || isAboutYears) console.table(await compareYears(wanted))
