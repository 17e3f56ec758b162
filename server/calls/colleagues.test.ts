import { eq, getTableColumns, inArray, sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { ordinaryRole, products } from '../../products'
import { teamTables } from '../database/teamTables'
import { crmRecord } from '../tables/crm'
import { reminder } from '../tables/crmDeals'
import { cabinetRoot } from '../tables/filing'
import { customForm } from '../tables/form'
import { lend } from '../tables/lend'
import { projectTask } from '../tables/proj'
import { payslip } from '../tables/salary'
import { team, teamApply, teamMember } from '../tables/teams'
import { workReport } from '../tables/workrept'
import type { AcceptedRecordKind } from './endpoint'
import { routePatternOf, type FoundEndpoint } from './endpoints'
import { Refusal } from './refusal'
import { forEachEndpoint, prepareCall, runAndRollBack, sampleTeam, type SampleTeam } from '../testing/sampleCalls'
import { openDatabaseWithSampleTeams } from '../testing/server'

const db = await openDatabaseWithSampleTeams()

const recordTables = teamTables.map(({ table }) => table).filter((table) => table !== team && table !== teamMember)
await prepareTeams()

/**
 * Takes all rights from the members who have no part in any record, and changes records that would otherwise be missing
 * even from the lists of the people concerned. These members may fill in forms, but not change others' answers.
 */
async function prepareTeams() {
  const others = Object.keys(products).map((projectId) => sampleTeam(projectId).other)
  for (const [index, product] of Object.values(products).entries()) {
    const ordinary = { role: ordinaryRole(product), permitActs: [] }
    await db.update(teamMember).set(ordinary).where(eq(teamMember.userId, others[index]!))
  }
  // Records get their time from the database, whose clock no test can set: reports would depend on the day.
  for (const table of recordTables) {
    const times = Object.entries(getTableColumns(table)).filter(
      ([, column]) => column.default && column.getSQLType().startsWith('timestamp'),
    )
    if (times.length) await db.update(table).set(Object.fromEntries(times.map(([name]) => [name, '2026-01-14 08:00'])))
  }
  await db.delete(teamApply).where(inArray(teamApply.userId, others))
  await db.update(payslip).set({ ifSend: 'Y' })
  await db.update(reminder).set({ remindDate: sql`localtimestamp` })
  await db.update(lend).set({ lendStatus: '待归还', endDate: '2026-01-01' })
  const customer = {
    ifCus: 'Y' as const,
    birthdate: '2026-01-14',
    level: 'a',
    cusStatus: 'a',
    tags: ['a'],
  }
  await db.update(crmRecord).set(customer).where(inArray(crmRecord.cusId, others))
  const finished = { ifFinish: 'Y', finishedAt: '2026-01-14 08:00' } as const
  await db.update(projectTask).set(finished).where(inArray(projectTask.taskId, others))
  await db.update(cabinetRoot).set({ rootType: 'personal' }).where(inArray(cabinetRoot.rootId, others))
  await db.update(customForm).set({ ifAllowAllMemberCreate: 'Y', ifEnableCreatorEdit: 'Y' })
  const daily = { reptType: '日报', reptDate: '2026年1月14日' } as const
  await db.update(workReport).set(daily).where(inArray(workReport.recId, others))
}

/** Calls the endpoint as a member who has no part in any record, then rolls back. */
const callUninvolved = (one: FoundEndpoint, sample: SampleTeam, record?: AcceptedRecordKind) =>
  runAndRollBack(db, async (db) => {
    const { endpoint, projectId, path } = one
    const call = { projectId, userId: sample.other, path, address: '', isLocal: true }
    return endpoint.run(db, call, await prepareCall(db, one, sample, record))
  })

const isCommand = (reply: object) => 'wrote' in reply

/**
 * changeable.txt lists the commands that succeed: a new line means that every member can now change more, perhaps
 * because a guard got lost.
 */
test('only the listed commands accept records in which the member has no part', async () => {
  const accepting = new Set<string>()
  await forEachEndpoint(
    ({ endpoint: { isOutsideTransaction } }) => !isOutsideTransaction,
    async (one, sample) => {
      for (const record of one.endpoint.guard.records?.(one.projectId) ?? [])
        if (isCommand(await callUninvolved(one, sample, record))) accepting.add(routePatternOf(one))
    },
  )
  await expect([...accepting].sort().join('\n') + '\n').toMatchFileSnapshot('../api/changeable.txt')
})

/** Calls all lists and reports as a member who has no part in any record. Returns the replies by path. */
async function readAll() {
  const replies = new Map<string, string>()
  await forEachEndpoint(
    ({ endpoint: { guard, isOutsideTransaction } }) =>
      !guard.records && !guard.allowsAnonymous && !isOutsideTransaction,
    async (one, sample) => {
      const reply = await callUninvolved(one, sample)
      if (reply instanceof Refusal || isCommand(reply)) return
      replies.set(one.path, reply instanceof Response ? await reply.text() : JSON.stringify({ ...reply, asOf: '' }))
    },
  )
  return replies
}

/**
 * A reply that changes once all records are gone has told of colleagues' records. colleagues.txt lists these endpoints:
 * a new line means that every member now sees more, perhaps because a condition got lost.
 */
test('only the listed endpoints tell members of records in which they have no part', async () => {
  const before = await readAll()
  for (const table of recordTables) await db.delete(table)
  const after = await readAll()
  const telling = [...before.keys()].filter((path) => before.get(path) !== after.get(path))
  await expect(telling.sort().join('\n') + '\n').toMatchFileSnapshot('../api/colleagues.txt')
})
