/*
 * Keeps each member's own list of favourite files. Adding needs the right to read the file,
 * removing needs only membership, and the list is built by `listItems` with the favourites as an
 * extra condition.
 */
import { and, eq, sql } from 'drizzle-orm'
import { command, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { fileReader, listItems } from '../../domain/filing/folders'
import { cabinetFavorite, cabinetItem } from '../../tables/filing'

export const create = command(fileReader, {}, async ({ db, member }, { teamId, fileId }) => {
  // If the row conflicts with an existing one, nothing is written and the caller still gets the
  // success message, so a repeated call does no harm.
  await db.insert(cabinetFavorite).values({ teamId, fileId, userId: member.userId }).onConflictDoNothing()
  return saved(null, '收藏成功')
})

/** Removes a file from the caller's favourites, even if the caller may no longer open it. */
const remove = command(
  anyMember,
  { fileId: fields.requiredText('文件') },
  async ({ db, member }, { teamId, fileId }) => {
    const isThis = and(eq(cabinetFavorite.fileId, fileId), eq(cabinetFavorite.userId, member.userId))
    await db.delete(cabinetFavorite).where(and(isThis, eq(cabinetFavorite.teamId, teamId)))
    return saved(null, '已取消收藏')
  },
)
export { remove as delete }

export const getList = query(anyMember, fields.paging, async ({ db, ...membership }, asked) => {
  // Passed to `listItems` with the membership, so a favourite can stay stored while the list
  // leaves it out.
  const isFavorite = sql`${cabinetItem.itemId} in (select ${cabinetFavorite.fileId} from ${cabinetFavorite}
    where ${eq(cabinetFavorite.userId, membership.member.userId)})`
  return { list: await listItems(db, membership, isFavorite, asked) }
})
