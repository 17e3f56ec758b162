/*
 * Tests, through calls to a test server, how people apply to teams, join, leave and get roles and
 * permissions, and what others then see of them. All tests share one server, its database and the
 * signed-in callers, and nothing is reset in between. What one test changes is still there for the
 * next, so most use a team of another product, and the order matters where they use the same one.
 */
import { and, eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { sentMessages } from '../external/standIns'
import { account } from '../tables/people'
import { teamMember } from '../tables/teams'
import { openTestServer, teamIdOfProduct } from '../testing/server'

const testServer = await openTestServer()
/**
 * Each signed-in person is a function that sends a call in their name, and also carries their
 * `userId`.
 */
const lin = await testServer.signIn('lin')
const zhao = await testServer.signIn('zhao')
const sun = await testServer.signIn('sun')
const newcomer = await testServer.signIn('new')
// The first test expects this number in full in the list of applications.
await testServer.db.update(account).set({ mobile: '13900000001' }).where(eq(account.userId, newcomer.userId))

test('if an application is approved and rejected at the same time, only one decision counts', async () => {
  const teamId = await teamIdOfProduct(lin, 'crm')
  sentMessages.length = 0
  const apply = (userName: string) => newcomer('/crm/user/apply', { teamId, userName, remark: '小店的' })
  expect((await apply('新来')).obj).toMatchObject({ ifJoined: 'N' })
  // Applying again replaces the waiting application: the list below must hold a single entry, with
  // the second name.
  await apply('郑新来')
  // `zhao` gets an empty list instead of an error, and accordingly a count of 0 below.
  expect((await zhao('/crm/user/getApplyList', { teamId })).obj).toEqual([])
  const waiting = (await lin('/crm/user/getApplyList', { teamId })).obj
  expect(waiting).toMatchObject([{ userName: '郑新来', mobile: '13900000001' }])
  const { applyId } = waiting[0]
  const invitation = async () => (await newcomer('/crm/team/getInfoForApply', { teamId })).obj
  const standing = async () => (await invitation()).application
  expect((await invitation()).teamUser).toEqual({ ifValue: 'N' })
  expect(await standing()).toEqual({ status: 'pending', userName: '郑新来', remark: '小店的' })
  const told = [lin, zhao].map(async (caller) => (await caller('/crm/team/getInfo', { teamId })).obj.applyQty)
  expect(await Promise.all(told)).toEqual([1, 0])

  // Neither of these two calls may settle the application, as the decisions below need it to be
  // still waiting. The second sends its id by the path of another product, where no team is found
  // for it.
  expect((await lin('/crm/user/approve', { applyId, role: '管理员' })).state).toBe('error')
  expect((await lin('/cash/user/approve', { applyId })).state).toBe('noTeam')
  // Both calls are sent before either is answered. Which one wins isn't fixed, so the checks that
  // follow depend on `isApproved`.
  const decisions = await Promise.all([
    lin('/crm/user/approve', { applyId, userName: '小郑', role: '主管' }),
    lin('/crm/user/reject', { applyId }),
  ])
  // The winning call has an empty message and the other says that the application is already
  // settled; sorting makes the result independent of who won.
  expect(decisions.map(({ msg }) => msg).sort()).toEqual(['', '该申请已处理'])
  const { obj: members } = await lin('/crm/user/getList', { teamId })
  const isApproved = decisions[0]!.state === 'success'
  expect(members.some((member: { userName: string; role: string }) => member.userName === '小郑')).toBe(isApproved)
  // An approved application is no longer reported to the applicant, but a rejected one is.
  expect((await standing())?.status).toBe(isApproved ? undefined : 'rejected')
  // The corrected name has caused no second notice.
  const notices = sentMessages.filter(({ to }) => to === '林小满').map(({ text }) => text)
  expect(notices).toEqual([expect.stringContaining('新来申请加入小满CRM')])
})

test('only the roster of approvals shows whole phone numbers, and only those of current members', async () => {
  await testServer.db.update(account).set({ mobile: '13900005678' }).where(eq(account.userId, sun.userId))
  const shown = async (projectId: string, ifValue: 'Y' | 'N') => {
    const teamId = await teamIdOfProduct(lin, projectId)
    // The member isn't enabled again afterwards, so for one product, "Y" must be tested before
    // "N".
    if (ifValue === 'N') await lin(`/${projectId}/user/setUnValue`, { teamId, userId: sun.userId })
    const { obj: list } = await zhao(`/${projectId}/user/getList`, { teamId, ifValue })
    const { obj: member } = await zhao(`/${projectId}/user/getInfo`, { teamId, userId: sun.userId })
    // First the number from the list, then the one from the member's own page. If the member is
    // missing from the list, the first is undefined and the check fails.
    return [list.find(({ userId }: { userId: string }) => userId === sun.userId)?.mobile, member.mobile]
  }
  expect(await shown('appr', 'Y')).toEqual(['13900005678', '5678'])
  expect(await shown('appr', 'N')).toEqual(['5678', '5678'])
  expect(await shown('crm', 'Y')).toEqual(['5678', '5678'])
})

test('there is always exactly one administrator', async () => {
  const teamId = await teamIdOfProduct(lin, 'proj')
  const rolesNow = async () => {
    const { obj } = await sun('/proj/user/getList', { teamId })
    return Object.fromEntries(obj.map((member: { userName: string; role: string }) => [member.userName, member.role]))
  }
  // Three ways to leave the team without an administrator must fail: leaving, disabling oneself,
  // and handing over to `newcomer`, whom no test here adds to this team.
  expect((await lin('/proj/user/exit', { teamId })).state).toBe('error')
  expect((await lin('/proj/user/setUnValue', { teamId, userId: lin.userId })).state).toBe('error')
  expect((await lin('/proj/team/changeAdmin', { teamId, adminId: newcomer.userId })).state).toBe('error')

  const heirs = [zhao, sun]
  // The first handover to go through takes away the right that the other one needs, so exactly one
  // succeeds.
  const replies = await Promise.all(
    heirs.map(({ userId }) => lin('/proj/team/changeAdmin', { teamId, adminId: userId })),
  )
  expect(replies.map(({ state }) => state).sort()).toEqual(['noPermit', 'success'])
  const roles = await rolesNow()
  expect(Object.values(roles).filter((role) => role === '管理员')).toHaveLength(1)
  expect(roles['林小满']).toBe('主管')
  // This holds whichever heir has won, since `lin` is only a supervisor now.
  expect((await lin('/proj/user/setUnValue', { teamId, userId: zhao.userId })).state).toBe('noPermit')
})

test('a member who left can rejoin a team that is open to all; a disabled one must be approved', async () => {
  const teamId = await teamIdOfProduct(lin, 'workrept')
  const apply = async () => (await zhao('/workrept/user/apply', { teamId, userName: '赵立春' })).obj
  await testServer.db.update(account).set({ mobile: '13900000002' }).where(eq(account.userId, zhao.userId))
  // With "N", applicants join at once without approval, as `ifJoined` shows below.
  await lin('/workrept/team/updateIfEnableApply', { teamId, ifEnableApply: 'N' })

  await zhao('/workrept/user/exit', { teamId })
  expect((await zhao('/workrept/my/getInfo', { teamId })).state).toBe('noMember')
  expect(await apply()).toMatchObject({ ifJoined: 'Y' })
  // Other programs show members' functions only if both flags are there.
  const member = { role: '普通用户', ifMember: 'Y', ifValue: 'Y' }
  expect((await zhao('/workrept/my/getInfo', { teamId })).obj).toMatchObject(member)

  // Unlike leaving, being disabled by somebody else isn't undone by applying: the team is still
  // open to all, but the application has to wait.
  await lin('/workrept/user/setUnValue', { teamId, userId: zhao.userId })
  expect(await apply()).toMatchObject({ ifJoined: 'N' })
  const { obj: disabled } = await lin('/workrept/user/getList', { teamId, ifValue: 'N' })
  expect(disabled).toContainEqual(expect.objectContaining({ userName: '赵立春' }))
  // Called twice: `sun` is refused as an ordinary member and may read the list once made a
  // supervisor.
  const readsDisabled = async () => (await sun('/workrept/user/getList', { teamId, ifValue: 'N' })).state
  expect(await readsDisabled()).toBe('noPermit')
  await lin('/workrept/team/changeCharge', { teamId, chargeId: sun.userId })
  expect(await readsDisabled()).toBe('success')
  await lin('/workrept/user/setValue', { teamId, userId: zhao.userId })
  expect((await zhao('/workrept/my/getInfo', { teamId })).state).toBe('success')
  // Enabling the member again has also settled the application that was waiting.
  expect((await lin('/workrept/user/getApplyList', { teamId })).obj).toEqual([])
})

test('a member who leaves and joins again has the rights of a new one', async () => {
  const teamId = await teamIdOfProduct(lin, 'workrept')
  await lin('/workrept/team/updateIfEnableApply', { teamId, ifEnableApply: 'N' })
  const membership = and(eq(teamMember.teamId, teamId), eq(teamMember.userId, newcomer.userId))
  // Reads the rights straight from the table, so that the result before leaving can be compared
  // with the one after rejoining.
  const join = async () => {
    await newcomer('/workrept/user/apply', { teamId, userName: '郑新来' })
    const { role, permitActs, permitUserIds, ifHidden } = teamMember
    return testServer.db.select({ role, permitActs, permitUserIds, ifHidden }).from(teamMember).where(membership)
  }
  const asNew = await join()
  // Without this check, two empty results would be equal too, and the last line would prove
  // nothing.
  expect(asNew).toHaveLength(1)
  // Sets all four compared columns, so that a right that survives leaving shows up as a
  // difference.
  await testServer.db
    .update(teamMember)
    .set({ role: '主管', permitActs: ['stockout_del'], permitUserIds: [sun.userId], ifHidden: 'Y' })
    .where(membership)
  expect((await newcomer('/workrept/user/exit', { teamId })).state).toBe('success')
  expect(await join()).toEqual(asNew)
})

test('former members get no notices or flowers, and no patrols or reports are expected of them', async () => {
  const zhou = await testServer.signIn('zhou')
  const [notice, star, check] = [
    await teamIdOfProduct(lin, 'notice'),
    await teamIdOfProduct(lin, 'star'),
    await teamIdOfProduct(lin, 'check'),
  ]
  // A new team has just `lin` and the imported member, so the number of missing reports is known:
  // 2 before the member is disabled and 1 after.
  const { obj: reporting } = await lin('/workrept/team/create', { teamName: '新团队' })
  await lin('/workrept/user/importFromOtherTeam', { ...reporting, userId: zhou.userId, userName: '周白露' })
  const { noticeId } = (await lin('/notice/notice/create', { teamId: notice, subject: '盘点' })).obj
  const patrol = { teamId: check, groupName: '夜班', pointIds: '', userIds: zhou.userId }
  const { groupId } = (await lin('/check/group/create', patrol)).obj

  // Runs the same actions before and after the member is disabled. Emptying the messages first
  // keeps the mention from the first run out of the second count.
  async function findZhou() {
    sentMessages.length = 0
    await lin('/notice/reply/create', { teamId: notice, docType: 'notice', docId: noticeId, detail: '@周白露 看一下' })
    const { noReadUserList } = (await lin('/notice/notice/getInfo', { noticeId })).obj
    const flower = { teamId: star, receiverId: zhou.userId, reason: '谢谢', ifRealName: 'Y' }
    return {
      mentioned: sentMessages.length,
      unread: noReadUserList.filter(({ userId }: { userId: string }) => userId === zhou.userId).length,
      flower: (await lin('/star/star/send', flower)).state,
      onPatrol: (await lin('/check/group/getInfo', { groupId })).obj.userList.length,
      owing: (await lin('/workrept/rept/getTodayInfo', reporting)).obj.missingQty,
    }
  }
  expect(await findZhou()).toEqual({ mentioned: 1, unread: 1, flower: 'success', onPatrol: 1, owing: 2 })
  // Without a condition on the team, this disables the member in all teams at once, and it stays
  // so for the tests below.
  await testServer.db.update(teamMember).set({ ifValue: 'N' }).where(eq(teamMember.userId, zhou.userId))
  expect(await findZhou()).toEqual({ mentioned: 0, unread: 0, flower: 'error', onPatrol: 0, owing: 1 })
})

test('newly granted permissions count at once; in accounting teams, supervisors have only those that they were granted', async () => {
  const stock = await teamIdOfProduct(lin, 'stock')
  // The last of these is no permission that the server knows, so it must be missing from the
  // result.
  const permitActIdList = 'prod_read,prod_add,drop_table'
  await lin('/stock/user/updatePermitActIdList', { teamId: stock, userId: sun.userId, permitActIdList })
  const ofSun = async () => (await sun('/stock/my/getInfo', { teamId: stock })).obj.permitActIdListObj
  expect(await ofSun()).toEqual({ prod_read: true, prod_add: true })
  // A supervisor of a stock team also has permissions that nobody granted. Going back to an
  // ordinary member must leave exactly the two granted before.
  await lin('/stock/team/changeCharge', { teamId: stock, userId: sun.userId })
  expect(await ofSun()).toHaveProperty('stockout_del')
  await lin('/stock/team/changeNormal', { teamId: stock, userId: sun.userId })
  expect(await ofSun()).toEqual({ prod_read: true, prod_add: true })

  const acct = await teamIdOfProduct(lin, 'acct')
  await lin('/acct/user/updatePermitAct', { teamId: acct, userId: zhao.userId, permitAct: 'settle' })
  // `toEqual` fails on any further permission, so this shows that `zhao` has nothing beyond the
  // granted one.
  expect((await zhao('/acct/my/getPermitAct', { teamId: acct })).obj).toEqual({ settle: true })
})

test('an administrator who hands over an accounting team becomes a supervisor with all permissions', async () => {
  const teamId = await teamIdOfProduct(lin, 'acct')
  const rights = async () => (await lin('/acct/my/getPermitAct', { teamId })).obj
  // Read while `lin` is still the administrator, to compare with the rights after the handover.
  const before = await rights()
  expect((await lin('/acct/team/changeAdmin', { teamId, adminId: sun.userId })).state).toBe('success')
  expect(await rights()).toEqual(before)
})

test('members are sorted by the initials of their name in the team', async () => {
  const teamId = await teamIdOfProduct(lin, 'notice')
  await lin('/notice/user/updateUserName', { teamId, userId: sun.userId, userName: '😀曾阿姨 Amy' })
  const { obj } = await lin('/notice/user/getInfo', { teamId, userId: sun.userId })
  // The emoji is skipped, each Chinese character gives the initial of its reading, and the Latin
  // word gives its first letter: Z, A, Y, A. As a surname, 曾 is read "zeng", not "ceng".
  expect(obj).toMatchObject({ userName: '😀曾阿姨 Amy', yjm: 'ZAYA' })
  // The new name counts only in that team; the person's own account keeps the old one.
  expect((await sun('/center/my/getInfo')).obj.userName).toBe('孙芒种')
})
