import { openDatabase } from '.'
import { copyRecords } from './copyRecords'

const [from, to] = process.argv.slice(2)
if (!from || !to) {
  console.error('npm run copy-records -- FROM TO: each the address of a PostgreSQL database, or a data folder')
  process.exit(1)
}
const at = (place: string) => (place.includes('://') ? { url: place } : { url: '', folder: place })

const source = await openDatabase(at(from))
const target = await openDatabase(at(to))
try {
  await copyRecords(source.db, target.db)
  // Without it the first people would wait until the database knows its tables.
  await target.db.execute('vacuum analyze')
  console.log('All records are copied.')
} catch (error) {
  const { cause, message } = error as Error
  console.error((cause as Error | undefined)?.message ?? message)
  process.exitCode = 1
} finally {
  await source.close()
  await target.close()
}
