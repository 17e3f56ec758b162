/*
 * Checks which account opens once WeChat's union id shows that two accounts belong to one person,
 * and that simultaneous sign-ins end in a single account. Each case creates both accounts, gives
 * them content, opens a session in each and then signs in again with both ids known. All cases
 * share one database, so the case's name is built into its WeChat ids to keep them apart.
 */
import { eq } from 'drizzle-orm'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { openSession } from '../calls/sessions'
import { inTransaction } from '../database/inTransaction'
import { settings } from '../settings'
import { accountLogin, session } from '../tables/people'
import { team, teamApply, teamMember } from '../tables/teams'
import { openTestServer, teamIdOfProduct } from '../testing/server'
import { findOrCreateByWeChat } from './people'

const { db, signIn } = await openTestServer()
const lin = await signIn('lin')
const [teamId, dissolvedTeamId] = [await teamIdOfProduct(lin, 'cash'), await teamIdOfProduct(lin, 'star')]
// Membership here ranks only as "something" (2), not as being in a team (3), because `contentOf`
// also wants the team's own `ifValue` to be 'Y'.
await db.update(team).set({ ifValue: 'N' }).where(eq(team.teamId, dissolvedTeamId))

const personOf = (openId: string, unionId: string) => ({
  openId,
  unionId,
  userName: '何立夏',
  avatarUrl: '',
  isNewcomerWelcome: true,
})
const signInAs = (openId: string, unionId: string) =>
  inTransaction(db, (open) => findOrCreateByWeChat(open, personOf(openId, unionId)))

const join = (userId: string, more: Partial<typeof teamMember.$inferInsert> = {}) =>
  db.insert(teamMember).values({ teamId, userId, userName: '何立夏', role: '普通成员', ...more })
const apply = (userId: string, status: 'pending' | 'rejected') =>
  db.insert(teamApply).values({ teamId, userId, userName: '何立夏', status })

interface Accounts {
  /** Created inside WeChat while the official account wasn't bound to the open platform. */
  inside: string
  /**
   * Created with both ids, so the union id leads here until a sign-in moves it.
   */
  phone: string
}

// The last element names the accounts expected when signing in with the inside id first and the
// phone id second.
test.each<[string, (accounts: Accounts) => Promise<unknown>, (keyof Accounts)[]]>([
  ['the one in a team stays', ({ inside }) => join(inside), ['inside', 'inside']],
  ['the one in a team stays, whichever it is', ({ phone }) => join(phone), ['phone', 'phone']],
  ['both stay if both are in teams', ({ inside, phone }) => join(inside).then(() => join(phone)), ['inside', 'phone']],
  ['a former member’s stays', ({ phone }) => join(phone, { ifValue: 'N' }), ['phone', 'phone']],
  [
    'the one in a team opens everywhere, even if the other has a pending application and was in a dissolved team',
    async ({ inside, phone }) => {
      await join(inside)
      await apply(phone, 'pending')
      await join(phone, { teamId: dissolvedTeamId })
    },
    ['inside', 'inside'],
  ],
  [
    'one with a rejected application is empty',
    ({ inside, phone }) => join(inside).then(() => apply(phone, 'rejected')),
    ['inside', 'inside'],
  ],
  [
    'that of the people who run the server stays, too',
    async ({ inside, phone }) => {
      settings.staffUserIds = [phone]
      await join(inside)
    },
    ['inside', 'phone'],
  ],
  [
    'the demo account stays apart',
    async (accounts) => {
      const { userId } = settings.demo
      // Hands the inside login to the demo account, so that the next sign-in with that id finds
      // the demo account beside the phone one.
      await db.update(accountLogin).set({ userId }).where(eq(accountLogin.userId, accounts.inside))
      accounts.inside = userId
    },
    ['phone', 'phone'],
  ],
])('of two accounts that turn out to be one person’s, %s', async (name, prepare, expected) => {
  const accounts = { inside: await signInAs(`inside ${name}`, ''), phone: await signInAs(`phone ${name}`, name) }
  await prepare(accounts)
  // Giving up an account deletes its sessions, which can only be observed if both have one
  // beforehand.
  for (const userId of Object.values(accounts)) await openSession(db, userId)

  // The order matters: the first sign-in meets both accounts and may move logins, the second shows
  // where the phone's ids lead afterwards.
  const opened = [await signInAs(`inside ${name}`, name), await signInAs(`phone ${name}`, name)]
  expect(opened).toEqual(expected.map((account) => accounts[account]))
  // An account with a session must have a login, or its owner couldn't sign in there again.
  for (const userId of Object.values(accounts)) {
    const hasSession = (await db.$count(session, eq(session.userId, userId))) > 0
    if (hasSession) expect(await db.$count(accountLogin, eq(accountLogin.userId, userId))).toBeGreaterThan(0)
  }
})

test('somebody who signs in on two devices at once gets one account', async () => {
  let other: Promise<string>
  const one = await inTransaction(db, async (open) => {
    const userId = await findOrCreateByWeChat(open, personOf('phone', 'at once'))
    other = signInAs('web', 'at once')
    // Gives the second sign-in time to reach the advisory lock, which this transaction holds until
    // it ends. Awaiting `other` in here would never finish, as each would wait for the other.
    await pause(100)
    return userId
  })
  expect(await other!).toBe(one)
})
