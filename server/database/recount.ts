/*
 * Recounts all stored totals from the command line, corrects the wrong ones and prints by how much
 * they were off.
 */
import { exitWithReason } from '../exitWithReason'
import { settings } from '../settings'
import { mostReported, recountTotals } from './runningTotals'
import { openForScript } from './openForScript'

const { databaseUrl: url, dataFolder: folder } = settings
const { db, close } = await openForScript({ url, folder, mayBegin: false }).catch(exitWithReason)
const differences = await recountTotals(db)
await close()
if (differences.length) {
  console.table(differences)
  console.log(
    `All wrong totals are now corrected. They were wrong by these amounts (at most ${mostReported} per table are listed).`,
  )
  // Wrong totals count as a failure even though they are corrected by now, so that a calling
  // script notices.
  process.exitCode = 1
} else {
  console.log('All totals are correct.')
}
