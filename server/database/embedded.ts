import { PGlite } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'
import { drizzle } from 'drizzle-orm/pglite'
import { accessSync, constants, existsSync, fdatasyncSync, mkdirSync } from 'node:fs'
import { open, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { casing, randomPageCost, type Database, type OpenDatabase } from './handle'
import { settings } from '../settings'
import { denyOtherUsers } from '../dataFolder'
import { exitWithReason } from '../exitWithReason'
import { lockFolder } from './folderLock'
import { logFailure } from '../log'

/** Opens the embedded database in `folder`. The folder "memory" keeps everything in memory, for tests. */
export async function openEmbeddedDatabase(folder: string): Promise<OpenDatabase> {
  const inMemory = folder === 'memory'
  if (!inMemory) mkdirSync(folder, { recursive: true })
  const unlock = inMemory ? () => {} : await lockFolder(folder)
  const opening = inMemory ? PGlite.create('memory://') : openOnDisk(join(folder, 'database'))
  const client = await opening.catch((error) => {
    unlock()
    throw error
  })
  // The embedded database has only one connection. It can use more memory for sorting, which makes large reports a
  // fifth faster.
  await client.exec(
    `set time zone '${settings.timeZone}'; set work_mem = '16MB'; set random_page_cost = ${randomPageCost}`,
  )
  const db = drizzle(client, { casing }) as unknown as Database
  const stopCleaning = inMemory ? () => {} : cleanUpHourly((statement) => client.exec(statement))
  return {
    db,
    async close() {
      stopCleaning()
      await client.close()
      unlock()
    },
  }
}

/**
 * Opens the database so that saved records survive a power cut. By default, PGlite leaves its writes in the system's
 * memory.
 */
async function openOnDisk(folder: string) {
  const isNew = !existsSync(join(folder, 'PG_VERSION'))
  mkdirSync(folder, { recursive: true })
  denyOtherUsers(folder)
  await requireAccess(folder)
  const quickButUnsafe = '-F'
  let lastWords = ''
  let isOpen = false
  const client = await PGlite.create({
    fs: new SyncedFiles(folder),
    startParams: [
      ...PGlite.defaultStartParams.filter((param) => param !== quickButUnsafe),
      ...['-c', 'wal_sync_method=fsync'],
    ],
    onStderr(line) {
      // A message begins with its time, "[42] " and its level. After that, and in further lines, which begin with a tab, it
      // may quote what people have typed.
      const [, level, words] = /^\d[^\]]*\] (FATAL|PANIC): +(.+)/.exec(line) ?? []
      lastWords = words ?? lastWords
      // After a panic, such as on a full disk, the next query would loop forever and freeze the whole server.
      if (isOpen && level === 'PANIC') exitWithReason(reasonOf(new Error(), lastWords, folder), '数据库已停止：')
      return true
    },
  }).catch((error) => {
    throw reasonOf(error, lastWords, folder)
  })
  isOpen = true
  if (isNew) await syncAll(folder)
  return client
}

/** Throws an error that names the first file that belongs to another user. PGlite would only say "Aborted()". */
async function requireAccess(folder: string) {
  for (const name of ['', ...(await readdir(folder, { recursive: true }))]) {
    accessSync(join(folder, name), constants.R_OK | constants.W_OK)
  }
}

/**
 * Finds out why the database ended, which PGlite's own error doesn't say: from the last line that PostgreSQL printed,
 * or from the system's error number.
 */
function reasonOf(error: Error & { errno?: number }, lastWords: string, path: string) {
  // ENOSPC has this number in WebAssembly.
  const noSpace = 51
  const isDiskFull = error.errno === noSpace || lastWords.includes('No space left on device')
  return isDiskFull ? Object.assign(new Error(), { code: 'ENOSPC', path }) : new Error(lastWords || error.message)
}

async function syncAll(folder: string) {
  const names = await readdir(folder, { recursive: true })
  await Promise.all(
    names.map(async (name) => {
      const file = await open(join(folder, name))
      await file.sync()
      await file.close()
    }),
  )
}

/** PGlite's access to the disk, with the `fsync` that it lacks. */
class SyncedFiles extends NodeFS {
  override async init(...started: Parameters<NodeFS['init']>) {
    const { emscriptenOpts } = await super.init(...started)
    const addSync = (module: any) => {
      module.NODEFS.stream_ops.fsync = ({ nfd }: { nfd: number }) => {
        fdatasyncSync(nfd)
        return 0
      }
    }
    return { emscriptenOpts: { ...emscriptenOpts, preRun: [...emscriptenOpts.preRun!, addSync] } }
  }
}

/** Cleans up every hour, because the embedded database has no autovacuum. */
function cleanUpHourly(run: (statement: string) => Promise<unknown>) {
  const timer = setInterval(async () => {
    try {
      await run('vacuum analyze')
      await run('checkpoint')
    } catch (error) {
      logFailure('hourly cleanup of the database failed', error)
    }
  }, 3_600_000)
  return () => clearInterval(timer)
}
