import * as v from 'valibot'
import { command } from '../calls/endpoint'
import * as fields from '../calls/fields'
import { findTeamAndCaller, signedIn } from '../calls/guards'
import { useUploadAllowance } from '../domain/files'
import { fileAddress } from '../external/storage'
import { maxFileSize, signUpload } from '../external/uploadForm'
import { requireDiskSpace } from '../external/diskStorage'
import { randomSecretId } from '../randomIds'
import { refuse, refuseAccess } from '../calls/refusal'
import { fileKind, fileSizeMessage, isFileTooLarge, refusedSizeMessage, withoutExtension } from '../../rules/files'
import { storedFile } from '../tables/files'

const fileSize = v.pipe(
  fields.wholeNumber('文件大小', 0, Infinity),
  v.minValue(1, '文件是空的，无法上传'),
  v.maxValue(maxFileSize, refusedSizeMessage),
)

/** Most bytes of a file whose size isn't sent: signature pads of other programs don't know it. */
const mostUnmeasured = 2_000_000

/** Registers a file, and returns the signature with which the app can upload it to the storage. */
export const getSignature = command(
  signedIn,
  {
    teamId: fields.id,
    fileName: fields.text('文件名'),
    ownName: fields.text('文件名'),
    fileSize: v.optional(fileSize),
  },
  async ({ db, userId, call }, { teamId, fileName, ownName, fileSize: sentSize }) => {
    const fileSize = sentSize ?? mostUnmeasured
    const found = await findTeamAndCaller(db, teamId, userId)
    if (found?.team.ifValue !== 'Y') refuse('团队已解散')
    // People outside the team may upload, too, if its product is "form": public forms can ask for pictures.
    if (found.member?.ifValue !== 'Y' && found.team.projectId !== 'form') refuseAccess()
    const fileType = fileName.slice(withoutExtension(fileName).length).toLowerCase()
    if (fileKind(fileType) === 'picture' && isFileTooLarge(fileSize)) refuse(fileSizeMessage, 'fileSize')
    await requireDiskSpace(fileSize)
    await useUploadAllowance(db, call, fileSize)
    const fileId = randomSecretId() + fileType
    await db.insert(storedFile).values({ fileId, teamId, userId, fileType, fileSize, ownName: ownName || null })
    return {
      ...signUpload(teamId, fileId, fileSize, sentSize ?? 1),
      fileId,
      fileName,
      fileSize,
      fileType,
      fileUrl: fileAddress(teamId, fileId),
    }
  },
)
