/*
 * Serves a team's goods categories, which form two levels: top categories without a parent, and
 * their subcategories. Both lists read all rows of the team in their stored order and then group
 * them by parent. Changes need the right to edit goods, and renaming and deleting find their
 * record through a shared guard. Creating accepts only a top category as parent, so the lists
 * never have to look deeper than one level.
 */
import { and, asc, eq, inArray, isNull } from 'drizzle-orm'
import * as v from 'valibot'
import { goodsRights } from '../../../rules/goods'
import { matcherOf } from '../../../rules/searching'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, allowedTo } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { createGroupFinder } from '../../createGroupFinder'
import type { Database } from '../../database'
import { orEmpty } from '../../database/sqlText'
import { goods, goodsCategory as category } from '../../tables/goods'

const editor = allowedTo('edit', goodsRights)

/**
 * A missing parent becomes an empty string, so that childrenOf('') finds the top categories. Where
 * sort values are equal, the id decides, which keeps the order stable.
 */
const selectCategories = (db: Database, teamId: string) =>
  db
    .select({
      catId: category.catId,
      catName: category.catName,
      pId: orEmpty(category.pId),
    })
    .from(category)
    .where(eq(category.teamId, teamId))
    .orderBy(asc(category.sort), asc(category.catId))

/** Categories as a tree. A search returns each match together with its parent and subcategories. */
export const getTreeList = query(anyMember, { catName: fields.text('分类名称') }, async ({ db, team }, { catName }) => {
  const all = await selectCategories(db, team.teamId)
  const childrenOf = createGroupFinder(all, 'pId')
  const isSought = matcherOf(catName)
  const matches = (found: { catName: string }) => isSought(found.catName)
  return childrenOf('')
    .map((top) => {
      // With top category A holding B and C, a search for A gives A with both, and a search for B
      // gives A with B alone.
      const children = childrenOf(top.catId)
      return { ...top, itemList: matches(top) ? children : children.filter(matches) }
    })
    .filter((top) => matches(top) || top.itemList.length)
})

/** All categories in one list, each top category followed by its subcategories. */
export const getListByTeamId = query(anyMember, {}, async ({ db, team }) => {
  const childrenOf = createGroupFinder(await selectCategories(db, team.teamId), 'pId')
  return childrenOf('').flatMap((top) => [top, ...childrenOf(top.catId)])
})

const maxCategories = 1000
const tooMany = `分类不能超过${maxCategories}个`

const catName = fields.requiredText('分类名称', 50)

export const create = command(editor, { catName, pId: fields.optionalId }, async ({ db, team }, { catName, pId }) => {
  const { teamId } = team
  if ((await db.$count(category, eq(category.teamId, teamId))) >= maxCategories) refuse(tooMany)
  if (pId) {
    // A subcategory can't be a parent, which keeps the tree at two levels. The share lock stops
    // the parent from being deleted before the new row is written.
    const isTop = and(eq(category.catId, pId), eq(category.teamId, teamId), isNull(category.pId))
    const [parent] = await db.select({ catId: category.catId }).from(category).where(isTop).for('share')
    if (!parent) refuse('上级分类不存在或已被删除')
  }
  const [created] = await db.insert(category).values({ teamId, catName, pId }).returning({ catId: category.catId })
  return saved(created!)
})

const owned = recordGuard(category, 'catId', editor)

export const updateCatName = overwrite(owned, { catName }, async ({ db, record }, { catName }) => {
  await db.update(category).set({ catName }).where(eq(category.catId, record.catId))
  return saved()
})

const remove = command(owned, {}, async ({ db, record: { catId } }) => {
  // Subcategories or goods would otherwise point to a category that is gone. One row is enough to
  // know.
  const [child] = await db.select().from(category).where(eq(category.pId, catId)).limit(1)
  if (child) refuse('该分类还有下级分类，不能删除')
  const [filed] = await db.select({ prodId: goods.prodId }).from(goods).where(eq(goods.catId, catId)).limit(1)
  if (filed) refuse('该分类还在使用，不能删除')
  await db.delete(category).where(eq(category.catId, catId))
  return deleted()
})
export { remove as delete }

const sorted = v.object({ catId: fields.id, itemList: v.optional(v.array(v.object({ catId: fields.id })), []) })

/** Saves the order of categories. After a search, the page sends only some: the others keep their positions. */
export const updateSort = overwrite(
  editor,
  { sortList: v.pipe(v.array(sorted, '分类不正确'), v.maxLength(maxCategories, tooMany)) },
  async ({ db, team }, { sortList }) => {
    const sent = sortList.flatMap(({ catId, itemList }) => [catId, ...itemList.map((child) => child.catId)])
    if (!sent.length) return saved()
    // The form limits only the number of top entries; together with their subcategories, the list
    // can still be too long.
    if (sent.length > maxCategories) refuse(tooMany)
    // Ids that are unknown or belong to another team find no row and drop out. Locking in id order
    // makes two simultaneous saves wait for each other instead of deadlocking.
    const known = await db
      .select({ catId: category.catId, sort: category.sort })
      .from(category)
      .where(and(eq(category.teamId, team.teamId), inArray(category.catId, sent)))
      .orderBy(asc(category.catId))
      .for('update')
    // The categories sent share out the sort values they already have. If C, A, B are sent and
    // have 7, 2, 5, the values in order are 2, 5, 7: C gets 2, A gets 5 and B gets 7.
    const sortValues = known.map(({ sort }) => sort).sort((one, other) => Number(one) - Number(other))
    // An id that was sent twice counts at its first place.
    const order = [...new Set(sent)].flatMap((catId) => known.find((each) => each.catId === catId) ?? [])
    for (const [index, { catId, sort }] of order.entries()) {
      if (sort !== sortValues[index])
        await db.update(category).set({ sort: sortValues[index] }).where(eq(category.catId, catId))
    }
    return saved()
  },
)
