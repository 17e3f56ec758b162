import { openDatabase } from '.'
import { recount } from '../subjects/keptTotals'

const { db, close } = await openDatabase()
const differences = await recount(db)
await close()
if (differences.length) {
  console.table(differences)
  console.log('These totals differed from their documents by that much, and are right now.')
  process.exitCode = 1
} else {
  console.log('All totals equal their documents.')
}
