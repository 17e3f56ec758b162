import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { rowsOf } from '../database/rowsOf'
import { openDatabaseWithSampleTeams } from '../testing/server'
import { routePatternOf } from './endpoints'
import { Refusal } from './refusal'
import { forEachEndpoint, eachEndpointOnce, prepareCall, runAndRollBack } from '../testing/sampleCalls'

const db = await openDatabaseWithSampleTeams()
await recordRows()

/** Creates triggers that add a copy of each written row, as text, to the table `noted`. */
async function recordRows() {
  const tables = await rowsOf(
    db,
    sql`select format('%I', tablename) as name from pg_tables where schemaname = 'public'`,
  )
  await db.execute(sql`create table noted (row text)`)
  await db.execute(sql`create function note() returns trigger language plpgsql as
    $$ begin insert into noted values (new::text); return new; end $$`)
  for (const { name } of tables) {
    await db.execute(
      sql`create trigger note after insert or update on ${sql.raw(name!)} for each row execute function note()`,
    )
  }
}

/**
 * Texts that needn't be stored, by endpoint and field. "refused" instead of a field means that the endpoint refuses
 * this test's call, so that its texts can't be checked.
 */
const exceptions = [
  // Texts that identify goods, permissions, fields or files, and aren't stored as they were sent.
  '/[goods]/prod/create prodNo',
  '/[goods]/prod/update prodNo',
  '/[projectId]/user/updatePermitAct permitAct',
  '/[projectId]/user/updatePermitActIdList permitActIdList',
  '/crm/cusField/save requireCusSysField',
  '/crm/cusField/save showCusSysField',
  '/crm/leadField/save requireLeadSysField',
  '/crm/leadField/save showLeadSysField',
  '/form/form/create formerRecStatus',
  '/form/form/update formerRecStatus',
  '/jxc/exchange/delete deliveries',
  '/jxc/exchange/delete orders',
  '/jxc/exchange/delete quotations',
  '/ossUpload/getSignature fileName',
  // Texts that are only compared with those of the team's leads.
  '/crm/lead/checkRepeat cusName',
  '/crm/lead/checkRepeat cusNo',
  '/crm/lead/checkRepeat manName',
  '/crm/lead/checkRepeat mobile',
  '/crm/lead/checkRepeat tel',
  // Values for fields that the team hasn't defined, which are ignored.
  '/crm/cus/create value',
  '/crm/cus/update value',
  '/crm/lead/create value',
  '/crm/lead/createFromExternal value',
  '/crm/lead/update value',
  '/form/rec/create fieldId',
  '/form/rec/create value',
  '/form/rec/update fieldId',
  '/form/rec/update value',
  // Texts that the endpoint ignores, because they don't apply to the sample record.
  '/[projectId]/user/approve userName',
  '/[projectId]/user/importFromOtherTeam userName',
  '/appr/applyApprove/update stepNames',
  '/proj/taskFile/create fileName',
  '/vip/charge/create remark',
  // Only the password's hash is stored.
  '/filing/sharelink/create password',
  // Refused, because this test has no valid password, code from a text message, or WeChat account.
  '/center/login/loginByUserIdAndPwd refused',
  '/center/login/tryLoginByAppUserInfo refused',
  '/center/my/checkCode refused',
  '/center/wxapp/getMobile refused',
  '/crm/bindJxc/updateJxc refused',
  '/crm/bindWorkrept/updateWorkrept refused',
  // Refused, because only the staff of this server may call it.
  '/admin/team/getList refused',
]

test('every text that people send is stored', async () => {
  const lost: string[] = []
  await forEachEndpoint(eachEndpointOnce(), (one, team) =>
    runAndRollBack(db, async (db) => {
      const written = new Map<string, string>()
      const body = await prepareCall(db, one, { ...team, written })
      const sent = [...written.keys()].filter((text) => JSON.stringify(body).includes(text))
      if (!sent.length) return
      const call = { path: one.path, projectId: one.projectId, userId: team.id, address: '', isLocal: true }
      // `truncate` would lock the whole table: the calls that run in parallel could end in a deadlock.
      await db.execute(sql`delete from noted`)
      const reply = await runAndRollBack(db, async (db) => {
        const reply = await one.endpoint.run(db, call, body)
        const rows = 'wrote' in reply ? await rowsOf(db, sql`select row from noted`) : []
        return { ...reply, rows }
      })
      if (reply instanceof Refusal) lost.push(`${routePatternOf(one)} refused`)
      else if ('wrote' in reply) {
        const kept = reply.rows.map(({ row }) => row).join('\n')
        lost.push(
          ...sent.filter((text) => !kept.includes(text)).map((text) => `${routePatternOf(one)} ${written.get(text)}`),
        )
      }
    }),
  )
  expect(lost.sort()).toEqual(exceptions.sort())
})
