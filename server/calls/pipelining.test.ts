/*
 * Sends raw requests over one connection to a server wrapped in `answerInOrder`, and holds back
 * the replies to see how many requests reach the listener.
 */
import { once } from 'node:events'
import { Server, type ServerResponse } from 'node:http'
import { connect, type AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { answerInOrder } from './pipelining'

test('requests that a client sends ahead are answered one after the other, and thousands end the connection', async () => {
  const begun: ServerResponse[] = []
  const server = new Server(answerInOrder((_request, reply) => void begun.push(reply))).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const client = connect((server.address() as AddressInfo).port, '127.0.0.1')
  const send = (count: number) => client.write('GET / HTTP/1.1\r\nhost: dizi.test\r\n\r\n'.repeat(count))

  send(3)
  for (const answered of [1, 2, 3]) {
    // The count stays at one until that reply ends, though three requests were sent.
    await expect.poll(() => begun.length).toBe(answered)
    begun.at(-1)!.end(`reply ${answered}.`)
    const [received] = await once(client, 'data')
    expect(String(received)).toContain(`reply ${answered}.`)
  }

  // Being cut off can raise an error on the client, which would fail the test if unhandled.
  const closed = new Promise((resolve) => client.on('error', () => {}).on('close', resolve))
  send(2000)
  await closed
  // One of the 2000 was passed on, ten waited, and the next ended the connection.
  expect(begun).toHaveLength(4)
})
