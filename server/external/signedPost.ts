import { createHmac } from 'node:crypto'

interface Gateway {
  address: string
  secret: string
}

/**
 * Posts JSON to one of the gateways in the settings. `x-dizi-signature` is the HMAC-SHA256, in hexadecimal, of the
 * seconds in `x-dizi-time`, a dot and the body. The time lets a gateway refuse a message that somebody has copied and
 * sends again.
 */
export async function postSigned({ address, secret }: Gateway, message: object) {
  const body = JSON.stringify(message)
  const time = String(Math.floor(Date.now() / 1000))
  const signature = createHmac('sha256', secret).update(`${time}.${body}`).digest('hex')
  const response = await fetch(address, {
    method: 'POST',
    headers: { 'content-type': 'application/json', 'x-dizi-time': time, 'x-dizi-signature': signature },
    body,
    signal: AbortSignal.timeout(15_000),
  })
  if (!response.ok) throw new Error(`${new URL(address).host} answered ${response.status}`)
}
