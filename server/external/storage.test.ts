/*
 * Tests file storage with an object storage bucket instead of the disk. Each test points the
 * shared `settings.storage` at an invented bucket, and most replace `fetch`, so that no request
 * leaves the machine. They cover signed uploads, redirects to the bucket, the limit on downloads
 * in memory, the encoding of texts, and what people see when the bucket fails.
 */
import { setTimeout } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { settings } from '../settings'
import { openTestServer, teamIdOfProduct } from '../testing/server'
import { readStoredFile, storeFile } from './storage'
import { signUpload } from './uploadForm'

const { server, signIn } = await openTestServer()
const bucket = { host: 'https://bucket.example', accessId: 'id', accessSecret: 'secret', region: '' }
const here = settings.storage
// The tests share settings, clock and `fetch`, so each must leave them as it found them, even if
// it fails.
afterEach(() => {
  settings.storage = here
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('files are sent to a bucket with the signature that its region asks for', async () => {
  // In the server's time zone, it is already the next day, but the signature must contain the UTC date.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-31T23:30:00Z') })
  const sent: [string, FormData][] = []
  // Records the form instead of sending it. An empty `Response` has status 200, which `storeFile`
  // takes for success.
  vi.stubGlobal('fetch', async (address: string, { body }: { body: FormData }) => {
    sent.push([address, body])
    return new Response()
  })
  // Without a region, the form carries the older signature; with one, it carries version 4.
  for (const region of ['', 'cn-hangzhou']) {
    settings.storage = { ...bucket, region }
    expect(await storeFile('7', 'a.txt', Buffer.from('text'))).toBe('https://bucket.example/7/a.txt')
  }
  // The clock stands still, so signing again gives the same expiry and thus the same policy and
  // signature as the first upload. The size must be 4, the length of `text`.
  const { policyBase64, signature } = signUpload('7', 'a.txt', 4)
  const forms = sent.map(([address, form]) => {
    expect(address).toBe('https://bucket.example')
    // The storage ignores all fields after the file.
    expect([...form.keys()].at(-1)).toBe('file')
    return Object.fromEntries([...form].slice(0, -1))
  })
  const common = { key: '7/a.txt', success_action_status: '200' }
  expect(forms[0]).toEqual({ ...common, OSSAccessKeyId: 'id', policy: policyBase64, signature })
  // The policy may be any string here because the signature below is computed from it: a changed
  // policy would no longer fit.
  expect(forms[1]).toEqual({
    ...common,
    policy: expect.any(String),
    'x-oss-signature-version': 'OSS4-HMAC-SHA256',
    'x-oss-credential': 'id/20261231/cn-hangzhou/oss/aliyun_v4_request',
    'x-oss-date': '20261231T233000Z',
    // Computed with openssl for this policy.
    'x-oss-signature': 'f58433c5aa609aaa1f26413f3bc0aa3e07f3cb5d5396295752f4e7664e3ac67d',
  })
})

const file = `/7/${'0a'.repeat(16)}.jpg`

// A suffix such as `@!wh200` asks for a thumbnail and becomes the bucket's `x-oss-process`
// parameter. Some clients may encode the `@` as `%40`, which must lead to the same place.
test.each([
  [file, file],
  [`${file}@!wh200`, `${file}?x-oss-process=style/wh200`],
  [`${file}%40!wh200`, `${file}?x-oss-process=style/wh200`],
])('this server redirects from %s to the bucket', async (asked, found) => {
  settings.storage = bucket
  const { status, headers } = await server.request(`/files${asked}`)
  expect([status, headers.get('location')]).toEqual([302, bucket.host + found])
})

test('this server stores no uploads when phones send them to a bucket', async () => {
  settings.storage = bucket
  const form = new FormData()
  // The form is signed correctly, so the 404 comes from the use of a bucket and not from a bad
  // signature.
  for (const [name, value] of Object.entries(signUpload('7', 'a.txt', 4).formFields)) form.append(name, value)
  form.append('file', new Blob(['text']))
  expect((await server.request('/files', { method: 'POST', body: form })).status).toBe(404)
})

test('at most four downloaded files are in memory at a time, even if some downloads fail', async () => {
  settings.storage = bucket
  // `held` counts the downloads whose content is in memory now, `most` is its highest value, and
  // `read` counts those that were read to the end.
  let [held, most, read] = [0, 0, 0]
  vi.stubGlobal('fetch', async (address: string) => {
    // Among the numbers 0 to 14, this fails 0 and 10, which leaves 13 files to read. Failed
    // downloads are never counted as held.
    if (address.endsWith('0')) return new Response('', { status: 404 })
    most = Math.max(most, ++held)
    return new Response('content')
  })
  const readFile = (_: unknown, number: number) =>
    readStoredFile('7', String(number), async () => {
      // The pause makes the reads overlap; without it, the limit might not be reached.
      await setTimeout(10)
      held--
      read++
    })
  // `Promise.all` would stop at the first failed download, before the others are done. Exactly
  // four shows that the limit is both kept and used in full.
  await Promise.allSettled(Array.from({ length: 15 }, readFile))
  expect([most, read]).toEqual([4, 13])
})

test('texts in the bucket come through this server, which declares their encoding', async () => {
  settings.storage = bucket
  const text = Buffer.from('d6d0cec4', 'hex')
  const path = `/7/${'0a'.repeat(16)}.txt`
  // Only the exact address in the bucket gives the text, so a wrong one shows up in the comparison
  // of the bytes.
  vi.stubGlobal('fetch', async (address: string) => new Response(address === bucket.host + path ? text : 'not found'))
  const reply = await server.request(`/files${path}`)
  expect(reply.headers.get('content-type')).toBe('text/plain; charset=gb18030')
  // The bytes must arrive unchanged: the server declares the encoding but doesn't convert the
  // text.
  expect(Buffer.from(await reply.arrayBuffer())).toEqual(text)
})

// A bucket that can't be reached or answers 500 may recover, so people are told to try again. A
// 404 means that the file is gone, and trying again would not help.
test.each([
  ['is unreachable', () => Promise.reject(new TypeError('fetch failed')), 503, true],
  ['fails', async () => new Response('InternalError', { status: 500 }), 503, true],
  ['has lost the files', async () => new Response('NoSuchKey', { status: 404 }), 404, false],
])(
  'if the bucket %s, documents and printed receipts tell whether to try again',
  async (_state, answer, status, isBriefly) => {
    settings.storage = bucket
    const lin = await signIn('lin')
    const teamId = await teamIdOfProduct(lin, 'appr')
    // This only signs an upload that never happens. The application can therefore name a receipt
    // without any request to the bucket.
    const { obj: receipt } = await lin('/ossUpload/getSignature', { teamId, fileName: '收据.png', fileSize: 1 })
    const { formId } = (await lin('/appr/form/getList', { teamId })).obj.list[0]
    const application = { teamId, formId, ifDraft: 'Y', mainList: [], fileList: [receipt] }
    const { applyId } = (await lin('/appr/apply/create', application)).obj
    const open = async (path: string) => {
      const headers = { cookie: `ASP.NET_SessionId=${lin.session}`, accept: 'text/html' }
      const reply = await server.request(path, { headers })
      // Finds whichever of the two notices the page contains. If it has neither, `exec` returns
      // null and `shown` is undefined.
      const [shown] = /文件暂时无法打开，请稍后再试|附件：收据\.png（.*）/.exec(await reply.text()) ?? []
      return [reply.status, shown]
    }
    const notice = isBriefly ? '文件暂时无法打开，请稍后再试' : undefined
    // Replaced only now, when the application exists, so that the failure affects just the opening
    // of files.
    vi.stubGlobal('fetch', answer)
    const log = vi.spyOn(console, 'error').mockReturnValue()
    try {
      for (const ending of ['pdf', 'txt']) {
        expect(await open(`/files/${teamId}/${'0b'.repeat(16)}.${ending}`)).toEqual([status, notice])
      }
      const printed = await open(`/appr/apply/printNote?applyId=${applyId}&platform=web`)
      // The printed note opens with status 200 in every case; only the line about the attachment
      // tells what went wrong.
      expect(printed).toEqual([200, notice ?? '附件：收据.png（未能打印）'])
      // A failing bucket must be logged for the operator, but a lost file must not.
      expect(log.mock.calls.length > 0).toBe(isBriefly)
    } finally {
      log.mockRestore()
    }
  },
)
