/*
 * Runs the project endpoints against one sample team: privacy, rights, mentions, copies,
 * checklists, limits and reports. Requests that must succeed go through ask, which throws on a
 * refusal; where a refusal is expected, the caller is used directly and its state or message
 * compared. Most tests begin with start, which makes a project of sun's with one division and one
 * task. The team and the list of sent messages are shared, so tests put back people they remove,
 * empty the messages before counting them, and compare team-wide figures with earlier ones.
 */
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { addDays, monthEnd, today } from '../../../rules/dates'
import { sentMessages } from '../../external/standIns'
import work from '../../products/proj'
import { storedFile } from '../../tables/files'
import { projectTask } from '../../tables/proj'
import { openSampleTeam, type Caller } from '../../testing/server'

const { testServer, lin, zhao, sun, zhou, outsider, teamId } = await openSampleTeam('proj')

/** Calls an endpoint, and throws if it refuses. */
async function ask(caller: Caller, path: string, body: object) {
  const { state, msg, obj } = await caller(`/proj/${path}`, body)
  // Names the path in the error, because one test makes many requests and a bare failure wouldn't
  // tell which was refused.
  if (state !== 'success') throw new Error(`${path}: ${state} ${msg}`)
  return obj
}

const boardOf = async (caller: Caller, projectId: string) =>
  (await ask(caller, 'project/getFullInfo', { projectId })).divisionList

/** A project of 孙芒种 with one task in one division. */
async function start(projectName: string, members: Caller[] = []) {
  // The endpoint takes the members as one string with commas, and an empty string if there are
  // none.
  const memberUserIds = members.map(({ userId }) => userId).join()
  const { projectId } = await ask(sun, 'project/create', { teamId, projectName, memberUserIds, ifTemplate: 'N' })
  await ask(sun, 'division/create', { projectId, divisionName: '准备' })
  // Creating a division returns no id, so it is read from the board, where it is the only one.
  const [{ divisionId }] = await boardOf(sun, projectId)
  const { taskId } = await ask(sun, 'task/create', { projectId, divisionId, taskName: `${projectName}的任务` })
  return { projectId, divisionId, taskId }
}

test('a private project appears in no reply to people who aren’t in it', async () => {
  const secret = '收购隔壁店'
  const { projectId, divisionId, taskId } = await start(secret, [zhou])
  // Puts the secret into a comment as well, so that the lists of comments could give it away too.
  await ask(sun, 'reply/create', { taskId, detail: `${secret}的价格` })
  await ask(sun, 'task/updateMember', { taskId, memberUserIds: zhou.userId })

  const year = new Date().getFullYear()
  // Sends each request in turn and returns the states in that order, with whether the secret
  // occurs anywhere in the replies. Searching the whole JSON also catches fields that nobody
  // thought of.
  const everything = async (caller: Caller) => {
    const calls: [string, object][] = [
      ['project/getList', { teamId }],
      ['project/getList', { teamId, keyword: secret }],
      ['project/getInfo', { projectId }],
      ['project/getFullInfo', { projectId }],
      ['project/copy', { projectId, projectName: '复制', ifCopyTask: 'Y' }],
      ['task/getList', { teamId }],
      ['task/getFullInfo', { taskId }],
      ['task/create', { projectId, divisionId, taskName: '混进来' }],
      ['taskFile/getList', { teamId, projectId }],
      ['reply/getList', { teamId, projectId }],
      ['reply/getInfoList', { taskId }],
      ['reply/create', { taskId, detail: '看到了' }],
      ['report/getTaskOwnList', { teamId, projectId }],
      ['report/getReplyList', { teamId, projectId, year }],
    ]
    const replies = []
    for (const [path, body] of calls) replies.push(await caller(`/proj/${path}`, body))
    return { states: replies.map(({ state }) => state), found: JSON.stringify(replies).includes(secret) }
  }
  // The number of tasks that zhou takes part in, as the given caller sees it in the report.
  const totalOf = async (caller: Caller) =>
    (await ask(caller, 'report/getTaskJoinList', { teamId })).find(
      ({ userId }: { userId: string }) => userId === zhou.userId,
    ).total
  const before = await totalOf(zhao)

  // While the project is public, even an outsider finds the secret. This shows that the search can
  // find it, without which the later false would prove nothing.
  expect((await everything(outsider)).found).toBe(true)
  await ask(sun, 'project/setPrivate', { projectId })
  // The three requests about the whole team succeed without the secret. The other eleven name the
  // project, the division or the task and are refused: three at the start, these seven and the
  // last one.
  const refused = Array(7).fill('noPermit')
  // zhao is a supervisor, but doesn't take part in the private project.
  expect(await everything(zhao)).toEqual({
    states: ['success', 'success', 'noPermit', 'noPermit', 'noPermit', 'success', ...refused, 'noPermit'],
    found: false,
  })
  expect((await everything(outsider)).found).toBe(false)
  // The same person's total differs by who asks: zhao no longer sees the private task counted,
  // while zhou, who takes part, still does.
  expect(await totalOf(zhao)).toBe(before - 1)
  expect(await totalOf(zhou)).toBe(before)
  expect((await zhou('/proj/task/getFullInfo', { taskId })).state).toBe('success')

  const copy = await ask(sun, 'project/copy', { projectId, projectName: `${secret}（二）`, ifCopyTask: 'Y' })
  // The reply to the copy holds the new projectId and serves as the next request's body. Copying
  // must not make a private project public.
  expect((await zhao('/proj/project/getFullInfo', copy)).state, 'the copy of a private project').toBe('noPermit')

  // The administrator can't delete comments in a private project either, whichever name of the endpoint they use.
  const [{ replyId }] = (await ask(sun, 'reply/getInfoList', { taskId })).slice(-1)
  for (const path of ['reply', 'recReply', 'applyReply']) {
    expect((await lin(`/proj/${path}/delete`, { replyId })).state, path).toBe('noPermit')
  }

  // Members who have left the project are no longer notified, though the task still lists them.
  await ask(sun, 'project/updateMember', { projectId, memberUserIds: '' })
  // The group is worked out from the stored row, which still has zhou as a member of the task.
  // Only sun, the owner, may remain.
  const [task] = await testServer.db.select().from(projectTask).where(eq(projectTask.taskId, taskId))
  expect(await work.documents.task.groups!['所有人']!(testServer.db, task)).toEqual([sun.userId])

  // zhao isn't in the private project, so handing the task over would give it to somebody who
  // can't open it.
  const handOver = await sun('/proj/task/updateOwner', { taskId, ownerUserId: zhao.userId })
  expect(handOver.msg).toBe('这是私有项目，请先将该成员加入项目')

  // If the owner has left the team, supervisors may open the project to choose a new one.
  const opens = async () => (await zhao('/proj/project/getInfo', { projectId })).state
  await ask(lin, 'user/setUnValue', { teamId, userId: sun.userId })
  expect(await opens()).toBe('success')
  // The supervisor's access lasts only as long as the owner is away, and ends once sun is back.
  await ask(lin, 'user/setValue', { teamId, userId: sun.userId })
  expect(await opens()).toBe('noPermit')
})

test('people with a task’s link can read it and comment, and members of the team can also add tasks', async () => {
  const { projectId, divisionId, taskId } = await start('公开的项目')
  // Tries the requests one after another on the same task and project. The deletions are refused
  // to both callers, so the project is still there for the second one and for the checks below.
  const outcomes = async (caller: Caller) => {
    const calls: [string, object][] = [
      ['reply/create', { taskId, detail: '路过' }],
      ['task/create', { projectId, divisionId, taskName: '加一个' }],
      ['task/updateName', { taskId, taskName: '改名' }],
      ['task/delete', { taskId }],
      ['division/delete', { divisionId }],
      ['project/updateName', { projectId, projectName: '改名' }],
      ['project/delete', { projectId }],
    ]
    const states = []
    for (const [path, body] of calls) states.push((await caller(`/proj/${path}`, body)).state)
    return states
  }
  // The state tells why: an outsider isn't in the team (noMember), while zhou is, but has no right
  // to change this project (noPermit).
  expect(await outcomes(outsider)).toEqual(['success', ...Array(6).fill('noMember')])
  expect(await outcomes(zhou)).toEqual(['success', 'success', ...Array(5).fill('noPermit')])
  const { task, permit } = await ask(outsider, 'task/getFullInfo', { taskId })
  // The two successful comments, in the order in which they were made.
  expect(task.replyList.map(({ userName }: { userName: string }) => userName)).toEqual(['郑新来', '周白露'])
  expect(permit).toEqual({ ifCanEdit: 'N', ifMember: 'N' })

  // People outside the team get no figures about the whole team.
  expect((await outsider('/proj/report/getTaskOwnList', { teamId })).state).toBe('noPermit')
  // The stranger isn't signed in, so even a task's link opens nothing.
  expect((await testServer.stranger('/proj/task/getFullInfo', { taskId })).state).toBe('sessionTimeout')
})

test('people outside the team can mention whoever is responsible for a task, and get no notice when they are answered', async () => {
  const { taskId } = await start('客户的装修', [zhao])
  await ask(sun, 'task/updateMember', { taskId, memberUserIds: zhou.userId })
  // Empties the shared array in place, since other modules hold the same array and an import can't
  // be assigned to.
  sentMessages.length = 0
  const { mentionList } = await ask(outsider, 'task/getFullInfo', { taskId })
  // Those who can be mentioned are the task's owner sun, its member zhou and the project's member
  // zhao; the outsider isn't among them.
  expect(mentionList.map(({ userName }: { userName: string }) => userName)).toEqual(['孙芒种', '周白露', '赵立春'])
  // Returns the message rather than the state: the comment succeeds in either case, and only the
  // text says who gets no notice.
  const comment = async (caller: Caller, detail: string) => (await caller('/proj/reply/create', { taskId, detail })).msg
  expect(await comment(outsider, '@孙芒种 几点来？')).toBe('评论成功')
  for (const [client, reply] of [
    ['孙芒种', '评论成功'],
    ['孙芒种 请', '评论成功'],
    ['孙芒种子', '评论成功，但孙芒种子收不到通知'],
    ['郑新来', '评论成功，但郑新来收不到通知'],
  ]) {
    await outsider('/center/my/updateUserName', { userName: client })
    expect(await comment(zhou, `@${client}今天回电`)).toBe(reply)
  }
  await ask(lin, 'user/setUnValue', { teamId, userId: zhao.userId })
  // zhao could be mentioned above, but no longer gets notices after leaving the team, though still
  // listed in the project.
  expect(await comment(zhou, '@赵立春 三点')).toBe('评论成功，但赵立春收不到通知')
  await ask(lin, 'user/setValue', { teamId, userId: zhao.userId })
  // Three messages: one from the outsider's mention and two from the first two names in the loop.
  // Neither the outsider nor zhao was sent any.
  expect(sentMessages.map(({ to }) => to)).toEqual(Array(3).fill('孙芒种'))
})

test('copies of projects and templates are complete, and stay when the original is deleted', async () => {
  const { projectId, taskId } = await start('样板房', [zhou])
  await ask(sun, 'bill/create', { taskId, billName: '量尺寸' })
  await ask(sun, 'bill/create', { taskId, billName: '拍照' })
  await ask(sun, 'task/updateMember', { taskId, memberUserIds: zhou.userId })
  // The original is finished, so that the copy can show that it starts unfinished.
  await ask(sun, 'task/setFinish', { taskId })

  // The second switch is enough to copy the tasks, even with ifCopyTask at 'N'.
  const withPeople = { ifCopyTask: 'N', ifCopyTaskAndMember: 'Y' }
  const template = await ask(sun, 'project/copy', { projectId, projectName: '模板', ifTemplate: 'Y', ...withPeople })
  // The way back from template to project: the template goes into templateId, and projectId is
  // empty.
  const again = { templateId: template.projectId, projectId: '', projectName: '样板房', ...withPeople }
  const copy = await ask(zhou, 'project/copy', again)
  await ask(zhou, 'project/copy', { projectId: copy.projectId, projectName: '模板', ifTemplate: 'Y', ...withPeople })
  // Every member may change and delete templates.
  await ask(zhou, 'project/delete', { projectId: template.projectId })
  // From here on the original and the first template are gone, so whatever the copy shows must be
  // its own.
  await ask(sun, 'project/delete', { projectId })

  const [division] = await boardOf(zhou, copy.projectId)
  // Both items of the checklist came along, and so did zhou as the task's member, while the
  // finished state of the original did not.
  expect(division.taskList).toMatchObject([
    { taskName: '样板房的任务', ifFinish: 'N', memberUserIds: zhou.userId, checkQty: 2, finishCheckQty: 0 },
  ])
  const { task } = await ask(zhou, 'task/getFullInfo', { taskId: division.taskList[0].taskId })
  // The owner is carried over: zhou made the copy, but the task remains sun's.
  expect(task.ownerUserId).toBe(sun.userId)

  await ask(lin, 'user/setUnValue', { teamId, userId: sun.userId })
  // The owner's name is still shown after sun has left the team, and the report below goes on
  // counting the task under it. The creator is zhou, who made the copy.
  const { ownerUserName, creatorName } = (await ask(zhou, 'task/getFullInfo', { taskId: task.taskId })).task
  expect([ownerUserName, creatorName]).toEqual(['孙芒种', '周白露'])
  const counted = await ask(zhou, 'report/getTaskOwnList', { teamId, projectId: copy.projectId })
  expect(counted).toMatchObject([{ userName: '孙芒种', total: 1 }])
  const later = await ask(zhou, 'project/copy', {
    projectId: copy.projectId,
    projectName: '孙芒种走了以后',
    ...withPeople,
  })
  // sun returns before the check. If the owner is zhou nevertheless, the choice was made and
  // stored when the project was copied, not while reading it.
  await ask(lin, 'user/setValue', { teamId, userId: sun.userId })
  const [{ taskList }] = await boardOf(zhou, later.projectId)
  const { task: handedOn } = await ask(zhou, 'task/getFullInfo', { taskId: taskList[0].taskId })
  expect(handedOn.ownerUserId).toBe(zhou.userId)

  // Without either switch the copy gets no divisions at all, not even empty ones.
  const bare = await ask(zhou, 'project/copy', { projectId: copy.projectId, projectName: '只要成员' })
  expect(await boardOf(zhou, bare.projectId)).toEqual([])
})

test('whoever begins a project from a template gets the tasks that are meant for nobody else, without past dates', async () => {
  const { projectId, taskId } = await start('开新店')
  const [yesterday, tomorrow] = [addDays(today(), -1), addDays(today(), 1)]
  // Gives the task a start in the past and a due date of today, to show that each date is judged
  // by itself.
  await ask(sun, 'task/updateStartDate', { taskId, startDate: yesterday })
  await ask(sun, 'task/updateDueDate', { taskId, dueDate: today() })
  const template = await ask(sun, 'project/copy', { projectId, projectName: '开店', ifTemplate: 'Y', ifCopyTask: 'Y' })
  const [{ divisionId }] = await boardOf(sun, template.projectId)
  // The spread template supplies the projectId, and the spread reply supplies the taskId. Without
  // an ownerUserId the task is meant for nobody in particular.
  const add = async (taskName: string, dueDate: string, ownerUserId?: string) => {
    const added = await ask(sun, 'task/create', { ...template, divisionId, taskName, ownerUserId })
    await ask(sun, 'task/updateDueDate', { ...added, dueDate })
  }
  await add('办执照', yesterday)
  await add('装监控', tomorrow, zhao.userId)

  const begin = { projectName: '城西店', ifCopyTask: 'Y', ifCopyTaskAndMember: 'Y' }
  // zhou begins the project, although sun made the template and its tasks.
  const begun = await ask(zhou, 'project/copy', { ...template, ...begin })
  const { taskName, ownerUserId, startDate, dueDate } = projectTask
  const tasks = await testServer.db
    .select({ taskName, ownerUserId, startDate, dueDate })
    .from(projectTask)
    .where(eq(projectTask.projectId, begun.projectId))
    .orderBy(projectTask.position)
  // The first two tasks go to zhou, while the third stays with zhao, for whom it was meant.
  // Yesterday's start and due date become null; today and tomorrow are kept, so today doesn't
  // count as past.
  expect(tasks).toEqual([
    { taskName: '开新店的任务', ownerUserId: zhou.userId, startDate: null, dueDate: today() },
    { taskName: '办执照', ownerUserId: zhou.userId, startDate: null, dueDate: null },
    { taskName: '装监控', ownerUserId: zhao.userId, startDate: null, dueDate: tomorrow },
  ])
})

test('a project made from a template of the system starts with its divisions and tasks', async () => {
  const [template] = await ask(zhou, 'template/getList', {})
  const { detail } = await ask(zhou, 'project/getInfo', { projectId: template.projectId })
  // Copies of the team's own projects send no teamId in these tests; this one does, because the
  // template comes from the system.
  const begin = { projectId: template.projectId, projectName: '展会', detail, memberUserIds: '', ifCopyTask: 'Y' }
  const { projectId } = await ask(zhou, 'project/copy', { teamId, ...begin })
  const board = await boardOf(zhou, projectId)
  expect(board.length).toBeGreaterThan(1)
  expect(board[0].taskList.length).toBeGreaterThan(0)
  // The team that is sent is checked against the caller, so an outsider can't start a project in
  // it.
  expect((await outsider('/proj/project/copy', { teamId, ...begin })).state).toBe('noMember')
})

test('a file that is sent again after a lost reply is attached to its task once', async () => {
  const { taskId } = await start('拍照')
  // Puts the row of an uploaded file straight into the table, so the test needs no upload.
  const file = { teamId, userId: sun.userId, fileId: 'photo.jpg', fileType: '.jpg', fileSize: 3, storedAt: today() }
  await testServer.db.insert(storedFile).values(file)
  const sent = { taskId, fileId: file.fileId, fileName: '展台.jpg' }
  // Both requests must succeed, since ask throws otherwise: the repeated one is answered like the
  // first but adds nothing.
  for (let times = 1; times <= 2; times++) await ask(sun, 'taskFile/create', sent)
  expect((await ask(sun, 'task/getFullInfo', { taskId })).task.fileList).toHaveLength(1)
})

test('two people sort a checklist at once, and no item is lost', async () => {
  const { taskId } = await start('布置展台')
  for (const billName of ['甲', '乙', '丙']) await ask(sun, 'bill/create', { taskId, billName })
  const items = async () => (await ask(sun, 'task/getFullInfo', { taskId })).task.billList
  // These are the items as they were before the changes below, as if on a page that was opened
  // earlier.
  const [first, second, third] = await items()
  // Meanwhile 丁 is added, 乙 deleted and 甲 finished, and neither of the two orders knows about it.
  await ask(zhao, 'bill/create', { taskId, billName: '丁' })
  await ask(zhao, 'bill/delete', { billId: second.billId })
  await ask(zhao, 'bill/setFinish', { billId: first.billId })
  // Sends whole items, including the outdated ifFinish of 甲. The endpoint keeps only the ids, so 甲
  // stays finished.
  const sort = (caller: Caller, ...billList: object[]) => ask(caller, 'bill/updateSortId', { taskId, billList })
  // Both orders have 丙 before 甲, so the result is the same whichever comes last. Sun's order gives
  // 丙 1 and 甲 3; 丁, which it lacks, moves from 4 to 3 + 4 = 7. The deleted 乙 matches no row.
  await Promise.all([sort(sun, third, second, first), sort(zhao, third, first, second)])
  expect(await items()).toMatchObject([
    { billName: '丙' },
    { billName: '甲', ifFinish: 'Y' },
    { billName: '丁', ifFinish: 'N' },
  ])
})

test('deleting a division deletes its tasks, and new ones can’t be added to it', async () => {
  const { projectId, divisionId, taskId } = await start('拆掉的分组')
  await ask(sun, 'division/delete', { divisionId })
  const late = await zhou('/proj/task/create', { projectId, divisionId, taskName: '来晚了' })
  expect(late).toMatchObject({ state: 'error', msg: '分组已被删除，请选择其他分组' })
  const elsewhere = await start('别的项目')
  // The division exists, but in another project, so the task would be in a project and a division
  // that don't belong together.
  const strange = { projectId, divisionId: elsewhere.divisionId, taskName: '放错了' }
  expect((await zhou('/proj/task/create', strange)).state).toBe('error')
  const task = { teamId, ...elsewhere, taskName: '很多', creatorId: sun.userId, ownerUserId: outsider.userId }
  // With the task from start, these 4999 rows make 5000. An undefined taskId leaves each id to the
  // database. The owner is the outsider, so the rows stay out of sun's own list, which a later
  // test reads.
  await testServer.db.insert(projectTask).values(Array(4999).fill({ ...task, taskId: undefined }))
  // This would be task 5001, the first one over the limit.
  const oneMore = await zhou('/proj/task/create', { ...elsewhere, taskName: '太多' })
  expect(oneMore).toMatchObject({ state: 'error', msg: '一个项目的任务不能超过5000个' })
  // Deleting the division took its task along, so opening the task fails even for its owner.
  expect((await sun('/proj/task/getFullInfo', { taskId })).state).toBe('error')
})

test('reports count which tasks were finished in time', async () => {
  const { projectId, divisionId, taskId } = await start('统计')
  const dueOn = (taskId: string, days: number) =>
    ask(sun, 'task/updateDueDate', { taskId, dueDate: addDays(today(), days) })
  const add = async (days: number, isDone: boolean) => {
    const made = await ask(sun, 'task/create', { projectId, divisionId, taskName: '一件事' })
    await dueOn(made.taskId, days)
    if (isDone) await ask(sun, 'task/setFinish', made)
  }
  // Due today and unfinished, this task is in progress (进行中): it is overdue only from tomorrow.
  await dueOn(taskId, 0)
  // Days and state give the other four: unfinished since yesterday is 已延期, finished on the due day
  // is 按时完成, and the two finished after their day are 延期完成. With the task above, that makes 5.
  await add(-1, false)
  await add(0, true)
  await add(-1, true)
  await add(-2, true)
  expect(await ask(lin, 'report/getTaskOwnList', { teamId, projectId })).toMatchObject([
    { userName: '孙芒种', 按时完成: 1, 延期完成: 2, 进行中: 1, 已延期: 1, total: 5 },
  ])
})

test('finishing a task again doesn’t change the day on which it was finished', async () => {
  const { projectId, taskId } = await start('上月的事', [zhou])
  const lastMonth = monthEnd(-1)
  await ask(sun, 'task/updateDueDate', { taskId, dueDate: lastMonth })
  // The first two figures cover the whole team and also count tasks of other tests; the last two
  // cover this project alone.
  const figures = async () => {
    const { 上月完成, 今日完成 } = await ask(sun, 'report/getTaskList', { teamId })
    const [{ 按时完成, 延期完成 }] = await ask(lin, 'report/getTaskOwnList', { teamId, projectId })
    return [上月完成, 今日完成, 按时完成, 延期完成]
  }
  // Team-wide figures are compared with these starting values, because earlier tests have finished
  // tasks too.
  const [before, todays] = await figures()
  sentMessages.length = 0
  await ask(zhou, 'task/setFinish', { taskId })
  // Moves the finish to the last second of the due day, which must still count as in time.
  await testServer.db
    .update(projectTask)
    .set({ finishedAt: `${lastMonth} 23:59:59` })
    .where(eq(projectTask.taskId, taskId))
  await ask(zhou, 'task/setFinish', { taskId })
  // Finishing again kept the stored day: one more for last month, none for today, and one in time.
  // Had the second step set a new day, the task would count for today and as late.
  expect(await figures()).toEqual([before + 1, todays, 1, 0])
  await ask(sun, 'task/setUnFinish', { taskId })
  // Reopening the task takes it out of the figures for last month and for finishing in time.
  expect(await figures()).toEqual([before, todays, 0, 0])
  await ask(sun, 'task/setFinish', { taskId })
  // After reopening, finishing counts as new: it falls on today, long after the due date, and so
  // is late.
  expect(await figures()).toEqual([before, todays + 1, 0, 1])
  // The project's owner was notified once, and not of their own steps.
  expect(sentMessages.map(({ to, text }) => to + text.split('\n')[0])).toEqual([
    '孙芒种周白露完成了任务“上月的事的任务”',
  ])
})

test('lists show the number of tasks of each project and the latest comment on each task', async () => {
  const { projectId, divisionId, taskId } = await start('清单里的项目')
  await ask(sun, 'task/create', { projectId, divisionId, taskName: '还没做' })
  await ask(sun, 'task/setFinish', { taskId })
  await ask(zhou, 'reply/create', { taskId, detail: '先说一句' })
  await ask(zhou, 'reply/create', { taskId, detail: '干得好' })
  const { list } = await ask(zhou, 'project/getList', { teamId, keyword: '清单里的' })
  // Two tasks, one of them finished, as the project's list counts them.
  expect(list).toMatchObject([{ projectId, taskQty: 2, taskFinishQty: 1 }])
  const own = (await ask(sun, 'task/getMyOwnList', { teamId, rows: 100 })).list
  // Of the two comments, only the later one is shown.
  expect(own.find((task: { taskId: string }) => task.taskId === taskId).lastReplyDetail).toBe('干得好')
  // At least one open task must come first, then at least one finished one, and no open task may
  // follow a finished one.
  expect(own.map(({ ifFinish }: { ifFinish: string }) => ifFinish).join('')).toMatch(/^N+Y+$/)
  // Builds a key whose order as text is the expected one: N sorts before Y, dates sort by day, and
  // "later" sorts after the digits of a date, so tasks without a due date come last in their
  // group. toSorted returns a new array, so the order received stays as it was for the comparison.
  const order = own.map((task: Record<string, string>) => `${task.ifFinish} ${task.dueDate || 'later'}`)
  expect(order, 'open tasks first, the most urgent on top').toEqual(order.toSorted())
})
