import { and, eq, getTableColumns, inArray, isNull, lt, notExists, or, sql, type SQL } from 'drizzle-orm'
import type { Database } from '../database'
import { groupBy } from '../groupBy'
import { isStoredHere, removeFile } from '../outside/storage'
import { cabinetItem } from '../tables/filing'
import { attachment, storedFile } from '../tables/files'
import { accessLog } from '../tables/traces'
import { teamTables } from '../database/teamTables'
import { inTransaction } from '../database/inTransaction'

/** How long a form may hold files before it is saved, and how long a dropped file may come back with one. */
const daysToWait = 30
const longAgo = sql`localtimestamp - ${daysToWait} * interval '1 day'`

/** The files that rows name, in a column of their own or as a picture in a text. */
export const filesIn = (rows: unknown) => JSON.stringify(rows ?? '').match(/\b[0-9a-f]{32}\b(\.[0-9a-z]+)?/g) ?? []

/**
 * For rows that may just have given up these files: who knows the address of one can't open it any more, unless
 * a copy of the record, a comment or a text of the team still names it.
 */
export async function dropFiles(db: Database, teamId: string, fileIds: readonly string[]) {
  if (!fileIds.length) return
  const isGiven = and(eq(storedFile.teamId, teamId), inArray(storedFile.fileId, [...fileIds]))
  // Who takes one of them at this moment has its row, and is waited for.
  const files = await db.select().from(storedFile).where(isGiven).orderBy(storedFile.fileId).for('update')
  const given = files.map(({ fileId }) => fileId)
  const needed = given.length ? await findNamed(db, teamId, given) : []
  const setAll = (fileIds: string[], values: { neededAt: SQL } | { droppedAt: SQL }) =>
    fileIds.length && db.update(storedFile).set(values).where(inArray(storedFile.fileId, fileIds))
  await setAll(needed, { neededAt: sql`localtimestamp` })
  await setAll(
    given.filter((fileId) => !needed.includes(fileId)),
    { droppedAt: sql`localtimestamp` },
  )
}

/** All that the team has written, table by table. Which pages people have opened is the longest, and names no file. */
const textsOf = (teamId: string) =>
  teamTables
    .filter(({ table }) => table !== storedFile && table !== accessLog)
    .flatMap(({ table, teamId: ofTeam }) => {
      const texts = Object.values(getTableColumns(table)).filter((column) => /text|json/.test(column.getSQLType()))
      return texts.length ? [{ table, texts, isOfTeam: eq(ofTeam, teamId) }] : []
    })

/** Looking for one file after the other is quicker than reading all names, up to so many. */
const fewFiles = 5

/** Which of these files the team's rows still name, whatever the table and wherever in a text. */
async function findNamed(db: Database, teamId: string, fileIds: readonly string[]) {
  const wanted = sql`unnest(${sql.param(fileIds)}::text[]) wanted (file)`
  const looked = textsOf(teamId).map(({ table, texts, isOfTeam }) => {
    const naming = texts.map((column) => sql`${column}::text like '%' || wanted.file || '%'`)
    return sql`exists (select from ${table} where ${and(isOfTeam, or(...naming))})`
  })
  const named = textsOf(teamId).map(({ table, texts, isOfTeam }) => {
    const text = sql`concat_ws(' ', ${sql.join(texts, sql`, `)})`
    return sql`select found[1] from ${table}, regexp_matches(${text}, '[0-9a-f]{32}', 'g') found where ${isOfTeam}`
  })
  const isNamed = fileIds.length > fewFiles ? sql`left(file, 32) in (${sql.join(named, sql` union `)})` : or(...looked)
  const { rows } = (await db.execute(sql`select file from ${wanted} where ${isNamed}`)) as unknown as {
    rows: { file: string }[]
  }
  return rows.map(({ file }) => file)
}

/** Finds the files that nothing has needed for long, a few at a time, and frees the space of those dropped long ago. */
export async function tidyFiles(db: Database) {
  if (!isStoredHere()) return
  const isAttached = db.select().from(attachment).where(eq(attachment.fileId, storedFile.fileId))
  const isInCabinet = db.select().from(cabinetItem).where(eq(cabinetItem.itemId, storedFile.fileId))
  const doubtful = await db
    .select()
    .from(storedFile)
    .where(
      and(
        isNull(storedFile.droppedAt),
        lt(storedFile.neededAt, longAgo),
        notExists(isAttached),
        notExists(isInCabinet),
      ),
    )
    .orderBy(storedFile.neededAt)
    .limit(20)
  const ofTeam = groupBy(doubtful, 'teamId')
  for (const teamId of new Set(doubtful.map((file) => file.teamId))) {
    const fileIds = ofTeam(teamId).map(({ fileId }) => fileId)
    await inTransaction(db, (open) => dropFiles(open, teamId, fileIds))
  }
  const gone = await db.delete(storedFile).where(lt(storedFile.droppedAt, longAgo)).returning()
  for (const { teamId, fileId } of gone) await removeFile(teamId, fileId)
}
