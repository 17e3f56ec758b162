import { exitWithReason } from '../exitWithReason'
import { copyAllRecords } from './copyRecords'
import { openForScript } from './openForScript'

const [from, to] = process.argv.slice(2)
if (!from || !to) {
  console.error(
    'Say where the records are and where to copy them: npm run copy-records -- FROM TO\n' +
      'Each of the two is a data folder or the address of a PostgreSQL database.',
  )
  process.exit(1)
}
const at = (location: string) =>
  location.includes('://') ? { url: location, folder: '' } : { url: '', folder: location }

async function copy(from: string, to: string) {
  const source = await openForScript({ ...at(from), mayBegin: false })
  const target = await openForScript({ ...at(to), mayBegin: true })
  try {
    await copyAllRecords(source.db, target.db)
    // Without statistics on the new tables, the first calls would be slow.
    await target.db.execute('vacuum analyze')
  } finally {
    await source.close()
    await target.close()
  }
}

await copy(from, to).catch(exitWithReason)
console.log('All records are copied. From now on, start the server with the new database and the same DATA_DIR.')
