import { and, asc, eq, inArray, isNotNull, sql } from 'drizzle-orm'
import * as v from 'valibot'
import type { Database } from '../database'
import { groupBy } from '../groupBy'
import { fileAddress, isStoredHere } from '../outside/storage'
import { refuse } from '../calls/refusal'
import { attachment, storedFile } from '../tables/files'
import { dropFiles, filesIn } from './unusedFiles'

/** A file as pages show it and as documents keep it. */
export interface FileRecord {
  fileId: string
  fileName: string
  fileSize: number
  fileType: string
  fileUrl: string
}

const mostFiles = 9

/** The files that a form sends along with its record. */
export const fileList = v.optional(
  v.pipe(
    v.array(
      v.object({ fileId: v.string(), fileName: v.pipe(v.string(), v.maxLength(200, '文件名太长')) }),
      '附件不正确',
    ),
    v.maxLength(mostFiles, `附件不能超过${mostFiles}个`),
  ),
  [],
)
type SentFile = v.InferOutput<typeof fileList>[number]

/** Gives the record these files, and none of those that it had before. */
export async function attachFiles(db: Database, teamId: string, recId: string, files: readonly SentFile[]) {
  await requireFiles(
    db,
    teamId,
    files.map(({ fileId }) => fileId),
  )
  const before = await db.delete(attachment).where(eq(attachment.recId, recId)).returning()
  if (files.length) {
    await db
      .insert(attachment)
      .values(files.map(({ fileId, fileName }, position) => ({ recId, position, teamId, fileId, fileName })))
  }
  const isKept = ({ fileId }: SentFile) => files.some((file) => file.fileId === fileId)
  await dropFiles(db, teamId, filesIn(before.filter((file) => !isKept(file))))
}

/** Ends the call unless each of these files was uploaded for this very team. From now on they are needed. */
export async function requireFiles(db: Database, teamId: string, fileIds: readonly string[]) {
  const wanted = [...new Set(fileIds)]
  if (!wanted.length) return
  const known = await db
    .update(storedFile)
    .set({ neededAt: sql`localtimestamp`, droppedAt: null })
    .where(
      and(
        inArray(storedFile.fileId, wanted),
        eq(storedFile.teamId, teamId),
        isStoredHere() ? isNotNull(storedFile.storedAt) : undefined,
      ),
    )
    .returning({ fileId: storedFile.fileId })
  if (known.length < wanted.length) refuse('附件不存在或未上传完成，请重新上传')
}

/** Each record with its `fileList`, however many records there are, by one query. */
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
  const filesOf = groupBy(files, 'recId')
  return rows.map((row) => ({
    ...row,
    fileList: filesOf(row[key]).map(({ recId: _, teamId, ...file }) => ({
      ...file,
      fileUrl: fileAddress(teamId, file.fileId),
    })),
  }))
}
