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
 * Lets only one process use a data folder: two would corrupt the embedded database. Each process listens on a socket
 * there, and throws if another one answers. A file with a process id wouldn't do: it would stay behind after a crash.
 */
export async function lockFolder(folder: string) {
  const sockets = join(realpathSync(folder), 'running')
  mkdirSync(sockets, { recursive: true })
  // Throws if the folder isn't writable. An error from `listen` below would name the symbolic link, not the folder.
  accessSync(sockets, constants.W_OK)
  const own = randomName()
  const lock = createServer((connection) => connection.end())
  const unlock = () => {
    lock.close()
    rmSync(join(sockets, own), { force: true })
  }

  // A socket's path may have only about 100 characters: reach the data folder through a short symbolic link.
  const shortcut = join(tmpdir(), `dizi-${randomName()}`)
  symlinkSync(sockets, shortcut)
  try {
    // Listening comes before looking for others: of two processes that start together, at least one notices the other.
    await listen(lock, join(shortcut, own))
    for (const other of readdirSync(sockets).filter((name) => name !== own)) {
      // A crashed process of another account may have left a socket that this one can't access: throw an error with its
      // path.
      if (existsSync(join(sockets, other))) accessSync(join(sockets, other), constants.W_OK)
      if (await isAnswered(join(shortcut, other))) {
        unlock()
        throw new Error(`另一个服务进程正在使用数据目录 ${realpathSync(folder)}，请先停止它`)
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
