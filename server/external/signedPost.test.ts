/*
 * Checks `postSigned` against local HTTP servers: first that a receiver can recompute the
 * signature, then how each kind of failure is classified. The difference matters to callers, which
 * warn of a possible duplicate after `NoAnswer` but report a plain failure after other errors.
 */
import { createHmac } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { NoAnswer, postSigned } from './signedPost'

test('a gateway can verify the sender, and its refusal throws an error', async () => {
  // Not ASCII, so both sides must turn the secret into the same bytes.
  const secret = '暗号'
  const received: unknown[] = []
  const gateway = createServer(async (request, response) => {
    const message = await json(request)
    // Parsing and writing the JSON again gives the text that was signed, since `postSigned` also
    // uses `JSON.stringify` and the order of the keys is kept.
    const signed = `${request.headers['x-dizi-time']}.${JSON.stringify(message)}`
    const isGenuine = request.headers['x-dizi-signature'] === createHmac('sha256', secret).update(signed).digest('hex')
    if (isGenuine) received.push(message)
    response.writeHead(isGenuine ? 200 : 403).end()
  })
  await new Promise<void>((resolve) => gateway.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(gateway.address() as AddressInfo).port}/send`
  const message = { mobile: '13900000001', text: '验证码' }

  await postSigned({ address, secret }, message)
  expect(received).toEqual([message])
  // The wrong secret gives another signature, so the gateway answers 403, and the error names that
  // status.
  await expect(postSigned({ address, secret: 'other' }, message)).rejects.toThrow('403')
  gateway.close()
})

test('only after some failures, the message may have arrived', async () => {
  const gateway = createServer((request, response) => {
    // The body must be drained, or `end` would not come. By then, the gateway has the whole
    // message, so a cut connection leaves its fate open.
    request.resume().on('end', () => {
      // The path chooses the failure: `/closed` ends the connection, `/reset` resets it, and
      // `/503` answers with status 503. Each answer also points to `/200`, so following the
      // redirects would wrongly end in success.
      if (request.url === '/closed') request.socket.destroy()
      else if (request.url === '/reset') request.socket.resetAndDestroy()
      else response.writeHead(Number(request.url!.slice(1)), { location: '/200' }).end()
    })
  })
  await new Promise<void>((resolve) => gateway.listen(0, '127.0.0.1', resolve))
  const host = `127.0.0.1:${(gateway.address() as AddressInfo).port}`
  const failureOf = (address: string) =>
    postSigned({ address, secret: 'key' }, {}).then(
      () => 'none',
      (error) => (error instanceof NoAnswer ? 'may have arrived' : 'not accepted'),
    )
  const failures = {
    [`http://${host}/503`]: 'not accepted',
    [`http://${host}/301`]: 'not accepted',
    [`http://${host}/302`]: 'not accepted',
    [`https://${host}/200`]: 'not accepted',
    [`http://${host}/504`]: 'may have arrived',
    [`http://${host}/closed`]: 'may have arrived',
    [`http://${host}/reset`]: 'may have arrived',
  }
  // The address is given to `expect` as well, so that a failed check tells which case it was.
  for (const [address, failure] of Object.entries(failures)) expect(await failureOf(address), address).toBe(failure)
  // Once the gateway has closed, nothing listens on the port. The connection is refused before any
  // message is sent, so even `/200` counts as not accepted.
  await new Promise((resolve) => gateway.close(resolve))
  expect(await failureOf(`http://${host}/200`)).toBe('not accepted')
})
