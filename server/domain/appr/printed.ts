/*
 * Gathers everything that a printed application shows into one PrintedNote: head, lines, approval
 * steps and pictures. Field definitions are paired with the stored values, the pairs become
 * objects with unique labels, and files are read and shrunk one after another. Pictures keep a
 * fixed order: signatures, files in the main fields, files in the lines, then attachments. A file
 * that can't be drawn still leaves a caption, but too many pictures make the whole printing fail.
 */
import { eq } from 'drizzle-orm'
import type { ApprovalField } from '../../../rules/appr'
import { formatDate } from '../../../rules/dates'
import { fileKind } from '../../../rules/files'
import type { Team } from '../../calls/guards'
import { refuse, refuseGone, Refusal } from '../../calls/refusal'
import type { Database } from '../../database'
import { readStoredFile } from '../../external/storage'
import type { Facts, PrintedNote, PrintedPicture } from '../../printing/printedNote'
import { drawForPrinting } from '../../printing/pictures'
import type { apprApply } from '../../tables/appr'
import { stepsAndCopiesOf } from './applications'
import { fieldsOfApplication, findForm } from './approvals'
import { withFiles } from '../files'
import { flowSubquery } from '../flow/reading'

const shownTime = (time: string | null) => formatDate(time, 'YYYY-MM-DD HH:mm')

/** An application for printing: what was filled in, and who has decided what. */
export async function printedApplication(
  db: Database,
  team: Team,
  application: typeof apprApply.$inferSelect,
): Promise<PrintedNote> {
  const { applyId, subject, main, items } = application
  // A deleted form is found too, so its applications can still be printed. The title is the form's
  // present name, whereas the fields depend on the versions that the application refers to.
  const form = await findForm(db, application)
  const { mainList, itemList } = await fieldsOfApplication(db, application)
  const flow = flowSubquery(db)
  const [found] = await db.select().from(flow).where(eq(flow.docId, applyId))
  if (!found) refuseGone()
  const { approveList: steps, ccerList: copies } = await stepsAndCopiesOf(
    db,
    team,
    form,
    application,
    found.applyStatus,
  )
  const [withAttachments] = await withFiles(db, [{ applyId }], 'applyId')
  return {
    teamName: team.teamName,
    title: form.formName,
    head: facts([
      ['编号', applyId],
      ['主题', subject],
      ['申请人', found.applicantName],
      ['申请时间', shownTime(found.appliedAt)],
      ['状态', found.applyStatus],
      ...valuesOf(mainList, main),
    ]),
    lines: items.map((row) => facts(valuesOf(itemList, row))),
    numbers: itemList.filter(({ fieldType }) => fieldType === 'digit').map(({ fieldName }) => fieldName),
    foot: facts([
      ...steps.map(({ stepName, approverName, approveResult, actedAt, signFileUrl, approveRemark }): Fact => {
        // The result counts only once the step has a time of action, so a step still waiting
        // doesn't show one. The signature itself is printed among the pictures; here its URL
        // merely decides whether "已签名" appears. Empty parts are dropped, which avoids double
        // spaces.
        const said = [
          approverName,
          actedAt && approveResult,
          signFileUrl && '已签名',
          shownTime(actedAt),
          approveRemark,
        ]
        return [stepName, said.filter(Boolean).join(' ')]
      }),
      ['抄送', copies.map(({ userName }) => userName).join('、')],
    ]),
    pictures: await drawPictures(team, [
      ...steps.map((step) => ({ label: `${step.approverName}的签名`, fileId: step.signFileId, height: 50 })),
      ...[{ list: mainList, values: main }, ...items.map((values) => ({ list: itemList, values }))].flatMap(filesIn),
      ...withAttachments!.fileList.map(({ fileId, fileName }) => ({ label: '附件', fileId, fileName, height: 300 })),
    ]),
  }
}

/**
 * The value of such a field is a file id. An unfilled field gives an empty id, which drawPictures
 * skips.
 */
const filesIn = ({ list, values }: { list: readonly ApprovalField[]; values: Readonly<Record<string, string>> }) =>
  list
    .filter(({ fieldType }) => fieldType === '文件框')
    .map(({ fieldId, fieldName }) => ({ label: fieldName, fileId: values[fieldId] ?? '', height: 300 }))

/** Limit for the pictures of one document, about a hundred photos: the server builds the document in memory. */
const maxBytes = 25_000_000

interface FileToPrint {
  label: string
  fileId: string
  fileName?: string
  height: number
}

/**
 * Reads and shrinks the pictures among these files. Of other files, and of lost or unreadable pictures, only the names are
 * printed: without them, people would take the document for complete.
 */
async function drawPictures({ teamId }: Team, files: readonly FileToPrint[]) {
  const drawn: PrintedPicture[] = []
  let bytes = 0
  for (const { label, fileId, fileName = '', height } of files) {
    // An approver without a signature or an empty file field gets no caption either, since nothing
    // is missing from the document.
    if (!fileId) continue
    // One picture may yield several parts, which share a caption. An empty list means that only
    // the caption is printed.
    const parts = fileKind(fileId) === 'picture' ? await readPicture(teamId, fileId) : []
    drawn.push(
      parts.length
        ? { caption: `${label}：`, parts, height }
        : { caption: `${label}：${fileName}（未能打印）`, parts, height: 0 },
    )
    // Counts the bytes after shrinking, not those of the stored files. The check follows each
    // file, so at most one file's parts are held beyond the limit; a total of exactly 25,000,000
    // still passes.
    for (const { length } of parts) bytes += length
    if (bytes > maxBytes) refuse('图片太多，无法打印在一张单据上')
  }
  return drawn
}

/** Returns no parts if the picture is lost or unreadable. */
const readPicture = (teamId: string, fileId: string) =>
  readStoredFile(teamId, fileId, drawForPrinting).catch((error): Buffer[] => {
    // A refusal carries a message for the person and must reach them. Any other error, from a
    // missing file or from drawing, costs just this one picture.
    if (error instanceof Refusal) throw error
    return []
  })

/**
 * Pairs rather than an object, so that equal labels survive until facts() numbers them.
 */
type Fact = [label: string, value: string]

const valuesOf = (fields: readonly ApprovalField[], values: Readonly<Record<string, string>>) =>
  fields.map(({ fieldId, fieldName, fieldType }): Fact => {
    const value = values[fieldId] ?? ''
    // A file id would mean nothing on paper, so a filled field points to the pictures, and an
    // empty one stays empty.
    return [fieldName, fieldType === '文件框' && value ? '见附件' : value]
  })

/** Turns a list into an object. If two fields or steps have the same name, the second becomes "审批人2". */
function facts(list: readonly Fact[]): Facts {
  const byLabel: Record<string, string> = {}
  for (const [label, value] of list) {
    let free = label
    // The number is always added to the original label and rises until the name is free. Three
    // steps called "审批人" become "审批人", "审批人2" and "审批人3"; without this, a later value would
    // overwrite an earlier one.
    for (let number = 2; free in byLabel; number++) free = label + number
    byLabel[free] = value
  }
  return byLabel
}
