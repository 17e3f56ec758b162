import { zipSync } from 'fflate'
import {
  createCipheriv,
  createHash,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  privateEncrypt,
  randomBytes,
} from 'node:crypto'
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Returns the public key with which phones verify updates. Creates the private key at `path` if it is missing. */
export function findOrCreatePublicKey(path) {
  if (!existsSync(path)) {
    const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
    writeFileSync(path, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 })
    console.log(`Created the key ${path}. Keep a copy in a safe place: without it, phones accept no more updates.`)
  }
  return String(createPublicKey(readFileSync(path)).export({ type: 'pkcs1', format: 'pem' }))
}

/** Packs, encrypts and signs a built app in the way that the updater on the phones expects. */
export function packUpdate(folder, keyPath) {
  const key = createPrivateKey(readFileSync(keyPath))
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile())
  const content = files.map((entry) => {
    const path = join(entry.parentPath, entry.name)
    return [path.slice(folder.length + 1).replaceAll('\\', '/'), readFileSync(path)]
  })
  const zip = zipSync(Object.fromEntries(content))
  const [secret, start] = [randomBytes(16), randomBytes(16)]
  const cipher = createCipheriv('aes-128-cbc', secret, start)
  return {
    packed: Buffer.concat([cipher.update(zip), cipher.final()]),
    proof: {
      sessionKey: `${start.toString('base64')}:${privateEncrypt(key, secret).toString('base64')}`,
      checksum: privateEncrypt(key, createHash('sha256').update(zip).digest()).toString('hex'),
    },
  }
}
