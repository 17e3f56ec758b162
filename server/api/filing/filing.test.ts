/*
 * Runs the filing endpoints against a sample team and checks who may see, change, move and share
 * files. `call` returns the plain reply, so a test can examine a refusal, while `ask` throws
 * unless the call succeeds; the other helpers build on these two. The tests share one team and
 * database, so each makes its own top-level folders, and those that stop the clock or switch off a
 * member or the team undo this before they go on.
 */
import { and, eq } from 'drizzle-orm'
import { strFromU8, unzipSync } from 'fflate'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { sentMessages } from '../../external/standIns'
import { openSampleTeam, type Caller } from '../../testing/server'
import { settings } from '../../settings'
import { cabinetLink } from '../../tables/filing'
import { team, teamMember } from '../../tables/teams'

const { testServer, lin, zhao, sun, zhou, wu, teamId } = await openSampleTeam('filing')

/**
 * A `teamId` in the body would replace the sample team's, because the body is spread last.
 */
const call = (caller: Caller, path: string, body: object = {}) => caller(`/filing/${path}`, { teamId, ...body })

/** Calls an endpoint, and throws if it refuses. */
async function ask(caller: Caller, path: string, body: object = {}) {
  const { state, msg, obj } = await call(caller, path, body)
  if (state !== 'success') throw new Error(`${path}: ${state} ${msg}`)
  return obj
}

const namesIn = async (caller: Caller, folderId: string) =>
  (await ask(caller, 'manage/getFolderFileList', { folderId })).list.map(
    ({ fileName }: { fileName: string }) => fileName,
  )

/**
 * The fields of `root` override the defaults. `addRoot(wu)` makes a personal folder through the
 * default parameter, but `addRoot(zhao, { readerIds: 'all' })` makes a shared one, as the object
 * replaces that default as a whole.
 */
const addRoot = async (caller: Caller, root: object = { rootType: 'personal' }): Promise<string> =>
  (await ask(caller, 'root/create', { rootName: '图纸', rootType: 'share', ...root })).rootId
const addFolder = async (caller: Caller, pFolderId: string, folderName: string): Promise<string> =>
  (await ask(caller, 'folder/create', { pFolderId, folderName })).folderId

const secret = '秘密图纸'

/** Uploads a file as the app does, and puts it into the folder. */
async function upload(caller: Caller, folderId: string, fileName = `${secret}.txt`, content = 'abc') {
  // `content.length` counts characters, which equals the size in bytes only for ASCII. The
  // contents used in these tests keep to that.
  const signed = { teamId, fileName, ownName: fileName, fileSize: content.length }
  const { obj } = await caller('/ossUpload/getSignature', signed)
  // The form carries the signed policy, and its key joins the team's id and the new file's id.
  // Storing the content this way doesn't put it into a folder yet.
  const form = new FormData()
  const fields = { key: `${teamId}/${obj.fileId}`, policy: obj.policyBase64, signature: obj.signature }
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  form.append('file', new Blob([content]))
  const { status } = await testServer.server.request('/files', { method: 'POST', body: form })
  expect(status).toBe(200)
  // Uses `call` rather than `ask`, so tests can expect a refusal here. The id is returned even
  // then.
  const reply = await call(caller, 'file/create', { folderId, fileId: obj.fileId, fileName })
  return { ...reply, fileId: obj.fileId as string }
}

/** Tries every endpoint that could reveal or change a file. */
async function tryAll(caller: Caller, rootId: string, fileId: string) {
  // The target belongs to the caller, so a refused move can only be due to the file and not to the
  // target.
  const target = await addRoot(caller, { rootType: 'personal' })
  const calls: [string, object][] = [
    ['file/getInfo', { fileId }],
    ['file/addLog', { fileId, actType: '查看' }],
    ['file/getLog', { fileId }],
    ['favor/create', { fileId }],
    ['sharelink/create', { fileId }],
    ['file/updateFolder', { fileId, folderId: target }],
    ['file/updateName', { fileId, fileName: '改.txt' }],
    ['file/delete', { fileId }],
    ['root/updateRootName', { rootId, rootName: '改' }],
    ['root/delete', { rootId }],
  ]
  // A set merges equal answers: a lone `noPermit` at the end proves that all ten calls were
  // refused, and one success among them would show up as a second state.
  const states = new Set<string>()
  for (const [path, body] of calls) states.add((await call(caller, path, body)).state)
  const lists: [string, object][] = [
    ['manage/getFolderFileList', { folderId: rootId }],
    ['file/getList', { rootType: 'share', keyword: secret }],
    ['file/getList', { rootType: 'personal', keyword: secret }],
    ['favor/getList', {}],
  ]
  const replies = []
  for (const [path, body] of lists) replies.push(await call(caller, path, body))
  // Lists may answer with success and simply leave the file out, so the replies are searched for
  // its id instead of comparing their states.
  return { states: [...states], sees: JSON.stringify(replies).includes(fileId) }
}

test('a personal file is for its owner alone, whatever the role of others', async () => {
  const rootId = await addRoot(sun, { rootType: 'personal' })
  const { fileId } = await upload(sun, rootId)
  for (const other of [lin, zhao, zhou]) {
    expect(await tryAll(other, rootId, fileId)).toEqual({ states: ['noPermit'], sees: false })
    // The content itself is accepted, as `upload` expects status 200 for it; the refusal comes
    // when the file is put into the folder.
    expect((await upload(other, rootId)).state).toBe('noPermit')
  }
  // Also shows that none of the attempted renames, moves and deletions had an effect.
  expect(await namesIn(sun, rootId)).toEqual([`${secret}.txt`])
})

test('the right to upload doesn’t include reading, and the right to read doesn’t include uploading', async () => {
  // `wu` may only read, `zhou` may only upload, and `sun` may do neither.
  const rootId = await addRoot(zhao, { readerIds: wu.userId, editorIds: zhou.userId })
  expect((await upload(wu, rootId)).state).toBe('noPermit')
  const { fileId } = await upload(zhou, rootId)
  // `zhou` uploaded this file and still can't open, rename or delete it, since all of that needs
  // the right to read as well.
  expect(await tryAll(zhou, rootId, fileId)).toEqual({ states: ['noPermit'], sees: false })
  expect(await tryAll(sun, rootId, fileId)).toEqual({ states: ['noPermit'], sees: false })
  const shared = async (caller: Caller) =>
    (await ask(caller, 'manage/getShareRootList')).list.some((root: { rootId: string }) => root.rootId === rootId)
  // Either right is enough to see the top-level folder in the list, so `zhou` finds the place for
  // uploads.
  expect([await shared(zhou), await shared(wu), await shared(sun)]).toEqual([true, true, false])

  const { permitFile } = await ask(wu, 'file/getInfo', { fileId })
  expect(permitFile).toBe('N')
  expect((await call(wu, 'file/delete', { fileId })).state).toBe('noPermit')
  // Without the right to read, the file disappears from the favourites.
  await ask(wu, 'favor/create', { fileId })
  expect((await ask(wu, 'favor/getList')).list).toHaveLength(1)
  // Swaps the rights: nobody is named as a reader any more, and everyone may upload.
  await ask(lin, 'root/updatePermit', { rootId, rootName: '图纸', readerIds: '', editorIds: 'all' })
  expect((await ask(wu, 'favor/getList')).list).toHaveLength(0)

  // Without the right to upload, members can't even delete their own files.
  const { fileId: own } = await upload(wu, rootId)
  // Swaps them back the other way, so `wu` can read the file just uploaded but has lost the right
  // to change it.
  await ask(lin, 'root/updatePermit', { rootId, rootName: '图纸', readerIds: 'all', editorIds: '' })
  expect((await call(wu, 'file/delete', { fileId: own })).state).toBe('noPermit')
  // The file is in a personal folder of `wu`, who may edit it there, so the refusal comes from the
  // missing right to upload to the target.
  const { fileId: personal } = await upload(wu, await addRoot(wu))
  expect((await call(wu, 'file/updateFolder', { fileId: personal, folderId: rootId })).state).toBe('noPermit')
})

test('folders move with all that is in them, and never below themselves', async () => {
  const from = await addRoot(sun, { rootType: 'personal' })
  const to = await addRoot(zhao, { readerIds: 'all', editorIds: 'all' })
  const outer = await addFolder(sun, from, '外')
  const inner = await addFolder(sun, outer, '里')
  const { fileId } = await upload(sun, inner)
  // Tries the folder itself and a folder below it, since either would cut the tree off from its
  // top-level folder.
  for (const pFolderId of [outer, inner]) {
    expect((await call(sun, 'folder/updatePFolder', { folderId: outer, pFolderId })).msg).toMatch('不能移动')
  }
  await ask(sun, 'folder/updatePFolder', { folderId: outer, pFolderId: to })
  // The file lies two folders down. That it reports the new `rootId`, and that `zhou` can read it,
  // shows that the move reached everything in the tree.
  expect(await ask(zhou, 'file/getInfo', { fileId })).toMatchObject({ rootId: to })

  // From here on the tree contains a file of `zhou`, which the refusals below depend on.
  await upload(zhou, inner, '周白露.txt')
  const search = async (keyword: string) =>
    (await ask(zhou, 'file/getList', { folderId: outer, rootType: 'share', keyword })).list.length
  // The search finds files in subfolders, but not the subfolders themselves.
  expect([await search('周白露'), await search('里')]).toEqual([1, 0])
  for (const [path, body] of [
    ['folder/delete', {}],
    ['folder/updatePFolder', { pFolderId: from }],
  ] as const) {
    // `sun` created the folder but doesn't manage the top-level folder it is now in, so the file
    // of `zhou` blocks both calls.
    expect((await call(sun, path, { folderId: outer, ...body })).msg).toMatch('其他成员的文件')
  }

  const fileName = '改名.txt'
  await ask(sun, 'file/updateName', { fileId, fileName })
  // The address is fetched after the rename, and the header below must carry the new name,
  // percent-encoded because it isn't ASCII.
  const { fileUrl } = await ask(sun, 'file/getInfo', { fileId })
  const open = async () => (await testServer.server.request(fileUrl)).status
  expect(await open()).toBe(200)
  const { headers } = await testServer.server.request(fileUrl)
  expect(headers.get('content-disposition')).toBe(`inline; filename*=UTF-8''${encodeURIComponent(fileName)}`)
  // `zhao` owns the top-level folder and may delete the tree although others have files in it. The
  // address that worked before must then stop working.
  await ask(zhao, 'folder/delete', { folderId: outer })
  expect(await open()).toBe(404)
  expect(await namesIn(zhao, to)).toEqual([])
  expect((await call(sun, 'file/getInfo', { fileId })).msg).toMatch('已被删除')
})

test('only the caller’s own files move from a shared folder to a personal one', async () => {
  const shared = await addRoot(zhao, { readerIds: 'all', editorIds: 'all' })
  const personal = await addRoot(zhao)
  const moveFile = async (fileId: string, folderId = personal) =>
    (await call(zhao, 'file/updateFolder', { fileId, folderId })).msg
  const moveFolder = async (folderId: string, pFolderId = personal) =>
    (await call(zhao, 'folder/updatePFolder', { folderId, pFolderId })).msg
  const refusal = '其他成员的文件不能移到个人文件夹'

  const ofSun = await upload(sun, shared, '芒种.txt')
  const ofZhao = await upload(zhao, shared, '立春.txt')
  // Both files are in the same folder and `zhao` manages it, so only the uploader makes the
  // difference.
  expect([await moveFile(ofSun.fileId), await moveFile(ofZhao.fileId)]).toEqual([refusal, '移动成功'])
  expect([await namesIn(sun, shared), await namesIn(zhao, personal)]).toEqual([['芒种.txt'], ['立春.txt']])

  // The files count, whoever has created the folders around them.
  const outer = await addFolder(zhao, shared, '外')
  // Nests three folders, with the file of `sun` in the lowest, so that a check of the direct
  // contents alone would miss it.
  const inner = await addFolder(zhao, await addFolder(zhao, outer, '中'), '里')
  await upload(sun, inner)
  // The opposite case: `sun` made the folder, but the only file in it belongs to `zhao`, so it may
  // move.
  const createdBySun = await addFolder(sun, shared, '芒种建的')
  await upload(zhao, createdBySun)
  expect([await moveFolder(outer), await moveFolder(createdBySun)]).toEqual([refusal, '移动成功'])
  expect(await namesIn(sun, inner)).toEqual([`${secret}.txt`])

  // The same folder and file that were refused above may move to another shared folder: the rule
  // concerns personal targets only.
  const otherShared = await addRoot(zhao, { readerIds: 'all' })
  expect([await moveFolder(outer, otherShared), await moveFile(ofSun.fileId, otherShared)]).toEqual([
    '移动成功',
    '移动成功',
  ])
})

test('members can put only their own uploads into the cabinet, and a repeated call adds nothing', async () => {
  const [own, other] = [await addRoot(sun, { rootType: 'personal' }), await addRoot(zhou, { rootType: 'personal' })]
  const { fileId } = await upload(sun, own)
  const file = { fileId, fileName: '拿来.txt' }
  // `zhou` knows the id and owns the target folder, but hasn't uploaded the file.
  expect((await call(zhou, 'file/create', { ...file, folderId: other })).state).toBe('error')
  await ask(sun, 'file/create', { ...file, folderId: own })
  // The repeated call succeeded with another name, yet the first name stays, because the insert
  // does nothing on a conflict.
  expect(await namesIn(sun, own)).toEqual([`${secret}.txt`])
})

test('a backup of the team reveals no personal files', async () => {
  const { fileId: personal } = await upload(sun, await addRoot(sun, { rootType: 'personal' }))
  const { fileId: shared } = await upload(sun, await addRoot(sun, { readerIds: 'all' }))
  // Leaves the id of the personal file in the favourites, the links and the access log, so the
  // backup has several tables through which it could slip out.
  await ask(sun, 'favor/create', { fileId: personal })
  await ask(sun, 'sharelink/create', { fileId: personal })
  await sun('/center/userAccessLog/create', { teamId, projectId: 'filing', recId: personal, page: 'filing/log/main' })
  expect((await lin('/center/backup/create', { teamId })).state).toBe('success')
  const folder = join(settings.dataFolder, 'backups', teamId)
  const tables = Object.values(unzipSync(readFileSync(join(folder, readdirSync(folder)[0]!)))).map((table) =>
    strFromU8(table),
  )
  // Finding the shared file's id proves that the search works; without it, the absence of the
  // other id would mean little.
  expect([tables.join().includes(shared), tables.join().includes(personal)]).toEqual([true, false])
})

const open = async (linkId: string, password?: string) => {
  const body = password === undefined ? undefined : new URLSearchParams({ password })
  // Without a password the page is fetched by GET; with one, the password is posted as a form.
  const page = await testServer.server.request(`/shared?linkId=${linkId}`, { method: body ? 'POST' : 'GET', body })
  // A body can be read only once, hence the clone. The address stays undefined if the page offers
  // no file, and `&amp;` is turned back into `&` because the address comes from HTML.
  const address = /href="(\/shared\/file[^"]*)"/.exec(await page.clone().text())?.[1]?.replaceAll('&amp;', '&')
  return { status: page.status, text: await page.text(), address }
}

test('a link opens the file for anybody, as long as the member who shared it may read it', async () => {
  const rootId = await addRoot(zhao, { readerIds: sun.userId, editorIds: 'all' })
  const { fileId } = await upload(zhao, rootId, '<b>页面</b>.html', '<script>alert(1)</script>')
  // `sun` shares a file that `zhao` uploaded, so the link depends on the right of `sun` to read
  // it.
  const { linkId } = await ask(sun, 'sharelink/create', { fileId })
  const { text, address } = await open(linkId)
  // The file name contains tags, which must be escaped on the page.
  expect(text).not.toContain('<b>页面')
  expect(text).not.toContain(fileId)
  // If a link has no password, the server ignores a password that is sent.
  expect((await open(linkId, 'k3x9')).address).toBeTruthy()

  const download = () => testServer.server.request(address!)
  const file = await download()
  expect(await file.text()).toContain('alert')
  // Sent as an attachment of a neutral type, the HTML file is downloaded and its script doesn't
  // run in the browser.
  expect(file.headers.get('content-type')).toBe('application/octet-stream')
  expect(file.headers.get('content-disposition')).toMatch(/^attachment/)
  const entries = await ask(zhao, 'file/getLog', { fileId })
  expect(entries.list[0]).toMatchObject({ actUserName: '访客' })

  const permit = (readerIds: string) => ask(zhao, 'root/updatePermit', { rootId, rootName: '图纸', readerIds })
  await permit('')
  // The page and the address handed out earlier both fail, so the right is checked again at every
  // download and not just when the link is opened.
  expect([(await open(linkId)).status, (await download()).status]).toEqual([404, 404])
  await permit(sun.userId)
  // The old address works again, which shows that the 404 came from the missing right and not from
  // an expired signature.
  expect((await download()).status).toBe(200)
  const setMember = (ifValue: 'Y' | 'N') =>
    testServer.db
      .update(teamMember)
      .set({ ifValue })
      .where(and(eq(teamMember.teamId, teamId), eq(teamMember.userId, sun.userId)))
  await setMember('N')
  expect([(await open(linkId)).status, (await download()).status], 'the link of a former member').toEqual([404, 404])
  await setMember('Y')
  await testServer.db.update(team).set({ ifValue: 'N' }).where(eq(team.teamId, teamId))
  const lasting = await testServer.server.request(`/files/${teamId}/${fileId}`)
  expect([(await download()).status, lasting.status]).toEqual([404, 404])
  // Restored before the deletion, so that the last 404s are due to the deleted file and not to the
  // team.
  await testServer.db.update(team).set({ ifValue: 'Y' }).where(eq(team.teamId, teamId))
  await ask(zhao, 'file/delete', { fileId })
  expect([(await open(linkId)).status, (await download()).status]).toEqual([404, 404])
})

test('films and recordings can be fetched in parts for hours, other files only for minutes', async () => {
  const rootId = await addRoot(sun, { rootType: 'personal' })
  const openLater = async (fileName: string, hours: number) => {
    const { fileId } = await upload(sun, rootId, fileName, '0123456789')
    const { address } = await open((await ask(sun, 'sharelink/create', { fileId })).linkId)
    // Fakes `Date` alone, so real timers keep running and the request can finish. 4 hours add
    // 14,400,000 ms; 0.2 hours are 12 minutes.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + hours * 3_600_000 })
    const part = await testServer.server.request(address!, { headers: { range: 'bytes=4-6' } })
    vi.useRealTimers()
    // Byte 4 to 6 of the ten digits is `456`. The body is read only for a partial answer;
    // otherwise the second value is false.
    return [part.status, part.status === 206 && (await part.text())]
  }
  expect(await openLater('开业.mp4', 4)).toEqual([206, '456'])
  expect(await openLater('会议.mp3', 4)).toEqual([206, '456'])
  // Even for films the address runs out: 13 hours later the server redirects, as it does for the
  // PDF after 12 minutes.
  expect(await openLater('开业.mp4', 13)).toEqual([302, false])
  expect(await openLater('合同.pdf', 0.2)).toEqual([302, false])
})

test('a link’s password is required, stored unreadably, and can’t be guessed by many tries', async () => {
  const { fileId } = await upload(sun, await addRoot(sun, { rootType: 'personal' }))
  const { linkId, password } = await ask(sun, 'sharelink/create', { fileId, password: 'k3x9' })
  expect(password).toBe('k3x9')
  expect(JSON.stringify(await testServer.db.select().from(cabinetLink))).not.toContain('k3x9')
  // Without the password the page still opens, but shows neither an address nor the file name,
  // which contains `secret`.
  const closed = await open(linkId)
  expect([closed.status, closed.address, closed.text.includes(secret)]).toEqual([200, undefined, false])

  // Claims to send a form but has no boundary between parts, so the body can't be read as one. The
  // short body is refused with 403, the one of 20,000 characters with 413 for its size.
  const send = (body: string) =>
    testServer.server.request(`/shared?linkId=${linkId}`, {
      method: 'POST',
      body,
      headers: { 'content-type': 'multipart/form-data', 'content-length': String(body.length) },
    })
  expect([(await send('no form')).status, (await send('a'.repeat(20_000))).status]).toEqual([403, 413])

  // Spaces around the password are ignored, as people may copy them along with it.
  const right = await open(linkId, ' k3x9 ')
  expect((await testServer.server.request(right.address!)).status).toBe(200)
  const changed = right.address!.replace(/signature=./, 'signature=x')
  expect((await testServer.server.request(changed)).status).toBe(302)

  // Stops the clock: the first lockout lasts one second, which could pass during the test.
  vi.useFakeTimers({ toFake: ['Date'] })
  // Sends 20 wrong passwords at once. Exactly five are told that the password is wrong, so tries
  // that arrive together are counted too.
  const tries = await Promise.all(Array.from({ length: 20 }, (_, index) => open(linkId, `aaa${index}`)))
  expect(tries.filter(({ text }) => text.includes('密码不正确'))).toHaveLength(5)
  // During the lockout even the right password is turned away.
  expect((await open(linkId, 'k3x9')).text).toContain('尝试次数过多')
  vi.useRealTimers()
})

test('several uploads into a folder notify people once, and never of their own', async () => {
  const root = { readerIds: wu.userId, editorIds: 'all' }
  const rootId = await addRoot(zhao, { ...root, noticeAfterUpload: 'all' })
  // Empties the shared list in place, since earlier tests may have caused messages.
  sentMessages.length = 0
  // The second upload by `sun` falls within five minutes of the first and stays silent; the one by
  // `wu` sends a notice, as the limit applies per uploader.
  for (const uploader of [sun, sun, wu]) await upload(uploader, rootId)
  const ownerHears = await addRoot(sun, { ...root, noticeAfterUpload: 'owner' })
  for (const uploader of [sun, wu]) await upload(uploader, ownerHears)
  // Sorts the recipients so that their order doesn't matter, and keeps the first line of each
  // text.
  const heard = sentMessages.map(({ to, text }) => [to.split('、').sort().join(), text.split('\n')[0]])
  // The list holds the newest message first, so it is reversed to compare in the order of sending.
  // The upload by `sun` into the folder with `owner` is missing, as `sun` is that owner.
  expect(heard.reverse()).toEqual([
    ['吴霜降,林小满,赵立春', '孙芒种上传了文件到“图纸”'],
    // Nobody is notified of their own upload.
    ['林小满,赵立春', '吴霜降上传了文件到“图纸”'],
    ['孙芒种', '吴霜降上传了文件到“图纸”'],
  ])
})
