import { createHmac, timingSafeEqual } from 'node:crypto'
import { signingSecret } from '../secret'
import { settings } from '../settings'

export const maxFileSize = 200_000_000

/**
 * Phones upload files directly to the storage, with a form that this server signs for one file. The storage is an OSS
 * host or, if none is set, this server's own disk, for which the same form works.
 */
export const storageAddress = () => settings.storage.host || `${settings.publicUrl}/files`

/**
 * Signs the upload of one file of exactly `mostBytes`, or of any size from `leastBytes`. `formFields` has all fields of
 * the upload form except the file itself. `accessId`, `policyBase64` and `signature` are only for older versions of the
 * app, which build the form themselves.
 */
export function signUpload(teamId: string, fileId: string, mostBytes: number, leastBytes = mostBytes) {
  const key = `${teamId}/${fileId}`
  const conditions = [
    ['eq', '$key', key],
    ['content-length-range', leastBytes, mostBytes],
  ]
  const { host, region, accessId } = settings.storage
  const policyBase64 = encodePolicy(conditions)
  const signature = signatureOf(policyBase64)
  const signedFields: Record<string, string> =
    host && region ? signVersion4(conditions) : { policy: policyBase64, OSSAccessKeyId: accessId, signature }
  return {
    ossHost: storageAddress(),
    accessId: accessId || 'dizi',
    policyBase64,
    signature,
    formFields: { key, success_action_status: '200', ...signedFields },
  }
}

const encodePolicy = (conditions: object[]) =>
  Buffer.from(JSON.stringify({ expiration: new Date(Date.now() + 3_600_000).toISOString(), conditions })).toString(
    'base64',
  )

/** Signature version 4, the only one that new buckets accept. */
function signVersion4(conditions: object[]) {
  const { region, accessId, accessSecret } = settings.storage
  const time = new Date().toISOString().replace(/[-:]|\.\d+/g, '')
  const scope = [time.slice(0, 8), region, 'oss', 'aliyun_v4_request']
  const signed = {
    'x-oss-signature-version': 'OSS4-HMAC-SHA256',
    'x-oss-credential': [accessId, ...scope].join('/'),
    'x-oss-date': time,
  }
  const policy = encodePolicy([...Object.entries(signed).map(([name, value]) => ({ [name]: value })), ...conditions])
  const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest()
  const signingKey = scope.reduce<string | Buffer>(hmac, `aliyun_v4${accessSecret}`)
  return { ...signed, policy, 'x-oss-signature': hmac(signingKey, policy).toString('hex') }
}

const signatureOf = (policy: string) =>
  createHmac('sha1', settings.storage.accessSecret || signingSecret())
    .update(policy)
    .digest('base64')

/**
 * Path (`key`) and allowed sizes of the file whose upload was signed. Undefined if this server didn't sign it or the
 * signature has expired.
 */
export function readPolicy({ policy = '', signature = '', key }: Record<string, string | undefined>) {
  const expected = Buffer.from(signatureOf(policy))
  const given = Buffer.from(signature)
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined
  const { expiration, conditions } = JSON.parse(Buffer.from(policy, 'base64').toString()) as {
    expiration: string
    conditions: [[string, string, string], [string, number, number]]
  }
  const [[, , signedKey], [, least, most]] = conditions
  return key === signedKey && Date.parse(expiration) > Date.now() ? { key: signedKey, least, most } : undefined
}
