/*
 * Checks who may bring members of one team into another, and which salespeople a CRM team can see
 * in its bound inventory team. The tests change memberships and teams directly in the database and
 * share them, so each refusal puts back what it changed. The successful import comes after the
 * refusals, because it makes Sun a member of `cash` for good.
 */
import { and, eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { team, teamMember } from '../tables/teams'
import { openTestServer, teamIdOfProduct, type Caller } from '../testing/server'

const testServer = await openTestServer()
const [lin, sun] = [await testServer.signIn('lin'), await testServer.signIn('sun')]
/** People are imported into the team `cash` from the team `appr`. */
const [cash, appr] = [await teamIdOfProduct(lin, 'cash'), await teamIdOfProduct(lin, 'appr')]

/**
 * Changes an existing membership and adds none.
 */
const setMembership = (teamId: string, { userId }: Caller, ifValue: 'Y' | 'N') =>
  testServer.db
    .update(teamMember)
    .set({ ifValue })
    .where(and(eq(teamMember.teamId, teamId), eq(teamMember.userId, userId)))
// Leaves Sun only in `appr`: otherwise, Lin could import Sun from another team to which both belong.
await testServer.db.update(teamMember).set({ ifValue: 'N', outBy: 'self' }).where(eq(teamMember.userId, sun.userId))
await setMembership(appr, sun, 'Y')

const setTeam = (teamId: string, ifValue: 'Y' | 'N') =>
  testServer.db.update(team).set({ ifValue }).where(eq(team.teamId, teamId))

/**
 * The name is sent along with the id; the caller can be replaced to test permissions.
 */
const importSun = (by: Caller = lin) =>
  by('/cash/user/importFromOtherTeam', { teamId: cash, userId: sun.userId, userName: '孙芒种' })
/**
 * 'Y' if Sun is already in `cash`, 'N' if not, and undefined if the list doesn't have Sun.
 */
const standingOfSun = async () => {
  const { obj } = await lin('/cash/user/getUserList', { teamId: cash, fromTeamId: appr })
  return obj.find((member: { userId: string }) => member.userId === sun.userId)?.ifJoin
}

// The steps are functions, so that they run inside their own test and not while the table is
// built.
test.each([
  ['who has left the other team', () => setMembership(appr, sun, 'N'), () => setMembership(appr, sun, 'Y')],
  ['from a dissolved team', () => setTeam(appr, 'N'), () => setTeam(appr, 'Y')],
  ['from a team that the caller has left', () => setMembership(appr, lin, 'N'), () => setMembership(appr, lin, 'Y')],
])('nobody is imported %s', async (_whom, before, after) => {
  await before()
  expect(await importSun()).toMatchObject({ state: 'error', msg: '只能导入你其他团队的成员' })
  await after()
})

test('only the administrator can import members, and only from teams that they belong to themselves', async () => {
  const zhao = await testServer.signIn('zhao')
  expect((await importSun(zhao)).state).toBe('noPermit')
  // Even the administrator can't list the members of a team after leaving it.
  await setMembership(appr, lin, 'N')
  expect((await lin('/cash/user/getUserList', { teamId: cash, fromTeamId: appr })).state).toBe('error')
  await setMembership(appr, lin, 'Y')
})

test('a colleague from another team can be imported', async () => {
  // Shows that the import below makes the difference.
  expect(await standingOfSun()).toBe('N')
  expect((await importSun()).state).toBe('success')
  expect(await standingOfSun()).toBe('Y')
  expect((await sun('/cash/team/getInfo', { teamId: cash })).obj).toMatchObject({ ifValue: 'Y', role: '查阅员' })
})

test('a CRM team can choose salespeople from the inventory team to which it is bound', async () => {
  const crm = await teamIdOfProduct(lin, 'crm')
  const salespeople = async () => (await lin('/crm/cus/getJxcSalesList', { teamId: crm })).obj
  // Without a bound team the list is empty; the call is not refused.
  expect(await salespeople()).toEqual([])
  const stock = await teamIdOfProduct(lin, 'stock')
  // Replaces the whole settings of the CRM team, not just this entry.
  await testServer.db
    .update(team)
    .set({ settings: { jxcTeamId: stock } })
    .where(eq(team.teamId, crm))
  expect((await salespeople()).map((person: { userName: string }) => person.userName)).toContain('赵立春')
})
