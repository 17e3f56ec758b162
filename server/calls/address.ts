import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'
import { BlockList } from 'node:net'

const thisMachine = new BlockList()
thisMachine.addSubnet('127.0.0.0', 8)
thisMachine.addAddress('::1', 'ipv6')

const ownNetwork = new BlockList()
ownNetwork.addSubnet('10.0.0.0', 8)
ownNetwork.addSubnet('172.16.0.0', 12)
ownNetwork.addSubnet('192.168.0.0', 16)
ownNetwork.addSubnet('fc00::', 7, 'ipv6')

const isIn = (list: BlockList, address: string) => list.check(address, address.includes(':') ? 'ipv6' : 'ipv4')

type Request = Context<{ Bindings: Partial<HttpBindings> }>

/** Who holds the other end of the connection; a proxy, where one stands before this server. */
const peerOf = (context: Request) => context.env?.incoming?.socket.remoteAddress ?? ''

/** The caller's address, for limits. Only a proxy of our own is believed when it names another. */
export function addressOf(context: Request) {
  const peer = peerOf(context)
  const isProxy = isIn(thisMachine, peer) || isIn(ownNetwork, peer)
  return (isProxy && context.req.header('x-forwarded-for')?.split(',').at(-1)?.trim()) || peer
}

const localHost = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/

/** A proxy that hides itself looks the same: nothing that matters may rest on this alone. */
export const isFromThisMachine = (context: Request) =>
  // Without a connection this very process is asking.
  (!context.env?.incoming || isIn(thisMachine, peerOf(context))) &&
  localHost.test(context.req.header('host') ?? '') &&
  !['forwarded', 'x-forwarded-for', 'x-real-ip', 'via'].some((header) => context.req.header(header))
