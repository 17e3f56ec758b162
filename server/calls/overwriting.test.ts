import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { rowsOf } from '../database/rowsOf'
import { routePatternOf } from './endpoints'
import { Refusal } from './refusal'
import { forEachEndpoint, eachEndpointOnce, prepareCall, runAndRollBack } from '../testing/sampleCalls'
import { openDatabaseWithSampleTeams } from '../testing/server'

const db = await openDatabaseWithSampleTeams()
await countOpenChanges()

/**
 * Changes the database function that refuses outdated calls, so that it also counts uncommitted changes: this test
 * never commits the records that it prepares.
 */
async function countOpenChanges() {
  const [found] = await rowsOf(db, sql`select pg_get_functiondef('refuse_outdated'::regproc) as definition`)
  const isCommitted = "and pg_xact_status(writer::text::xid8) = 'committed'"
  const definition = found!.definition!
  expect(definition).toContain(isCommitted)
  await db.execute(sql.raw(definition.replace(isCommitted, '')))
}

/** A state of the database that is older than all rows of the sample teams. */
const longAgo = '3:3:'

/** Calls that contain the id of a record, but change nothing that others could have written. */
const harmless = [
  // Calls that only add something.
  '/[projectId]/applyReply/create',
  '/check/check/create',
  '/crm/act/create',
  '/crm/bizrecord/create',
  '/crm/marketActCus/create',
  '/crm/oppt/create',
  '/filing/file/create',
  '/filing/folder/create',
  '/filing/sharelink/create',
  '/form/rec/create',
  '/form/recReply/create',
  '/proj/bill/create',
  '/proj/division/create',
  '/proj/project/copy',
  '/proj/reply/create',
  '/proj/task/create',
  '/proj/taskFile/create',
  // Calls that only notify somebody, or mark something as read.
  '/filing/file/addLog',
  '/form/notice/create',
  '/notice/notice/getInfo',
  '/salary/teamSalary/noticeAllNoRead',
  // Calls about the caller's own likes, favorites and reminders.
  '/[projectId]/zan/create',
  '/[projectId]/zan/delete',
  '/crm/cus/focus',
  '/crm/remind/delete',
  '/crm/remind/setFinish',
  '/crm/remind/setUnFinish',
  '/crm/remind/update',
  '/filing/favor/create',
]

test('no command changes a record that others have changed since the caller loaded it', async () => {
  const carriedOut = new Set<string>()
  const isNew = eachEndpointOnce()
  await forEachEndpoint(
    (one) => isNew(one) && !!one.endpoint.guard.records,
    (one, team) =>
      runAndRollBack(db, async (db) => {
        const { endpoint, path, projectId } = one
        const body = await prepareCall(db, one, team)
        const call = { path, projectId, userId: team.id, address: '', isLocal: true }
        const reply = await runAndRollBack(db, (db) => endpoint.run(db, call, { ...body, asOf: longAgo }))
        if (!(reply instanceof Refusal) && 'wrote' in reply) carriedOut.add(routePatternOf(one))
      }),
  )
  expect([...carriedOut].sort()).toEqual(harmless.sort())
})
