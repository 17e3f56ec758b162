import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'
import { isIPv6 } from 'node:net'

const thisMachine = /^(::ffff:)?127\.|^::1$/
/** Private addresses. Some cloud providers' load balancers use 100.64.0.0/10. */
const ownNetwork =
  /^(::ffff:)?(10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.|100\.(6[4-9]|[7-9]\d|1[01]\d|12[0-7])\.)|^f[cd]/

type Request = Context<{ Bindings: Partial<HttpBindings> }>

/** IP address at the other end of the connection: the proxy's, if there is one. */
const peerOf = (context: Request) => context.env?.incoming?.socket.remoteAddress ?? ''

/**
 * The caller's IP address, by which calls are limited; of an IPv6 address, only the network. `X-Forwarded-For` only
 * counts if a proxy on this machine or in our own network sends it.
 */
export function ipAddressOf(context: Request) {
  const peer = peerOf(context)
  const isProxy = thisMachine.test(peer) || ownNetwork.test(peer)
  return networkOf((isProxy && context.req.header('x-forwarded-for')?.split(',').at(-1)?.trim()) || peer)
}

/**
 * Shortens an IPv6 address to its first 56 bits. Many providers give each customer all addresses that begin with them:
 * otherwise, a client could escape limits by using another address for each call.
 */
function networkOf(address: string) {
  if (!isIPv6(address) || address.includes('.')) return address
  const [start, end] = address.split('::').map((half) => half.split(':').filter(Boolean))
  const zeros = Array(end ? 8 - start!.length - end.length : 0).fill('0')
  const [first, second, third, fourth] = [...start!, ...zeros, ...(end ?? [])]
  return [first, second, third, (parseInt(fourth!, 16) & 0xff00).toString(16)].join(':')
}

const localHost = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/

/**
 * True for requests from this machine, but also for those through a local proxy that adds no headers: don't rely on
 * this alone.
 */
export const isFromThisMachine = (context: Request) =>
  // A request without a connection comes from this process itself, for example from a test.
  (!context.env?.incoming || thisMachine.test(peerOf(context))) &&
  localHost.test(context.req.header('host') ?? '') &&
  !['forwarded', 'x-forwarded-for', 'x-real-ip', 'via'].some((header) => context.req.header(header))
