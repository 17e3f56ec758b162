import { createHash } from 'node:crypto'
import { realpathSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * One process for one data folder: two would ruin the embedded database. The lock is a socket that
 * somebody answers, since a file with a process number outlives a crash and may name a stranger later.
 */
export async function lockFolder(folder: string) {
  const name = createHash('sha256').update(realpathSync(folder)).digest('hex').slice(0, 16)
  const path = join(tmpdir(), `dizi-${name}.sock`)
  if (await isAnswered(path)) throw new Error(`另一个服务进程正在使用数据目录 ${realpathSync(folder)}`)
  rmSync(path, { force: true })
  const lock = createServer((connection) => connection.end())
  await new Promise<void>((resolve, reject) => lock.once('error', reject).listen(path, resolve))
  lock.unref()
  return () => lock.close()
}

const isAnswered = (path: string) =>
  new Promise<boolean>((resolve) => {
    const attempt = connect(path)
    attempt.once('connect', () => (attempt.destroy(), resolve(true)))
    attempt.once('error', () => resolve(false))
  })
