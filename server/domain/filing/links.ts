/*
 * Stores a password as hex "salt:key" made by scrypt, and checks one by hashing it again with the
 * stored salt.
 */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'

const derive = promisify<string, Buffer, number, Buffer>(scrypt)

export async function hashPassword(password: string, salt = randomBytes(16)) {
  return `${salt.toString('hex')}:${(await derive(password, salt, 32)).toString('hex')}`
}

export async function isCorrectPassword(typed: string, hash: string) {
  const salt = Buffer.from(hash.split(':')[0]!, 'hex')
  // timingSafeEqual throws on unequal lengths; with a 16-byte salt both sides have 32 + 1 + 64 =
  // 97 bytes.
  return timingSafeEqual(Buffer.from(await hashPassword(typed, salt)), Buffer.from(hash))
}
