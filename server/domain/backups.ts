import { and, eq, getTableColumns, getTableName, sql, type SQL } from 'drizzle-orm'
import { getTableConfig, type PgTable } from 'drizzle-orm/pg-core'
import { Zip, ZipDeflate } from 'fflate'
import { createWriteStream } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { setImmediate } from 'node:timers/promises'
import type { InDatabase } from '../calls/queues'
import type { Team } from '../calls/guards'
import { randomSecretId } from '../randomIds'
import { settings } from '../settings'
import { rowsOf } from '../database/rowsOf'
import { teamTables } from '../database/teamTables'
import { isOutsidePersonalFolders } from './filing/folders'

const folderOf = (teamId: string) => join(settings.dataFolder, 'backups', teamId)

/** Finds the team's backups by their file names, the newest first. */
export async function listBackups(teamId: string) {
  const names = await readdir(folderOf(teamId)).catch(() => [])
  return names
    .map((fileName) => ({ fileName, written: /^(\d{4}-\d\d-\d\d)_(\d\d)(\d\d)(\d\d)_.*\.zip$/.exec(fileName) }))
    .filter(({ written }) => written)
    .map(({ fileName, written }) => {
      const [, day, hour, minute, second] = written!
      return { fileName, backupDate: `${day} ${hour}:${minute}:${second}` }
    })
    .sort((one, other) => other.fileName.localeCompare(one.fileName))
}

const maxKept = 30
const rowsAtOnce = 1000
/** Limit for queries that read whole rows, which can be a megabyte long. `rowsAtOnce` is for queries of keys only. */
const fullRowsAtOnce = 50

let latest: Promise<unknown> = Promise.resolve()

/**
 * Writes a backup, and deletes all but the team's newest 30. In this process, only one is written at a time; others
 * wait for their turn.
 */
export function writeBackup(inDatabase: InDatabase, team: Team) {
  const written = latest.then(() => write(inDatabase, team))
  latest = written.catch(() => {})
  return written
}

/** Writes all rows of the team into an archive, with one CSV file per table. */
async function write(inDatabase: InDatabase, team: Team) {
  const folder = folderOf(team.teamId)
  await mkdir(folder, { recursive: true })
  // The archive gets its final name only when it is complete: until then, `listBackups` skips it.
  const unfinished = join(folder, `${randomSecretId()}.unfinished`)
  try {
    await pipeline(archiveOf(inDatabase, team.teamId), createWriteStream(unfinished, { flush: true }))
    await rename(unfinished, join(folder, fileNameOf(team)))
  } finally {
    await rm(unfinished, { force: true })
  }
  for (const { fileName } of (await listBackups(team.teamId)).slice(maxKept)) {
    // `force`, because another server may have deleted the same old backup at the same moment.
    await rm(join(folder, fileName), { force: true })
  }
}

function fileNameOf({ teamName }: Team) {
  const [day, time] = new Date().toLocaleString('sv').split(' ') as [string, string]
  return `${day}_${time.replaceAll(':', '')}_${teamName.replace(/[^\p{L}\p{N}]+/gu, '')}.zip`
}

/**
 * How many bytes to compress at once. This takes a few milliseconds, during which the server can't answer other
 * requests.
 */
const bytesAtOnce = 100_000

async function* archiveOf(inDatabase: InDatabase, teamId: string) {
  const packed: Uint8Array[] = []
  const zip = new Zip((error, bytes) => {
    if (error) throw error
    packed.push(bytes)
  })
  for (const { table, teamId: ofTeam } of teamTables) {
    const file = new ZipDeflate(`${getTableName(table)}.csv`)
    zip.add(file)
    for await (const lines of csvOf(inDatabase, table, and(eq(ofTeam, teamId), isOutsidePersonalFolders(table))!)) {
      const bytes = Buffer.from(lines)
      for (let index = 0; index < bytes.length; index += bytesAtOnce) {
        file.push(bytes.subarray(index, index + bytesAtOnce))
        yield* packed.splice(0)
        // Lets the server handle waiting requests before it compresses more.
        await setImmediate()
      }
    }
    file.push(new Uint8Array(), true)
  }
  zip.end()
  yield* packed
}

/**
 * Yields the team's rows of a table as CSV, with a byte order mark so that spreadsheets read Chinese correctly. Null
 * becomes an empty cell, an empty text becomes "". Reads without a transaction, during which the embedded database
 * would serve nobody else. So if a row changes meanwhile, the backup has either its old or its new state.
 */
async function* csvOf(inDatabase: InDatabase, table: PgTable, ofTeam: SQL) {
  const columns = Object.entries(getTableColumns(table))
  yield `\ufeff${columns.map(([name]) => name).join(',')}\r\n`
  const values = list(columns.map(([name, column]) => sql`${column}::text as ${sql.identifier(name)}`))
  const joined = getTableConfig(table).primaryKeys.flatMap((key) => key.columns.map(({ name }) => name))
  const key = columns.filter(([, column]) => column.primary || joined.includes(column.name))
  const keyColumns = list(key.map(([, column]) => sql`${column}`))

  const after = (row?: Row) => (row ? sql`and (${keyColumns}) > (${valuesOf(row)})` : sql``)
  const valuesOf = (row: Row) => list(key.map(([name]) => sql`${row[name]}`))
  const keys = list(key.map(([name, column]) => sql`${column}::text as ${sql.identifier(name)}`))
  const read = (query: SQL) => inDatabase((db) => rowsOf<Row>(db, query))

  let last: Row | undefined
  let slice: Row[]
  do {
    slice = await read(sql`select ${keys} from ${table} where ${ofTeam} ${after(last)}
      order by ${keyColumns} limit ${rowsAtOnce}`)
    for (let index = 0; index < slice.length; index += fullRowsAtOnce) {
      const end = slice[Math.min(index + fullRowsAtOnce, slice.length) - 1]!
      const rows = await read(sql`select ${values} from ${table} where ${ofTeam} ${after(last)}
        and (${keyColumns}) <= (${valuesOf(end)}) order by ${keyColumns}`)
      yield rows.map((row) => Object.values(row).map(quote).join(',') + '\r\n').join('')
      // Without fresh statistics, the database would sort all rows of the team again for each slice.
      if (!last && slice.length === rowsAtOnce) await inDatabase((db) => db.execute(sql`analyze ${table}`))
      last = end
    }
  } while (slice.length === rowsAtOnce)
}

type Row = Record<string, string | null>

const list = (parts: SQL[]) => sql.join(parts, sql`, `)

const quote = (value: string | null) => (value === null ? '' : `"${value.replaceAll('"', '""')}"`)
