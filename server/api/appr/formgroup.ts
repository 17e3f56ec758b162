/*
 * Keeps a team's form groups as named entries of a shared dictionary list. Listing and adding are
 * built by the dictionary, while renaming and deleting first find the entry by team, list and
 * name. Forms store a copy of the group name instead of the entry's id, so a rename must also
 * rewrite the forms, and a deletion must first count those that carry the name.
 */
import { and, eq, isNull } from 'drizzle-orm'
import { command, deleted, overwrite, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, supervisor, type Team } from '../../calls/guards'
import { refuse, refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { formGroupListName } from '../../domain/appr/approvals'
import { dictionary, lockNames } from '../../domain/dictionary'
import { renameInRecords } from '../../domain/copiedNames'
import { apprForm } from '../../tables/appr'
import { dictionaryEntry } from '../../tables/dictionary'

const { getCountedList, create } = dictionary({
  list: formGroupListName,
  id: 'groupId',
  name: 'groupName',
  noun: '流程分类',
  addedBy: anyMember,
  changedBy: supervisor,
  keptIn: [apprForm.groupName],
})
export { getCountedList as getlist, create }

/** Requests identify groups by name, not by id. */
async function findGroup(db: Database, { teamId }: Team, name: string) {
  // Locks the row until the surrounding transaction ends, so a rename and a deletion of one group
  // can't overlap. Gives undefined if no entry has the name.
  const [group] = await db
    .select()
    .from(dictionaryEntry)
    .where(
      and(
        eq(dictionaryEntry.teamId, teamId),
        eq(dictionaryEntry.list, formGroupListName),
        eq(dictionaryEntry.name, name),
      ),
    )
    .for('update')
  return group
}

export const updateGroupName = overwrite(
  supervisor,
  { oldName: fields.text('分类名称'), newName: fields.requiredText('分类名称', 50) },
  async ({ db, team }, { oldName, newName }) => {
    // Comes before both lookups: `for update` locks nothing while `newName` has no row, so two
    // requests could otherwise both find it free.
    await lockNames(db, team.teamId, formGroupListName)
    const group = (await findGroup(db, team, oldName)) ?? refuseGone()
    // An unchanged name skips the lookup, which would find the group itself and refuse the save.
    if (newName !== oldName && (await findGroup(db, team, newName))) refuse('已有名称相同的流程分类', 'newName')
    await db.update(dictionaryEntry).set({ name: newName }).where(eq(dictionaryEntry.entryId, group.entryId))
    // `group` was read before the update and still holds the old name.
    await renameInRecords(db, [apprForm.groupName], group, newName)
    return saved()
  },
)

const remove = command(supervisor, { groupName: fields.text('分类名称') }, async ({ db, team }, { groupName }) => {
  const group = (await findGroup(db, team, groupName)) ?? refuseGone()
  const isInGroup = and(eq(apprForm.teamId, team.teamId), eq(apprForm.groupName, groupName), isNull(apprForm.deletedAt))
  // Forms with `deletedAt` set don't count, so they don't keep a group from being deleted.
  if (await db.$count(apprForm, isInGroup)) refuse('该分类下还有审批流程，不能删除')
  await db.delete(dictionaryEntry).where(eq(dictionaryEntry.entryId, group.entryId))
  return deleted()
})
export { remove as delete }
