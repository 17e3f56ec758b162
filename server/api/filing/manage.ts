/*
 * Fills the pages on which members browse the cabinet: the top-level folders they have a right to,
 * and the contents of one folder. `roots` builds one endpoint for each of the two folder types,
 * while the contents come from `listItems`.
 */
import { and, asc, eq, or } from 'drizzle-orm'
import * as v from 'valibot'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { listItems, mayUseRoot, folderGuard, isRootWithRight } from '../../domain/filing/folders'
import { cabinetItem, cabinetRoot } from '../../tables/filing'

/** Pages on which people pick a folder send no `page`, and get all top-level folders at once. */
const allOrPage = { page: v.optional(fields.paging.page), rows: fields.paging.rows }

const roots = (type: 'personal' | 'share') =>
  query(anyMember, allOrPage, async ({ db, ...membership }, { page, rows }) => {
    const { rootId, rootName, rootType, createDate } = cabinetRoot
    const found = db
      .select({ rootId, rootName, rootType, createDate })
      .from(cabinetRoot)
      .where(
        and(eq(rootType, type), or(isRootWithRight('download', membership), isRootWithRight('upload', membership))),
      )
      .orderBy(asc(rootName), asc(rootId))
    // Without a `page`, `rows` has no effect. Page 2 with 20 rows skips the first 20; the id as
    // second sort key keeps folders of the same name in a fixed order between pages.
    const list = page ? await found.limit(rows).offset((page - 1) * rows) : await found
    return { list: list.map((root) => ({ ...root, ifRoot: 'Y' as const })) }
  })
export const getPersonalRootList = roots('personal')
export const getShareRootList = roots('share')

export const getFolderFileList = query(
  folderGuard('folderId', 'download', 'upload'),
  fields.paging,
  async ({ db, folder, ...membership }, asked) => {
    // Rights belong to the top-level folder, so the answer for a subfolder is that of its
    // `rootId`.
    const may = async (right: 'download' | 'upload') =>
      (await mayUseRoot(db, membership, right, folder.rootId)) ? ('Y' as const) : ('N' as const)
    return {
      list: await listItems(db, membership, eq(cabinetItem.parentId, folder.folderId), asked),
      /** Members who may only upload see no files: the page then says why. */
      ifCanDownload: await may('download'),
      ifCanUpload: await may('upload'),
    }
  },
)
