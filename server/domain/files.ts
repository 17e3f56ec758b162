import { and, asc, eq, inArray, isNotNull, sql } from 'drizzle-orm'
import * as v from 'valibot'
import type { Database } from '../database'
import { createGroupFinder } from '../createGroupFinder'
import { fileAddress } from '../external/storage'
import { usesDiskStorage, removeFileFromDisk } from '../external/diskStorage'
import { dailyLimiterOfCallers, type Caller } from '../calls/allowance'
import { refuse } from '../calls/refusal'
import { attachment, storedFile } from '../tables/files'

/** A file that is attached to a record, with the address from which pages load it. */
export interface FileRecord {
  fileId: string
  fileName: string
  fileSize: number
  fileType: string
  fileUrl: string
}

const maxFiles = 9

/** The files that a form sends along with its record. */
export const fileList = v.optional(
  v.pipe(
    v.array(
      v.object({ fileId: v.string(), fileName: v.pipe(v.string(), v.maxLength(200, '文件名太长')) }),
      '附件不正确',
    ),
    v.maxLength(maxFiles, `附件不能超过${maxFiles}个`),
  ),
  [],
)
type SentFile = v.InferOutput<typeof fileList>[number]

/** Replaces all files of a record. */
export async function replaceFiles(db: Database, teamId: string, recId: string, files: readonly SentFile[]) {
  await requireFiles(
    db,
    teamId,
    files.map(({ fileId }) => fileId),
  )
  await db.delete(attachment).where(eq(attachment.recId, recId))
  if (files.length) {
    await db
      .insert(attachment)
      .values(files.map(({ fileId, fileName }, position) => ({ recId, position, teamId, fileId, fileName })))
  }
}

/**
 * Refuses the call unless all these files were uploaded for this team. Locks them, so that `deleteUnusedFiles` waits.
 * If a file was no longer available because no record used it, makes it available again.
 */
export async function requireFiles(db: Database, teamId: string, fileIds: readonly string[]) {
  const wanted = [...new Set(fileIds)]
  if (!wanted.length) return
  const known = await db
    .select({ fileId: storedFile.fileId })
    .from(storedFile)
    .where(
      and(
        inArray(storedFile.fileId, wanted),
        eq(storedFile.teamId, teamId),
        usesDiskStorage() ? isNotNull(storedFile.storedAt) : undefined,
      ),
    )
    .orderBy(asc(storedFile.fileId))
    .for('update')
  if (known.length < wanted.length) refuse('附件不存在或未上传完成，请重新上传')
  await openFiles(db, teamId, wanted)
}

const openFiles = (db: Database, teamId: string, fileIds: readonly string[]) =>
  db
    .update(storedFile)
    .set({ droppedAt: null })
    .where(and(inArray(storedFile.fileId, fileIds), eq(storedFile.teamId, teamId), isNotNull(storedFile.droppedAt)))

/** Makes the pictures in a formatted text available again: the text may be copied from a document that was deleted. */
export async function restoreDeletedPictures(db: Database, teamId: string, html: string) {
  const pictures = [...html.matchAll(/ (?:src|poster)="[^"]*\/([0-9a-f]{32}(?:\.[0-9a-z]+)?)"/g)]
  if (pictures.length) {
    await openFiles(
      db,
      teamId,
      pictures.map(([, fileId]) => fileId!),
    )
  }
}

/** Adds to each record its attached files, as `fileList`, with one query for all records. */
export async function withFiles<Key extends string, Row extends Record<Key, string>>(
  db: Database,
  rows: readonly Row[],
  key: Key,
): Promise<(Row & { fileList: FileRecord[] })[]> {
  const recIds = rows.map((row) => row[key])
  const files = recIds.length
    ? await db
        .select({
          recId: attachment.recId,
          teamId: attachment.teamId,
          fileId: attachment.fileId,
          fileName: attachment.fileName,
          fileSize: storedFile.fileSize,
          fileType: storedFile.fileType,
        })
        .from(attachment)
        .innerJoin(storedFile, eq(storedFile.fileId, attachment.fileId))
        .where(inArray(attachment.recId, recIds))
        .orderBy(asc(attachment.position))
    : []
  const filesOf = createGroupFinder(files, 'recId')
  return rows.map((row) => ({
    ...row,
    fileList: filesOf(row[key]).map(({ recId: _, teamId, ...file }) => ({
      ...file,
      fileUrl: fileAddress(teamId, file.fileId),
    })),
  }))
}

const megabyte = 1_000_000
const mostUploaded = { person: 5_000 * megabyte, visitor: 200 * megabyte }
const useBytes = dailyLimiterOfCallers('upload', mostUploaded, '今天上传的文件太多了，请明天再试')

/** Counts an upload towards the caller's daily allowances, and refuses it if one of them is used up. */
export const useUploadAllowance = (db: Database, caller: Caller, fileSize: number) =>
  // Each small file uses up a megabyte: otherwise somebody could upload huge numbers of them.
  useBytes(db, caller, Math.max(fileSize, megabyte))

/** For how many days an unused file is kept: since its upload, or since the last record that used it dropped it. */
const daysToWait = 30

/** Deletes files that no record has used for `daysToWait`. */
export async function deleteUnusedFiles(db: Database) {
  if (!usesDiskStorage()) return
  const { teamId, fileId, timesNamed, droppedAt, signedAt } = storedFile
  const isLongUnnamed = sql`coalesce(${droppedAt}, ${signedAt}) < localtimestamp - ${daysToWait} * interval '1 day'`
  const gone = await db
    .delete(storedFile)
    .where(and(eq(timesNamed, 0), isLongUnnamed))
    .returning({ teamId, fileId })
  for (const file of gone) await removeFileFromDisk(file.teamId, file.fileId)
}
