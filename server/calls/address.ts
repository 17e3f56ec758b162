import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'
import { isIPv6 } from 'node:net'

const thisMachine = /^(::ffff:)?127\.|^::1$/
const ownNetwork = /^(::ffff:)?(10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.)|^f[cd]/

type Request = Context<{ Bindings: Partial<HttpBindings> }>

/** Who holds the other end of the connection; a proxy, where one stands before this server. */
const peerOf = (context: Request) => context.env?.incoming?.socket.remoteAddress ?? ''

/** The caller's address, for limits. Only a proxy of our own is believed when it names another. */
export function addressOf(context: Request) {
  const peer = peerOf(context)
  const isProxy = thisMachine.test(peer) || ownNetwork.test(peer)
  return networkOf((isProxy && context.req.header('x-forwarded-for')?.split(',').at(-1)?.trim()) || peer)
}

/** Every IPv6 connection has 2^64 addresses to choose from, which share their first half: limits hold for that. */
function networkOf(address: string) {
  if (!isIPv6(address) || address.includes('.')) return address
  const [start, end] = address.split('::').map((half) => half.split(':').filter(Boolean))
  const zeros = Array(end ? 8 - start!.length - end.length : 0).fill('0')
  return [...start!, ...zeros, ...(end ?? [])].slice(0, 4).join(':')
}

const localHost = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/

/** A proxy that hides itself looks the same: nothing that matters may rest on this alone. */
export const isFromThisMachine = (context: Request) =>
  // Without a connection this very process is asking.
  (!context.env?.incoming || thisMachine.test(peerOf(context))) &&
  localHost.test(context.req.header('host') ?? '') &&
  !['forwarded', 'x-forwarded-for', 'x-real-ip', 'via'].some((header) => context.req.header(header))
