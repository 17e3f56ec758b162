import { eq, getTableColumns, getTableName, sql, type SQL } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { strToU8, Zip, ZipDeflate } from 'fflate'
import { createWriteStream } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { Database } from '../database'
import type { Team } from '../calls/guards'
import { randomSecretId } from '../randomIds'
import { settings } from '../settings'
import { teamTables } from '../teamTables'

const folderOf = (teamId: string) => join(settings.dataFolder, 'backups', teamId)

/** Backups are found by their files alone: the newest first. */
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

/**
 * Writes all rows of the team into one archive, a CSV file a table. `db` is a transaction in which nothing
 * has been read yet, so that all tables are as they were at the same moment.
 */
export async function writeBackup(db: Database, team: Team) {
  await db.execute(sql`set transaction isolation level repeatable read, read only`)
  const folder = folderOf(team.teamId)
  await mkdir(folder, { recursive: true })
  // Only a whole archive gets a name that is listed.
  const unfinished = join(folder, `${randomSecretId()}.unfinished`)
  try {
    await pipeline(archiveOf(db, team.teamId), createWriteStream(unfinished, { flush: true }))
    await rename(unfinished, join(folder, fileNameOf(team)))
  } finally {
    await rm(unfinished, { force: true })
  }
}

function fileNameOf({ teamName }: Team) {
  const [day, time] = new Date().toLocaleString('sv').split(' ') as [string, string]
  return `${day}_${time.replaceAll(':', '')}_${teamName.replace(/[^\p{L}\p{N}]+/gu, '')}.zip`
}

async function* archiveOf(db: Database, teamId: string) {
  const packed: Uint8Array[] = []
  const zip = new Zip((error, bytes) => {
    if (error) throw error
    packed.push(bytes)
  })
  for (const { table, teamId: ofTeam } of teamTables) {
    const file = new ZipDeflate(`${getTableName(table)}.csv`)
    zip.add(file)
    for await (const lines of csvOf(db, table, eq(ofTeam, teamId))) {
      file.push(strToU8(lines))
      yield* packed.splice(0)
    }
    file.push(new Uint8Array(), true)
  }
  zip.end()
  yield* packed
}

/** With the mark by which spreadsheets know Chinese text. Missing values are empty, empty texts are "". */
async function* csvOf(db: Database, table: PgTable, ofTeam: SQL) {
  const columns = Object.entries(getTableColumns(table))
  yield `\ufeff${columns.map(([name]) => name).join(',')}\r\n`
  const values = sql.join(
    columns.map(([name, column]) => sql`${column}::text as ${sql.identifier(name)}`),
    sql`, `,
  )
  await db.execute(sql`declare backup_rows cursor for select ${values} from ${table} where ${ofTeam}`)
  for (;;) {
    const { rows } = (await db.execute(sql`fetch 1000 from backup_rows`)) as { rows: Record<string, string | null>[] }
    if (!rows.length) break
    yield rows.map((row) => Object.values(row).map(quote).join(',') + '\r\n').join('')
  }
  await db.execute(sql`close backup_rows`)
}

const quote = (value: string | null) => (value === null ? '' : `"${value.replaceAll('"', '""')}"`)
