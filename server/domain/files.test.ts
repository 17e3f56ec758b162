/*
 * Checks the whole life of an uploaded file against a running test server and its real data
 * folder. A member first asks for a signature, then posts a form that carries the signed fields
 * and the content, and afterwards the file is served at the address that came with the signature.
 * Later tests follow what happens once records, texts or comments stop using a file, and when it
 * leaves the disk. The server, its database and its folders are shared by all tests here, so files
 * of earlier tests are still present in later ones.
 */
import { and, eq, inArray, isNotNull, sql } from 'drizzle-orm'
import { readdirSync, utimesSync, writeFileSync } from 'node:fs'
import fs, { open, type FileHandle } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import sharp from 'sharp'
import { describe, expect, test, vi } from 'vitest'
import { settings } from '../settings'
import { cashRecord } from '../tables/cash'
import { comment } from '../tables/comments'
import { storedFile } from '../tables/files'
import { openTestServer, teamIdOfProduct } from '../testing/server'
import { removeIncompleteUploads } from '../external/diskStorage'
import { deleteUnusedFiles } from './files'
import { recountTotals } from '../database/runningTotals'

const server = await openTestServer()
const lin = await server.signIn('lin')
const cashTeam = await teamIdOfProduct(lin, 'cash')

/**
 * The size is counted in bytes, not characters, because that is what the upload is measured by:
 * `中` counts as 3.
 */
const sign = (fileName: string, content: Uint8Array | string, teamId = cashTeam, ownName?: string) =>
  lin('/ossUpload/getSignature', { teamId, fileName, ownName, fileSize: Buffer.byteLength(content) })

type Signed = Awaited<ReturnType<typeof sign>>['obj']

/**
 * Builds the form for an upload from a signature. `changed` is spread last, so a test can replace
 * any single field. The key names the cash team, so a file signed for another team needs its own
 * `key`.
 */
function formOf(signed: Signed, content: Uint8Array | string, changed: Record<string, string> = {}) {
  const form = new FormData()
  const fields = {
    name: signed.fileId,
    key: `${cashTeam}/${signed.fileId}`,
    policy: signed.policyBase64,
    OSSAccessKeyId: signed.accessId,
    signature: signed.signature,
    success_action_status: '200',
    ...changed,
  }
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  // The file goes last, so a form that loses its end still has the fields that describe the file.
  form.append('file', new Blob([content as BlobPart]))
  return form
}

/**
 * `duplex` is required for a request whose body is a stream. A stream also needs its content type
 * passed in, whereas a `FormData` body brings its own, including the boundary.
 */
const post = async (body: BodyInit, headers?: HeadersInit) =>
  (await server.server.request('/files', { method: 'POST', body, headers, duplex: 'half' } as RequestInit)).status

/**
 * Signs and sends a file in one go. The status is checked here, so a failed upload shows up at
 * once and not as a puzzling error in the test that uses the file.
 */
async function upload(fileName: string, content: Uint8Array | string, ownName?: string) {
  const { obj } = await sign(fileName, content, cashTeam, ownName)
  expect(await post(formOf(obj, content))).toBe(200)
  return obj
}

test('an uploaded picture is served whole, in part and as a thumbnail', async () => {
  const picture = await sharp({ create: { width: 900, height: 600, channels: 3, background: 'teal' } })
    .jpeg()
    .toBuffer()
  const { fileUrl, fileType } = await upload('IMG_0001.JPG', picture)
  expect(fileType).toBe('.jpg')
  expect(fileUrl).toMatch(/\/[0-9a-f]{32}\.jpg$/)
  const whole = await server.server.request(fileUrl)
  expect(whole.headers.get('content-type')).toBe('image/jpeg')
  expect(Buffer.from(await whole.arrayBuffer()).equals(picture)).toBe(true)
  // Both ends of a range are included, so `0-9` asks for 10 bytes.
  const part = await server.server.request(fileUrl, { headers: { range: 'bytes=0-9' } })
  expect([part.status, (await part.arrayBuffer()).byteLength]).toEqual([206, 10])
  const onDisk = () => readdirSync(join(settings.dataFolder, 'files', cashTeam)).join()
  // This has to come before the request that really makes the thumbnail, since that one leaves a
  // file on the disk. The check looks at the whole folder of the team, so no earlier test may ask
  // for a thumbnail either.
  await server.server.request(`${fileUrl}@!wh200`, { signal: AbortSignal.abort() })
  // No thumbnail is made for a client that has disconnected.
  expect(onDisk()).not.toContain('@!wh200')
  const small = await server.server.request(`${fileUrl}@!wh200`)
  // The height shrinks from 600 to 200, and the width by the same factor, from 900 to 300.
  expect(await sharp(await small.arrayBuffer()).metadata()).toMatchObject({ width: 300, height: 200 })
  expect(onDisk()).toContain('@!wh200')
})

test.each([
  ['a photo that lacks its end', { format: 'jpeg', isDrawn: true }],
  ['an interlaced picture that can’t be read', { format: 'png', isDrawn: false }],
] as const)('a damaged picture is drawn only once: %s', async (_damage, { format, isDrawn }) => {
  const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const
  const whole = await sharp({ create: { width: 900, height: 600, channels: 3, background: 'teal', noise } })
    .toFormat(format, { progressive: true })
    .toBuffer()
  // The first half still contains the header with the picture's dimensions; what is missing is the
  // rest of the image data.
  const damaged = whole.subarray(0, whole.length / 2)
  const { fileId, fileUrl } = await upload(`a.${format}`, damaged)
  const small = Buffer.from(await (await server.server.request(`${fileUrl}@!wh200`)).arrayBuffer())
  expect(small.equals(damaged)).toBe(!isDrawn)
  if (isDrawn) expect(await sharp(small).metadata()).toMatchObject({ width: 300, height: 200 })
  // Even if nothing could be drawn and the reply was the damaged original, a file under the
  // thumbnail's name remains.
  expect(readdirSync(join(settings.dataFolder, 'files', cashTeam))).toContain(`${fileId}@!wh200`)
})

test('no thumbnail is made of a tiny file that claims to be a huge picture', async () => {
  const gif = await sharp({ create: { width: 1, height: 1, channels: 3, background: 'teal' } })
    .gif()
    .toBuffer()
  const frame = gif.indexOf(',')
  // Overwrites width and height in both places where a GIF states them: in the header at bytes 6
  // and 8, and in the description of the frame, which begins with a comma. The file then claims
  // 16,000 × 16,000, or 256 million pixels, though it holds a single one.
  for (const at of [6, 8, frame + 5, frame + 7]) gif.writeUInt16LE(16_000, at)
  const { fileUrl } = await upload('huge.gif', gif)
  const small = await server.server.request(`${fileUrl}@!wh200`)
  expect(Buffer.from(await small.arrayBuffer()).equals(gif)).toBe(true)
})

const script = '<script>alert(1)</script>'

// The last column is the expected `content-disposition`, with `null` for no such header. Types
// that could run as a page are sent as downloads of a neutral type. The others keep their own
// type, and `nosniff` keeps browsers from treating their content as a page.
test.each([
  ['page.html', 'application/octet-stream', 'attachment'],
  ['drawing.svg', 'application/octet-stream', 'attachment'],
  ['noending', 'application/octet-stream', 'attachment'],
  ['fake.jpg', 'image/jpeg', null],
  ['notes.txt', 'text/plain; charset=utf-8', null],
])('a script in %s does not run', async (name, type, disposition) => {
  const { fileUrl } = await upload(name, script)
  // The thumbnail's address must give the same headers, also for files that are no pictures and
  // for one that merely has the name of a picture.
  for (const address of [fileUrl, `${fileUrl}@!wh200`]) {
    const { headers, status } = await server.server.request(address)
    expect(status).toBe(200)
    expect(headers.get('x-content-type-options')).toBe('nosniff')
    expect(headers.get('content-type')).toBe(type)
    expect(headers.get('content-disposition')).toBe(disposition)
  }
})

// The third text has 90,000 bytes, three per character, so a check of only its beginning can end
// inside a character, which must not count as an error. For the last one the header may say UTF-8,
// because browsers give a byte order mark precedence over the header.
test.each([
  ['GB18030', Buffer.from('d6d0cec4', 'hex'), 'gb18030'],
  ['GB18030, with an end that could be half a character in UTF-8', Buffer.from('41e5ad', 'hex'), 'gb18030'],
  ['UTF-8, with a character on the border of the part that is checked', '中'.repeat(30_000), 'utf-8'],
  ['UTF-16 with a byte order mark', Buffer.from('\ufeff中文', 'utf16le'), 'utf-8'],
])('browsers are told the encoding of a text: %s', async (_encoding, content, charset) => {
  const { headers } = await server.server.request((await upload('a.txt', content)).fileUrl)
  expect(headers.get('content-type')).toBe(`text/plain; charset=${charset}`)
})

test('attached documents are saved under their names, and PDFs still open in the browser', async () => {
  // Only the third file gets a name of its own when it is signed for. That name wins over the one
  // in the record below, which gives all three files the same name apart from their endings.
  const files = [await upload('a.docx', 'a'), await upload('b.pdf', 'b'), await upload('c.docx', 'c', '合"同\n/1.docx')]
  const fileList = files.map(({ fileId, fileType }) => ({ fileId, fileName: `放假(1)${fileType}` }))
  await lin('/cash/rec/create', { teamId: cashTeam, inOut: 'in', amount: '1', recDate: '2026-01-31', fileList })
  const nameOf = async ({ fileUrl }: Signed) =>
    (await server.server.request(fileUrl)).headers.get('content-disposition')
  // Brackets are encoded as well, since `filename*` doesn't allow them as they are, although
  // `encodeURIComponent` would leave them alone. The quotation mark, line break and slash must not
  // appear unencoded either.
  expect(await Promise.all(files.map(nameOf))).toEqual([
    "attachment; filename*=UTF-8''%E6%94%BE%E5%81%87%281%29.docx",
    "inline; filename*=UTF-8''%E6%94%BE%E5%81%87%281%29.pdf",
    "attachment; filename*=UTF-8''%E5%90%88%22%E5%90%8C%0A%2F1.docx",
  ])
})

test('only the file that was signed for is stored, and it can’t be replaced afterwards', async () => {
  const { obj } = await sign('a.txt', 'right')
  const policy = JSON.parse(Buffer.from(obj.policyBase64, 'base64').toString())
  // Raises the size limit in the policy but keeps the old signature, which no longer matches the
  // changed text.
  policy.conditions[1] = ['content-length-range', 0, 1e9]
  const widened = Buffer.from(JSON.stringify(policy)).toString('base64')
  const refused = [
    formOf(obj, 'right', { policy: widened }),
    formOf(obj, 'right', { signature: 'x' }),
    formOf(obj, 'right', { key: `${cashTeam}/../../settings.env` }),
    formOf(obj, 'longer than signed'),
    formOf(obj, ''),
  ]
  // A changed policy, signature or key gives 403. The last two forms are signed correctly, but
  // their content is too long or empty, which gives 400.
  expect(await Promise.all(refused.map((form) => post(form)))).toEqual([403, 403, 403, 400, 400])
  expect((await server.server.request(obj.fileUrl)).status).toBe(404)
  expect(await post('no form at all', { 'content-type': 'text/plain' })).toBe(400)

  expect(await post(formOf(obj, 'right'))).toBe(200)
  // `wrong` is as long as `right`, so its size gives no reason to refuse it. The reply is a
  // success, as for any repeated upload, but the first content stays.
  expect(await post(formOf(obj, 'wrong'))).toBe(200)
  expect(await (await server.server.request(obj.fileUrl)).text()).toBe('right')
})

test('a file whose size wasn’t sent can have up to 2 MB, and records show its real size', async () => {
  const { obj } = await lin('/ossUpload/getSignature', { teamId: cashTeam, fileName: '签名.png' })
  // The limit is 2,000,000 bytes, so one byte more is refused, as is an empty file.
  expect(await Promise.all(['', 'x'.repeat(2_000_001)].map((content) => post(formOf(obj, content))))).toEqual([
    400, 400,
  ])
  expect(await post(formOf(obj, 'drawn'))).toBe(200)
  const record = { teamId: cashTeam, inOut: 'in', amount: '1', recDate: '2026-01-31', fileList: [obj] }
  const { recId } = (await lin('/cash/rec/create', record)).obj
  expect((await lin('/cash/rec/getInfo', { recId })).obj.fileList).toMatchObject([{ fileSize: 5 }])
})

test('an upload is refused if its signature has expired', async () => {
  const { obj } = await sign('a.txt', 'late')
  const now = Date.now
  // Moves the clock two hours ahead after signing. `finally` puts it back even if the request
  // fails, because later tests share it.
  Date.now = () => now() + 2 * 3_600_000
  const status = await post(formOf(obj, 'late')).finally(() => (Date.now = now))
  expect(status).toBe(403)
})

test('an upload that breaks off leaves nothing behind', async () => {
  const { obj } = await sign('a.txt', 'x'.repeat(100_000))
  const request = new Request('http://localhost/files', { method: 'POST', body: formOf(obj, 'x'.repeat(100_000)) })
  const bytes = new Uint8Array(await request.arrayBuffer())
  const broken = new ReadableStream({
    start: (stream) => stream.enqueue(bytes.slice(0, 60_000)),
    // `pull` runs only once the first chunk has been taken. The order matters: an error discards
    // chunks that are still queued, and the server would then have received nothing.
    pull: (stream) => stream.error(new Error('connection lost')),
  })
  expect(await post(broken, { 'content-type': request.headers.get('content-type')! })).toBe(400)
  expect(readdirSync(join(settings.dataFolder, 'files'), { recursive: true }).join()).not.toContain(obj.fileId)
})

// Needs no `expect` for a crash: an unhandled error, which would end the server, fails the whole test run.
test.each(['/files', '/center/login/getWays'])(
  'a form sent to %s that breaks off in the middle of its file does not crash the server',
  async (path) => {
    const headers = { 'content-type': 'multipart/form-data; boundary=b' }
    // The closing boundary is missing, so the form ends in the middle of its file.
    const body = '--b\r\nContent-Disposition: form-data; name="file"; filename="a"\r\n\r\nhalf'
    const reply = await server.server.request(path, { method: 'POST', headers, body })
    expect(await reply.text()).not.toContain('success')
    // An error may be raised only after the reply. Waiting for one turn of the event loop lets it
    // surface while this test is still running.
    await setImmediate()
  },
)

/** Begins an upload: sends the request without its last 100 bytes, and then whatever `more` adds. */
async function beginSending(signed: Signed, content: string, more: (stream: ReadableStreamDefaultController) => void) {
  const request = new Request('http://localhost/files', { method: 'POST', body: formOf(signed, content) })
  // Going through a `Request` turns the form into bytes that can be cut, and its header supplies
  // the boundary that these bytes use.
  const bytes = new Uint8Array(await request.arrayBuffer())
  const start = (stream: ReadableStreamDefaultController) => stream.enqueue(bytes.slice(0, -100))
  return post(new ReadableStream({ start, pull: more }), { 'content-type': request.headers.get('content-type')! })
}

test('the server stops reading an upload that is larger than its signature allows', async () => {
  const { obj } = await sign('a.txt', 'x')
  let sent = 0
  const endless = beginSending(obj, 'x'.repeat(1000), (stream) => {
    // Each time the server takes more, another 100,000 bytes follow, without end. Only a server
    // that stops reading lets this test finish, and it has to do so within 49 such chunks.
    sent += 100_000
    stream.enqueue(new Uint8Array(100_000))
  })
  expect(await endless).toBe(400)
  expect(sent).toBeLessThan(5_000_000)
})

test('sending a file again ends its earlier upload that hangs', async () => {
  const content = 'x'.repeat(1000)
  const { obj } = await sign('a', content)
  // `pull` isn't called again while its promise is pending. As this one never settles, the upload
  // neither goes on nor ends.
  const hanging = beginSending(obj, content, () => new Promise(() => {}))
  const arriving = () => readdirSync(join(settings.dataFolder, 'files/arriving'))
  // The second upload may start only when the first has its partial file on the disk; otherwise
  // there might be nothing yet for it to end.
  await vi.waitFor(() => expect(arriving()).toHaveLength(1))
  expect(await post(formOf(obj, content))).toBe(200)
  expect(await hanging).toBe(400)
  expect(arriving()).toEqual([])
  expect(await (await server.server.request(obj.fileUrl)).text()).toBe(content)
})

test('an upload fails if the disk is full, and can be sent again', async () => {
  const content = 'x'.repeat(1_000_000)
  const { obj } = await sign('a.txt', content)
  // The class of file handles isn't exported, so any open file serves to reach its prototype. A
  // spy there affects every handle, including those that the server opens.
  const anyFile = await open(import.meta.filename)
  const append = vi.spyOn(Object.getPrototypeOf(anyFile) as FileHandle, 'appendFile')
  await anyFile.close()
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // Only the next call fails. After that the spy passes calls on to the real method, so the second
  // upload succeeds.
  append.mockRejectedValueOnce(new Error('no space left on device'))
  const statuses = [await post(formOf(obj, content)), await post(formOf(obj, content))]
  // The spies are removed before the checks, so that a failing check doesn't leave them in place
  // for other tests.
  for (const spy of [append, log]) spy.mockRestore()
  expect(statuses).toEqual([500, 200])
  expect((await (await server.server.request(obj.fileUrl)).text()).length).toBe(content.length)
})

test('uploads leave a tenth of the disk free for records, but no more than 1 GB', async () => {
  const statfs = vi.spyOn(fs, 'statfs')
  // Copies the replaced function to the named exports of the built-in module, which otherwise keep
  // the original. It is needed again after the spy is removed.
  syncBuiltinESMExports()
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // With blocks of 1,000,000 bytes, the numbers of blocks can be read as megabytes.
  const setDisk = (megabytes: number, free: number) =>
    statfs.mockResolvedValue({ bsize: 1_000_000, blocks: megabytes, bavail: free } as never)
  const ask = () => lin('/ossUpload/getSignature', { teamId: cashTeam, fileName: 'a.mp4', fileSize: 50_000_000 })
  try {
    // The file needs 50 MB besides the reserve. Of 2000 MB a tenth is 200, so 250 must be free. Of
    // 500,000 MB a tenth would be 50,000, but the reserve stops at 1000, so 1050 are enough. One
    // megabyte less is refused in both cases.
    for (const [megabytes, least] of [
      [2000, 250],
      [500_000, 1050],
    ] as const) {
      setDisk(megabytes, least)
      expect((await ask()).state).toBe('success')
      setDisk(megabytes, least - 1)
      expect((await ask()).msg).toContain('服务器空间快用完了')
    }
    // Other files have used up the space since this one was accepted.
    setDisk(2000, 250)
    const { obj } = await sign('a.txt', 'late')
    // Exactly the reserve is left, so even the 4 bytes of this file are too many.
    setDisk(2000, 200)
    expect(await post(formOf(obj, 'late'))).toBe(500)
  } finally {
    for (const spy of [statfs, log]) spy.mockRestore()
    syncBuiltinESMExports()
  }
  expect((await ask()).state).toBe('success')
})

test('only members get signatures, and only for files that are not empty', async () => {
  const sun = await server.signIn('new')
  const asked = { teamId: cashTeam, fileName: 'a.txt', fileSize: 5 }
  expect((await sun('/ossUpload/getSignature', asked)).state).toBe('noPermit')
  expect((await lin('/ossUpload/getSignature', { ...asked, fileSize: 0 })).msg).toBe('文件是空的，无法上传')
})

test('pictures of 20 MB or more are refused, but not other files', async () => {
  const ask = (fileName: string, fileSize: number) =>
    lin('/ossUpload/getSignature', { teamId: cashTeam, fileName, fileSize })
  expect(await ask('IMG_0001.JPG', 20_000_000)).toMatchObject({ msg: '文件大小不能超过20M', field: 'fileSize' })
  const accepted = [await ask('IMG_0001.JPG', 19_999_999), await ask('a.mp4', 20_000_000)]
  expect(accepted.map(({ state }) => state)).toEqual(['success', 'success'])
})

test('a record accepts only files of its own team, and keeps their order', async () => {
  const record = { teamId: cashTeam, inOut: 'in', amount: '1', recDate: '2026-01-31' }
  // The names are not in alphabetical order, so a list sorted by name would fail the comparison
  // below.
  const files = [await upload('b.pdf', 'b'), await upload('a.png', 'a')]
  const fileList = files.map(({ fileId, fileType }) => ({ fileId, fileName: `文件${fileType}` }))
  const { obj } = await lin('/cash/rec/create', { ...record, fileList })
  const saved = await lin('/cash/rec/getInfo', { recId: obj.recId })
  expect(saved.obj.fileList).toEqual(
    files.map(({ fileId, fileType, fileUrl }) => ({
      fileId,
      fileType,
      fileUrl,
      fileSize: 1,
      fileName: `文件${fileType}`,
    })),
  )
  const foreign = await sign('c.txt', 'c', await teamIdOfProduct(lin, 'notice'))
  const neverSent = await sign('d.txt', 'd')
  for (const { fileId } of [foreign.obj, neverSent.obj]) {
    const reply = await lin('/cash/rec/create', { ...record, fileList: [{ fileId, fileName: 'x' }] })
    expect(reply.msg).toBe('附件不存在或未上传完成，请重新上传')
  }
})

describe('a file whose last record was deleted', () => {
  const save = async (file: Signed, detail = '') => {
    const fileList = [{ fileId: file.fileId, fileName: '小票' }]
    const record = { teamId: cashTeam, inOut: 'in', amount: '1', recDate: '2026-01-31', detail, fileList }
    return (await lin('/cash/rec/create', record)).obj.recId as string
  }
  const remove = (recId: string) => lin('/cash/rec/delete', { recId })
  const status = async ({ fileUrl }: Signed) => (await server.server.request(fileUrl)).status
  // Lets time pass by moving the dates of all stored files back, including those of earlier tests.
  // A file that isn't dropped has no `droppedAt`, and subtracting from null leaves it null.
  const later = (days: number) =>
    server.db.update(storedFile).set({
      signedAt: sql`${storedFile.signedAt} - ${days} * interval '1 day'`,
      droppedAt: sql`${storedFile.droppedAt} - ${days} * interval '1 day'`,
    })

  test('is not served, until another record takes it', async () => {
    const file = await upload('a.txt', 'a')
    const [first, copy] = [await save(file), await save(file)]
    // Two records have the file, so deleting the first changes nothing. It is no longer served
    // once the second is gone, too.
    await remove(first)
    expect(await status(file)).toBe(200)
    await remove(copy)
    expect(await status(file)).toBe(404)
    await save(file)
    expect(await status(file)).toBe(200)
  })

  test('is served as long as a text shows it or a comment has it', async () => {
    const [inText, inComment] = [await upload('a.png', 'a'), await upload('b.png', 'b')]
    const records = [await save(inText), await save(inComment)]
    // This record has a picture of its own attached and shows the other one only in its text.
    const text = await save(await upload('c.png', 'c'), `<img src="${inText.fileUrl}">`)
    const [{ replyId } = { replyId: '' }] = await server.db
      .insert(comment)
      .values({ teamId: cashTeam, docType: '', docId: text, userId: lin.userId, detail: '', fileId: inComment.fileId })
      .returning()
    for (const record of records) await remove(record)
    expect([await status(inText), await status(inComment)]).toEqual([200, 200])
    await remove(text)
    await lin('/cash/reply/delete', { replyId })
    expect([await status(inText), await status(inComment)]).toEqual([404, 404])
  })

  test('is served again when a form attaches it, but not because a text mentions its address', async () => {
    const file = await upload('a.png', 'a')
    await remove(await save(file))
    // The file has already been dropped here. A cash record that merely contains its address in
    // the text doesn't bring it back, unlike `save(file)` below, which attaches it.
    const mention = await save(await upload('b.png', 'b'), file.fileUrl)
    expect(await recountTotals(server.db)).toEqual([])
    expect(await status(file)).toBe(404)
    const recId = await save(file)
    await remove(mention)
    const fileList = [{ fileId: file.fileId, fileName: '小票' }]
    await lin('/cash/rec/update', { recId, inOut: 'in', amount: '2', recDate: '2026-01-31', fileList })
    expect(await status(file)).toBe(200)
  })

  test('is served again for a copy of a deleted notice, and as long as another team has a copy', async () => {
    const teamId = await teamIdOfProduct(lin, 'notice')
    const { obj } = await sign('a.png', 'a', teamId)
    // `upload` works for the cash team alone, so this file is signed and posted by hand, with a
    // key that names the notice team.
    expect(await post(formOf(obj, 'a', { key: `${teamId}/${obj.fileId}` }))).toBe(200)
    const notice = { teamId, subject: '通知', detail: `<p><img src="${obj.fileUrl}"></p>` }
    const first = await lin('/notice/notice/create', notice)
    await lin('/notice/notice/delete', { noticeId: first.obj.noticeId })
    expect(await status(obj)).toBe(404)
    const copy = await lin('/notice/notice/create', notice)
    expect(await status(obj)).toBe(200)

    const other = (await lin('/notice/team/create', { teamName: '分店' })).obj
    // The second team's notice refers to the same stored file. It keeps the file served after the
    // first team's copy is deleted, and the file is dropped when this notice goes as well.
    const copyElsewhere = await lin('/notice/notice/create', { ...notice, teamId: other.teamId })
    await lin('/notice/notice/delete', { noticeId: copy.obj.noticeId })
    expect(await status(obj)).toBe(200)
    await lin('/notice/notice/delete', { noticeId: copyElsewhere.obj.noticeId })
    await lin('/notice/notice/create', { ...notice, teamId: other.teamId })
    // Only the file's own team can make it available again.
    expect(await status(obj)).toBe(404)
  })

  test('is dropped together with thousands of others, but not a file that another record needs', async () => {
    const needed = await upload('a.png', 'a')
    await save(needed)
    // Makes ids in the form of real ones, 32 hexadecimal digits and an ending. These files exist
    // only as rows in the database, so the test counts rows instead of requesting them.
    const many = Array.from({ length: 3000 }, (_, n) => `${(n + 1).toString(16).padStart(32, '0')}.jpg`)
    const file = { teamId: cashTeam, userId: lin.userId, fileType: '.jpg', fileSize: 1 }
    await server.db.insert(storedFile).values(many.map((fileId) => ({ ...file, fileId })))
    const record = { teamId: cashTeam, inOut: 'in', amount: '1', recDate: '2026-01-31' }
    const { recId } = (await lin('/cash/rec/create', record)).obj
    const detail = [needed.fileId, ...many].join(' ')
    // Written straight to the table, the text names 3001 files at once. Deleting the record must
    // drop 3000 of them but spare `needed`, which has a record of its own.
    await server.db.update(cashRecord).set({ detail }).where(eq(cashRecord.recId, recId))
    await remove(recId)
    const isDropped = and(inArray(storedFile.fileId, many), isNotNull(storedFile.droppedAt))
    expect([await server.db.$count(storedFile, isDropped), await status(needed)]).toEqual([3000, 200])
  })

  test('is deleted from the disk after a month, like an upload that was never used', async () => {
    const [dropped, kept, forgotten] = [
      await upload('a.txt', 'a'),
      await upload('b.txt', 'b'),
      await upload('c.txt', 'c'),
    ]
    await save(kept)
    await remove(await save(dropped))
    const onDisk = () => readdirSync(join(settings.dataFolder, 'files', cashTeam))
    await deleteUnusedFiles(server.db)
    expect(onDisk()).toContain(dropped.fileId)
    await later(31)
    // Uploaded after the dates were moved, so this file is new when the next cleanup runs. Nothing
    // uses it yet, but it must survive, unlike `forgotten`, which is 31 days old by then.
    const fresh = await upload('d.txt', 'd')
    await deleteUnusedFiles(server.db)
    expect([await status(forgotten), await status(fresh)]).toEqual([404, 200])
    await later(31)
    await deleteUnusedFiles(server.db)
    expect(onDisk()).toContain(kept.fileId)
    for (const { fileId } of [dropped, forgotten]) expect(onDisk()).not.toContain(fileId)
  })
})

test('unfinished uploads are deleted from the disk after a day, and no other files', async () => {
  const { fileId } = await upload('no ending', 'whole')
  const folder = join(settings.dataFolder, 'files', cashTeam)
  const write = (name: string, daysAgo: number) => {
    // `utimesSync` takes seconds, while `Date.now()` returns milliseconds.
    const writtenAt = Date.now() / 1000 - daysAgo * 24 * 60 * 60
    writeFileSync(join(folder, name), 'part')
    utimesSync(join(folder, name), writtenAt, writtenAt)
  }
  // All three are two days old, but only the two with an added suffix of 12 characters count as
  // unfinished. The file under its plain id stays whatever its age, and so does the unfinished one
  // written just now.
  for (const name of [fileId, `${fileId}.0123456789ab`, `${fileId}@!wh200.0123456789ab`]) write(name, 2)
  write(`${fileId}.ba9876543210`, 0)
  await removeIncompleteUploads()
  expect(readdirSync(folder).filter((name) => name.startsWith(fileId))).toEqual([fileId, `${fileId}.ba9876543210`])
})

test('uploads are limited per person and day', async () => {
  // Someone who has uploaded nothing in the other tests, since earlier files would count towards
  // the day's limit.
  const zhao = await server.signIn('zhao')
  const film = { teamId: cashTeam, fileName: 'a.mp4', fileSize: 200_000_000 }
  const atOnce = await Promise.all(Array.from({ length: 30 }, () => zhao('/ossUpload/getSignature', film)))
  // 25 files of 200 MB make 5 GB, after which even a single byte is refused. The requests are sent
  // together, so the limit must also hold when calls overlap.
  expect(atOnce.filter(({ state }) => state === 'success')).toHaveLength(25)
  expect((await zhao('/ossUpload/getSignature', { ...film, fileSize: 1 })).msg).toBe('今天上传的文件太多了，请明天再试')
  expect((await lin('/ossUpload/getSignature', film)).state).toBe('success')
})
