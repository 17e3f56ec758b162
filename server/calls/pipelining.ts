import type { RequestListener } from 'node:http'
import type { Socket } from 'node:net'

/** Requests that may wait on one connection. Proxies and today's browsers send the next only after the reply. */
const mostWaiting = 10
const waitingOn = new WeakMap<Socket, number>()

/**
 * Passes on a request only when the replies to earlier ones on the same connection have been sent (HTTP pipelining).
 * Otherwise, thousands of replies could pile up in memory behind one that the client never reads.
 */
export const answerInOrder =
  (answer: RequestListener): RequestListener =>
  (incoming, outgoing) => {
    const { socket } = incoming
    // Node assigns the connection to one reply at a time.
    if (outgoing.socket) return answer(incoming, outgoing)
    const waiting = waitingOn.get(socket) ?? 0
    if (waiting === mostWaiting) return socket.destroy()
    waitingOn.set(socket, waiting + 1)
    outgoing.once('socket', () => {
      waitingOn.set(socket, waitingOn.get(socket)! - 1)
      if (!socket.destroyed) answer(incoming, outgoing)
    })
  }
