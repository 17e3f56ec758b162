import { createHmac } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { postSigned } from './signedPost'

test('a gateway can verify the sender, and its refusal throws an error', async () => {
  const secret = '暗号'
  const received: unknown[] = []
  const gateway = createServer(async (request, response) => {
    const message = await json(request)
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
  await expect(postSigned({ address, secret: 'other' }, message)).rejects.toThrow('403')
  gateway.close()
})
