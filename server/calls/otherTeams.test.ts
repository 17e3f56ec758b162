import { getTableName, sql, TransactionRollbackError } from 'drizzle-orm'
import * as v from 'valibot'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { allPermits, products } from '../../products'
import type { Database } from '../database'
import { team, teamMember } from '../tables/teams'
import { teamTables } from '../teamTables'
import { makeRow, openTestServer, teamOf } from '../testing'
import type { Endpoint } from './endpoint'
import { allEndpoints, type FoundEndpoint } from './endpoints'
import { Refusal } from './refusal'

let testServer: Awaited<ReturnType<typeof openTestServer>>
beforeAll(async () => void (testServer = await openTestServer()))
afterAll(() => testServer.close())

/** Every record of the other team has this id, and says this. */
const foreignId = '912345678901234567'
const secret = '别的团队的机密'
const ownTeamId = '900000000001'

const samples = ['a', '13900000001', 1, '1', 'Y', '2026-01-31', '2026-01-31 09:30', '/a']

/** Something that the field takes: where it wants an id, that of the other team's records. */
function sampleOf(field: any): unknown {
  const takes = (value: unknown) => v.is(field, value)
  const within = (part: any): unknown[] => {
    if (part.type === 'object') {
      return [Object.fromEntries(Object.entries(part.entries).map(([name, each]) => [name, sampleOf(each)]))]
    }
    if (part.type === 'array') return [[sampleOf(part.item)]]
    return part.wrapped ? within(part.wrapped) : (part.options ?? [])
  }
  const isForIds = takes(foreignId) && !takes('a')
  return [...(isForIds ? [foreignId] : []), undefined, ...samples, ...(field.pipe ?? [field]).flatMap(within)].find(
    takes,
  )
}

const tablesWith = (teamId: string, text: string) =>
  sql.join(
    teamTables.map(
      ({ table, teamId: ofTeam }) =>
        sql`select ${getTableName(table)} as name from ${table} where ${ofTeam} = ${teamId} and ${table}::text like ${`%${text}%`}`,
    ),
    sql` union `,
  )

/** Calls as the administrator of a team of one's own, and tells what happened to the other one. */
async function tryToSteal(db: Database, { endpoint, projectId }: FoundEndpoint, userId: string) {
  const product = products[projectId ?? 'cash']!
  const permitActs = [...allPermits(product)]
  const own = { teamId: ownTeamId, projectId: product.projectId, teamName: '自己的', adminId: userId }
  await db.insert(team).values(own)
  await db.insert(teamMember).values({ teamId: ownTeamId, userId, userName: '郑新来', role: '主管', permitActs })
  const [record] = endpoint.guard.records?.(projectId) ?? []
  const body = {
    ...Object.fromEntries(Object.entries(endpoint.fields).map(([name, field]) => [name, sampleOf(field)])),
    teamId: ownTeamId,
    ...record?.body(await makeRow(db, record, ownTeamId, { id: userId })),
  }
  const call = { projectId, userId, path: '', address: '', isLocal: true }
  const reply = await db.transaction((open) => endpoint.run(open as unknown as Database, call, body))
  if (JSON.stringify(reply).includes(secret)) return 'read'
  const { rows } = (await db.execute(tablesWith(ownTeamId, foreignId))) as unknown as { rows: { name: string }[] }
  return rows.length ? `named in ${rows.map(({ name }) => name).join()}` : undefined
}

test('no id in a body reaches into another team', async () => {
  const thief = (await testServer.signIn('new')).userId
  const victim = await teamOf(await testServer.signIn('lin'), 'cash')
  const stolen: Record<string, string> = {}
  await testServer.db
    .transaction(async (transaction) => {
      const db = transaction as unknown as Database
      await db.execute(
        sql.raw(`create function cry() returns trigger language plpgsql as $$ begin
          if old.team_id = ${victim} then raise 'changed in %', tg_table_name; end if;
          return case tg_op when 'DELETE' then old else new end; end $$`),
      )
      for (const { table, teamId } of teamTables) {
        if (table !== team && table !== teamMember) {
          await makeRow(db, { table, column: teamId }, victim, { id: foreignId, text: secret })
        }
        await db.execute(
          sql`create trigger cry before update or delete on ${table} for each row execute function cry()`,
        )
      }
      const seen = new Set<Endpoint>()
      for (const one of allEndpoints()) {
        // Documents that this product doesn't have can't be asked for.
        if (seen.has(one.endpoint) || one.endpoint.guard.records?.(one.projectId).length === 0) continue
        seen.add(one.endpoint)
        await db
          .transaction(async (open) => {
            const outcome = await tryToSteal(open as unknown as Database, one, thief)
            if (outcome) stolen[one.path] = outcome
            open.rollback()
          })
          .catch((error) => {
            if (error instanceof Refusal || error instanceof TransactionRollbackError) return
            stolen[one.path] = String(error.cause?.message ?? error.message)
          })
      }
      transaction.rollback()
    })
    .catch((error) => {
      if (!(error instanceof TransactionRollbackError)) throw error
    })
  expect(stolen).toEqual({})
})
