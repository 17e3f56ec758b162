/*
 * Keeps a team's sales agents as a tree, in which `pAgentId` links an agent to the one above it.
 * Reads go through `selectAgents`, which adds the name of the agent above. Create, update and
 * delete are for supervisors, and all three call `lockTree` before they check anything, so that
 * the tree can't change between check and write. Update also relies on `requireAbove` to keep an
 * agent from ending up below itself.
 */
import { and, asc, eq, sql } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, supervisor, type Team } from '../../calls/guards'
import { withoutOutdatedCheck } from '../../calls/outdated'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { contains, orEmpty } from '../../database/sqlText'
import { removeReactions } from '../../domain/comments'
import { nextCode } from '../../domain/numbering'
import { crmRecord } from '../../tables/crm'
import { crmAgent } from '../../tables/crmDeals'

/**
 * A second name for the same table, so that one query can hold an agent and the agent above it.
 */
const above = alias(crmAgent, 'above')

/**
 * The left join keeps agents at the top of the tree; an inner join would drop them.
 */
const selectAgents = (db: Database) =>
  db
    .select({
      agentId: crmAgent.agentId,
      teamId: crmAgent.teamId,
      agentNo: crmAgent.agentNo,
      agentName: crmAgent.agentName,
      mobile: crmAgent.mobile,
      pAgentId: orEmpty(crmAgent.pAgentId),
      pAgentName: orEmpty(above.agentName),
    })
    .from(crmAgent)
    .leftJoin(above, eq(above.agentId, crmAgent.pAgentId))

/** All sales agents, or those directly below one of them. */
export const getList = query(
  anyMember,
  { pAgentId: fields.optionalId, keyword: fields.text('搜索内容'), ...fields.paging },
  async ({ db, team }, { pAgentId, keyword, page, rows }) => ({
    list: await selectAgents(db)
      .where(
        and(
          eq(crmAgent.teamId, team.teamId),
          pAgentId ? eq(crmAgent.pAgentId, pAgentId) : undefined,
          contains(keyword, crmAgent.agentName, crmAgent.mobile),
        ),
      )
      .orderBy(asc(crmAgent.agentId))
      .limit(rows)
      .offset((page - 1) * rows),
  }),
)

export const getInfo = query(recordGuard(crmAgent, 'agentId'), {}, async ({ db, record }) => {
  const [found] = await selectAgents(db).where(eq(crmAgent.agentId, record.agentId))
  return found!
})

const content = {
  pAgentId: fields.optionalId,
  agentName: fields.requiredText('代理商名称', 100),
  mobile: fields.phone('手机'),
}

/** Lets only one call at a time change the hierarchy of agents: two valid changes at once could create a cycle. */
const lockTree = (db: Database, { teamId }: Team) =>
  db.execute(sql`select pg_advisory_xact_lock(hashtext(${`agents ${teamId}`}))`)

/** Refuses a parent that doesn't exist, or that is the agent itself or below it. */
async function requireAbove(db: Database, { teamId }: Team, pAgentId: string, agentId?: string) {
  // The team is part of the condition, so an agent of another team counts as missing.
  const isUpper = and(eq(crmAgent.agentId, pAgentId), eq(crmAgent.teamId, teamId))
  if (!(await db.$count(crmAgent, isUpper))) refuse('上级代理不存在或已被删除', 'pAgentId')
  // A new agent has nobody below it yet, so it can't close a cycle.
  if (!agentId) return
  // Walks from the proposed parent to the top. If A is above B and B above C, moving A below C
  // visits C, B and A, finds A and is refused. The walk includes its start, which covers an agent
  // as its own parent. `union` drops repeated rows, so the walk would end even in a cycle.
  const upwards = sql`with recursive upwards as (
    select agent_id, p_agent_id from crm_agent where agent_id = ${pAgentId}
    union select next.agent_id, next.p_agent_id from crm_agent next join upwards on next.agent_id = upwards.p_agent_id)
    select agent_id from upwards`
  if (await db.$count(crmAgent, sql`${crmAgent.agentId} = ${agentId} and ${crmAgent.agentId} in (${upwards})`)) {
    refuse('上级代理不能是自己或自己的下级', 'pAgentId')
  }
}

export const create = command(supervisor, content, async ({ db, team }, { pAgentId, agentName, mobile }) => {
  // The lock lasts until the transaction ends, so it also makes agents created at the same time
  // take their numbers one after the other.
  await lockTree(db, team)
  if (pAgentId) await requireAbove(db, team, pAgentId)
  const { teamId } = team
  const agentNo = await nextCode(db, teamId, crmAgent.agentNo)
  const [created] = await db
    .insert(crmAgent)
    .values({ teamId, agentNo, agentName, mobile, pAgentId })
    .returning({ agentId: crmAgent.agentId })
  return saved(created!)
})

const changed = recordGuard(crmAgent, 'agentId', supervisor)

export const update = overwrite(changed, content, async ({ db, team }, { agentId, pAgentId, agentName, mobile }) => {
  await lockTree(db, team)
  if (pAgentId) await requireAbove(db, team, pAgentId, agentId)
  // Null moves the agent to the top of the tree. With undefined, Drizzle would leave the column
  // out, and the old parent would stay.
  await db
    .update(crmAgent)
    .set({ agentName, mobile, pAgentId: pAgentId ?? null })
    .where(eq(crmAgent.agentId, agentId))
  return saved()
})

const remove = command(changed, {}, async ({ db, team, record: { agentId, agentName } }) => {
  await lockTree(db, team)
  // Keeps the agents below from pointing to a row that is gone.
  if (await db.$count(crmAgent, eq(crmAgent.pAgentId, agentId))) refuse(`“${agentName}”还有下级代理，不能删除`)
  // Customers and leads lose their link to the agent before its row is deleted.
  await withoutOutdatedCheck(db, () =>
    db.update(crmRecord).set({ agentId: null }).where(eq(crmRecord.agentId, agentId)),
  )
  await removeReactions(db, agentId)
  await db.delete(crmAgent).where(eq(crmAgent.agentId, agentId))
  return deleted()
})
export { remove as delete }
