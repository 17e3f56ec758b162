import { createHmac, timingSafeEqual } from 'node:crypto'
import { signingSecret } from '../secret'

/**
 * Signs an address: for some minutes, anybody who opens it can read there what `readerId` may read. `readerId` is the
 * id of a person, or of a link to a shared file.
 */
export function signAddress(path: string, readerId: string, minutes = 10) {
  const { pathname, searchParams } = new URL(`http://localhost${path}`)
  searchParams.set('reader', readerId)
  searchParams.set('until', String(Date.now() + minutes * 60_000))
  const signed = `${pathname}?${searchParams}`
  return `${signed}&signature=${signatureOf(signed)}`
}

/**
 * Returns the id for which the address was signed: a person's, or that of a link to a shared file. Undefined if the
 * address isn't signed, was changed or has expired.
 */
export function readerOfSignedAddress(url: string) {
  const { pathname, search, searchParams } = new URL(url)
  const [signed = '', given = ''] = (pathname + search).split('&signature=')
  const isGenuine =
    /^[0-9a-f]{64}$/.test(given) && timingSafeEqual(Buffer.from(given), Buffer.from(signatureOf(signed)))
  return isGenuine && Number(searchParams.get('until')) > Date.now() ? searchParams.get('reader')! : undefined
}

const signatureOf = (signed: string) => createHmac('sha256', signingSecret()).update(signed).digest('hex')
