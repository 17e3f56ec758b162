import { randomBytes } from 'node:crypto'
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readdirSync,
  realpathSync,
  rmSync,
  symlinkSync,
  unlinkSync,
} from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * One process for one data folder: two would ruin the embedded database. Each keeps a socket of its own in
 * the folder, and goes when another one there is answered. A file with a process number would outlive a
 * crash and might name a stranger later. Listening before looking, of two that start together one notices.
 */
export async function lockFolder(folder: string) {
  const sockets = join(realpathSync(folder), 'running')
  mkdirSync(sockets, { recursive: true })
  // Its error names the folder; the one of listening below would name the shortcut.
  accessSync(sockets, constants.W_OK)
  const own = randomName()
  const lock = createServer((connection) => connection.end())
  const unlock = () => {
    lock.close()
    rmSync(join(sockets, own), { force: true })
  }

  // A socket's address holds some hundred characters, and the folder's path may be longer.
  const shortcut = join(tmpdir(), `dizi-${randomName()}`)
  symlinkSync(sockets, shortcut)
  try {
    await listen(lock, join(shortcut, own))
    for (const other of readdirSync(sockets).filter((name) => name !== own)) {
      // Nobody answers at what another account left behind in a crash, but the system already refuses to ask.
      if (existsSync(join(sockets, other))) accessSync(join(sockets, other), constants.W_OK)
      if (await isAnswered(join(shortcut, other))) {
        unlock()
        throw new Error(`另一个服务进程正在使用数据目录 ${realpathSync(folder)}`)
      }
      rmSync(join(sockets, other), { force: true })
    }
  } finally {
    unlinkSync(shortcut)
  }
  lock.unref()
  return unlock
}

const randomName = () => randomBytes(6).toString('hex')

const listen = (server: Server, path: string) =>
  new Promise<void>((resolve, reject) => server.once('error', reject).listen(path, resolve))

const isAnswered = (path: string) =>
  new Promise<boolean>((resolve) => {
    const attempt = connect(path)
    attempt.once('connect', () => (attempt.destroy(), resolve(true)))
    attempt.once('error', ({ code }: NodeJS.ErrnoException) => resolve(code !== 'ECONNREFUSED' && code !== 'ENOENT'))
  })
