/*
 * Tests binding and printing against a small HTTP gateway in the same process, which checks
 * signatures as a real one would. Calls go through the whole test server as the signed-in person
 * `lin`, and the tests compare the replies with what reached the gateway. The second test prints
 * on a printer that the first one has bound, so their order matters.
 */
import { createHmac } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { settings } from '../settings'
import { openTestServer, teamIdOfProduct } from '../testing/server'

/** The messages with a valid signature that have reached the gateway, and the HTTP status with which it replies. */
let received: Record<string, string>[]
let answer: number
const gateway = createServer(async (request, response) => {
  // The signature covers the body exactly as sent, so it is read as text and parsed only once the
  // signature fits.
  const body = await text(request)
  const signed = createHmac('sha256', 'key').update(`${request.headers['x-dizi-time']}.${body}`).digest('hex')
  const isGenuine = request.headers['x-dizi-signature'] === signed
  if (isGenuine) received.push(JSON.parse(body))
  response.writeHead(isGenuine ? answer : 403).end()
})
// Port 0 lets the system choose a free port, which is known only after listening has begun.
await new Promise<void>((listening) => gateway.listen(0, '127.0.0.1', listening))
settings.printers = { address: `http://127.0.0.1:${(gateway.address() as AddressInfo).port}`, secret: 'key' }
const testServer = await openTestServer()
const lin = await testServer.signIn('lin')
const teamId = await teamIdOfProduct(lin, 'vip')
afterAll(() => void gateway.close())
// Both are reset for each test, so `received` starts empty and a refusal set by one test doesn't
// reach the next.
beforeEach(() => {
  received = []
  answer = 200
})

const bind = (ymPrinterId: string) => lin('/vip/team/addYmPrinter', { teamId, ymPrinterId, ymPrinterKey: '8812' })
const print = (ymPrinterId: string, url: string) =>
  lin('/vip/print/printToYmPrinter', { teamId, ymPrinterId, url, docType: 'sale' })
const bound = async () => (await lin('/vip/team/getInfo', { teamId })).obj.ymPrinterId

test('a team binds up to five printers, each once and with the gateway’s consent', async () => {
  answer = 403
  expect((await bind('YM1')).state).toBe('error')
  expect(await bound()).toBe('')

  // A 504 makes `postSigned` throw `NoAnswer`, so the message must warn that the gateway may have
  // received the request.
  answer = 504
  expect((await bind('YM1')).msg).toContain('可能已经收到')

  answer = 200
  // The calls run at once, so two of them could overwrite each other's change or both add YM2. Six
  // calls with one duplicate leave five printers, which is also the limit that YM6 then meets.
  await Promise.all(['YM1', 'YM2', 'YM2', 'YM3', 'YM4', 'YM5'].map(bind))
  // Sorted, because simultaneous calls may finish in any order.
  expect((await bound()).split(',').sort()).toEqual(['YM1', 'YM2', 'YM3', 'YM4', 'YM5'])
  expect(received).toContainEqual({ action: 'bind', printerId: 'YM1', printerKey: '8812' })
  expect(await bind('YM6')).toMatchObject({ state: 'error', msg: '最多绑定5台打印机' })

  await lin('/vip/team/deleteYmPrinter', { teamId, ymPrinterId: 'YM2' })
  expect((await bound()).split(',')).toHaveLength(4)
})

test('a printer gets the document that the caller may open, and no other', async () => {
  const document = `/center/wxapp/getWxaCode?teamId=${teamId}`
  expect((await print('YM1', document)).state).toBe('success')
  const [sent] = received
  // The same person opens the same address directly, which gives the type and bytes that the
  // printer should have got.
  const shown = await testServer.server.request(document, { headers: { cookie: `ASP.NET_SessionId=${lin.session}` } })
  expect(sent).toMatchObject({ action: 'print', printerId: 'YM1', type: shown.headers.get('content-type') })
  expect(Buffer.from(sent!.document!, 'base64').equals(Buffer.from(await shown.arrayBuffer()))).toBe(true)

  // In turn: a printer that isn't bound, a team id other than this team's, an address that is no
  // document, and another website.
  for (const [printer, address] of [
    ['YM9', document],
    ['YM1', '/center/wxapp/getWxaCode?teamId=1'],
    ['YM1', '/vip/team/getInfo'],
    ['YM1', 'http://elsewhere.example/secret'],
  ] as const) {
    expect((await print(printer, address)).state).not.toBe('success')
  }
  // Still only the first print: the four refused ones never reached the gateway.
  expect(received).toHaveLength(1)
})
