/*
 * Manages inspection groups, each of which ties a list of inspection points to a list of members.
 * Both lists are stored as JSON arrays of ids in the group's own row, so no foreign key guards
 * them: requireOfTeam checks them before every write. Reading goes through
 * groupsWithPointsAndMembers, which turns the stored rows into what callers see.
 */
import { and, asc, eq, inArray, or, sql } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import { contains } from '../../database/sqlText'
import { groupsWithPointsAndMembers } from '../../domain/check/inspections'
import { checkGroup, checkPoint } from '../../tables/check'
import { teamMember } from '../../tables/teams'

const listed = { keyword: fields.text('搜索内容'), ...fields.paging }

export const getList = query(anyMember, listed, ({ db }, asked) => findGroups(db, asked))

/** The groups that a member belongs to. */
export const getFullList = query(anyMember, { userId: fields.id, ...listed }, ({ db }, asked) => findGroups(db, asked))

/**
 * Without userId, the groups of the whole team are searched.
 */
interface Asked extends Paging {
  teamId: string
  userId?: string
  keyword: string
}

async function findGroups(db: Database, { teamId, userId, keyword, page, rows }: Asked) {
  // True if the group holds a valid point of this team whose number or name contains the keyword.
  // The ids are stored as JSON text and need the cast to match the bigint column.
  const holdsPoint = sql`exists (select from jsonb_array_elements_text(${checkGroup.pointIds}) held
    join ${checkPoint} on ${checkPoint.pointId} = held::bigint where ${checkPoint.teamId} = ${teamId}
    and ${checkPoint.ifValue} = 'Y' and ${contains(keyword, checkPoint.pointNo, checkPoint.pointName)})`
  // `@>` compares whole array elements, so user 12 isn't found in a group that holds just 120. The
  // id is turned into JSON text because the array holds text, not numbers. Ordering by groupId
  // keeps pages stable.
  const found = await db
    .select()
    .from(checkGroup)
    .where(
      and(
        eq(checkGroup.teamId, teamId),
        userId ? sql`${checkGroup.userIds} @> to_jsonb(${userId}::text)` : undefined,
        keyword ? or(contains(keyword, checkGroup.groupName), holdsPoint) : undefined,
      ),
    )
    .orderBy(asc(checkGroup.groupId))
    .limit(rows)
    .offset((page - 1) * rows)
  return { list: await groupsWithPointsAndMembers(db, found) }
}

const groupOfTeam = recordGuard(checkGroup, 'groupId')

/**
 * Passes the single record through the same function as the lists, so that both give a group the
 * same shape.
 */
export const getInfo = query(
  groupOfTeam,
  {},
  async ({ db, record }) => (await groupsWithPointsAndMembers(db, [record]))[0]!,
)

const content = { groupName: fields.requiredText('巡检组名称'), pointIds: fields.ids, userIds: fields.ids }

/**
 * `group` also contains the teamId that the guard has checked, and is stored with it.
 */
export const create = command(anyMember, content, async ({ db }, group) => {
  await requireOfTeam(db, group.teamId, group)
  const [made] = await db.insert(checkGroup).values(group).returning()
  return saved({ groupId: made!.groupId })
})

/**
 * The team comes from the stored record, so an update can't move a group elsewhere. Taking groupId
 * out keeps it from being written as a column; both lists are replaced as a whole.
 */
export const update = overwrite(groupOfTeam, content, async ({ db, record }, { groupId, ...group }) => {
  await requireOfTeam(db, record.teamId, group)
  await db.update(checkGroup).set(group).where(eq(checkGroup.groupId, groupId))
  return saved()
})

const remove = command(groupOfTeam, {}, async ({ db }, { groupId }) => {
  await db.delete(checkGroup).where(eq(checkGroup.groupId, groupId))
  return deleted()
})
export { remove as delete }

/**
 * Refuses inspection points and people of other teams. Deleted points and former members are accepted: the group
 * doesn't show them.
 */
async function requireOfTeam(
  db: Database,
  teamId: string,
  { pointIds, userIds }: { pointIds: string[]; userIds: string[] },
) {
  // Compares the number of rows found with the number of ids: if one of three points belongs to
  // another team, 2 < 3 refuses the call. The ids must be distinct, as a repeated one still
  // matches a single row.
  const points = and(eq(checkPoint.teamId, teamId), inArray(checkPoint.pointId, pointIds))
  if ((await db.$count(checkPoint as PgTable, points)) < pointIds.length) refuse('巡检点不存在')
  const members = and(eq(teamMember.teamId, teamId), inArray(teamMember.userId, userIds))
  if ((await db.$count(teamMember as PgTable, members)) < userIds.length) refuse('该用户不是团队成员')
}
