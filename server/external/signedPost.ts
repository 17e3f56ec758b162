import { createHmac } from 'node:crypto'

interface Gateway {
  address: string
  secret: string
}

/** Thrown if a gateway has received the message but not answered: it may have done its work all the same. */
export class NoAnswer extends Error {
  override message = 'the gateway has not answered'
}

/**
 * Posts JSON to one of the gateways in the settings. `x-dizi-signature` is the HMAC-SHA256, in hexadecimal, of the
 * seconds in `x-dizi-time`, a dot and the body. The time lets a gateway refuse a message that somebody has copied and
 * sends again.
 *
 * Throws `NoAnswer` after `longestWait` milliseconds, or if a proxy on the way to the gateway gives up or the connection
 * is cut earlier. After any other error, the gateway has most likely not accepted the message.
 */
export async function postSigned({ address, secret }: Gateway, message: object, longestWait = 15_000) {
  const body = JSON.stringify(message)
  const time = String(Math.floor(Date.now() / 1000))
  const signature = createHmac('sha256', secret).update(`${time}.${body}`).digest('hex')
  const response = await fetch(address, {
    method: 'POST',
    headers: { 'content-type': 'application/json', 'x-dizi-time': time, 'x-dizi-signature': signature },
    body,
    // `fetch` would follow a redirect with a GET: any page that it found, such as a login page, would count as success.
    redirect: 'manual',
    signal: AbortSignal.timeout(longestWait),
  }).catch((error: Error) => {
    throw mayHaveArrived(error) ? new NoAnswer() : error
  })
  // Without reading it, each reply would keep a connection open for a while.
  await response.arrayBuffer().catch(() => {})
  if (response.status === 504) throw new NoAnswer()
  if (!response.ok) throw new Error(`${new URL(address).host} answered ${response.status}`)
}

/** Whether `fetch` failed only after it had connected: if connecting takes too long, Node gives up with another error. */
function mayHaveArrived({ name, cause }: Error) {
  const { code, syscall } = (cause ?? {}) as NodeJS.ErrnoException
  return name === 'TimeoutError' || code === 'UND_ERR_SOCKET' || (code === 'ECONNRESET' && syscall === 'read')
}
