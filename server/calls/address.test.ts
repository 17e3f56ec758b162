/*
 * Checks which address the server counts a call for, and whether it takes the call as one from
 * this machine, by sending made-up connections and headers to a small server.
 */
import type { HttpBindings } from '@hono/node-server'
import { Hono } from 'hono'
import { expect, test } from 'vitest'
import { ipAddressOf, isFromThisMachine } from './address'

const server = new Hono<{ Bindings: Partial<HttpBindings> }>()
server.get('/', (context) => context.json([ipAddressOf(context), isFromThisMachine(context)]))

/**
 * `server.request` opens no connection, so the third argument supplies the socket that Node's
 * server would otherwise provide.
 */
const ask = async (remoteAddress: string | undefined, headers: Record<string, string>) =>
  (await server.request('/', { headers }, { incoming: { socket: { remoteAddress } } })).json()

const localhost = { host: 'localhost:8080' }
const visitor = '198.51.100.7'

// Each row has a description, the connection's address, the headers, and the expected address and
// answer. Of an IPv6 address, 56 bits remain: 1207 and 12ff both become 1200, so the two count as
// one network.
test.each([
  ['this machine', '127.0.0.1', localhost, ['127.0.0.1', true]],
  ['this machine', '::ffff:127.0.0.1', localhost, ['::ffff:127.0.0.1', true]],
  ['a visitor with a forged header', visitor, { ...localhost, 'x-forwarded-for': '127.0.0.1' }, [visitor, false]],
  ['somebody who has disconnected', undefined, localhost, ['', false]],
  ['a proxy here', '::1', { ...localhost, 'x-forwarded-for': `1.2.3.4, ${visitor}` }, [visitor, false]],
  ['a proxy in our network', '172.17.0.1', localhost, ['172.17.0.1', false]],
  ['a load balancer', '100.127.0.9', { ...localhost, 'x-forwarded-for': visitor }, [visitor, false]],
  ['a phone in our network', '192.168.1.9', { host: '192.168.1.2:8080' }, ['192.168.1.9', false]],
  ['an IPv6 network', '2001:db8:0:1207:1:2:3:4', localhost, ['2001:db8:0:1200', false]],
  [
    'the same network',
    '::1',
    { ...localhost, 'x-forwarded-for': '2001:db8::12ff:0:0:0:9' },
    ['2001:db8:0:1200', false],
  ],
])('the server recognizes a call from %s (%s)', async (_name, peer, headers, expected) => {
  expect(await ask(peer, headers)).toEqual(expected)
})
