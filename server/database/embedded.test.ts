/*
 * Runs the embedded database in real folders on the disk and checks what it promises about saved
 * writes, locking, access and full disks. The tests depend on their order: the first creates the
 * database in `folder`, the second damages it, and the third begins anew in a folder beside it.
 * Failures of the disk are imitated by replacing functions of `fs`.
 */
import { sql } from 'drizzle-orm'
import fs, { chmodSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { openDatabase } from '.'
import { reasonInWords } from '../exitWithReason'

/** Longer than the path of a socket can be, to test how `lockFolder` avoids that limit. */
const folder = join(mkdtempSync(join(tmpdir(), 'dizi-embedded-')), 'data'.repeat(50))
afterAll(() => rmSync(dirname(folder), { recursive: true }))

test('each write is on the disk before it returns, and a second process can’t open the folder', async () => {
  const { db, close } = await openDatabase({ url: '', folder })
  const sync = vi.spyOn(fs, 'fdatasyncSync')
  // `embedded.ts` imports `fdatasyncSync` by name, and such imports see the spy only after this
  // call.
  syncBuiltinESMExports()
  for (let write = 1; write <= 20; write++) {
    await db.execute(sql`select nextval('record_ids') from drizzle.__drizzle_migrations`)
    // `migrate` recognizes migrations by `created_at`, so it would now take them all for missing.
    // The later attempts to open this folder fail before they get that far.
    await db.execute(sql`update drizzle.__drizzle_migrations set created_at = ${write}`)
    expect(sync.mock.calls.length).toBeGreaterThanOrEqual(write)
  }
  sync.mockRestore()
  syncBuiltinESMExports()

  await expect(openDatabase({ url: '', folder })).rejects.toThrow('另一个服务进程正在使用数据目录')
  await close()
})

test('opening a database closes its folder to other users, and an error says why it failed', async () => {
  const database = join(folder, 'database')
  chmodSync(database, 0o755)
  const write = vi.spyOn(fs, 'writeSync').mockImplementation(() => {
    throw Object.assign(new Error(), { code: 'ENOSPC' })
  })
  // If opening succeeded, this would free the folder again and return undefined, which fails the
  // expectations.
  const reason = () => openDatabase({ url: '', folder }).then(({ close }) => close(), reasonInWords)
  expect(await reason()).toBe(`磁盘已满（${database}），请腾出空间`)
  expect(statSync(database).mode & 0o777).toBe(0o750)
  write.mockRestore()

  rmSync(join(database, 'base/5/PG_VERSION'))
  expect(await reason()).toBe('"base/5" is not a valid data directory')
})

test('if the disk is full, the process ends instead of freezing at the next query', async () => {
  const fullFolder = join(dirname(folder), 'full')
  const { db } = await openDatabase({ url: '', folder: fullFolder })
  const exit = vi.spyOn(process, 'exit').mockImplementation(() => undefined as never)
  const say = vi.spyOn(console, 'error').mockImplementation(() => {})
  // PostgreSQL's message quotes this text after its level "ERROR" and in a further line. Neither
  // may pass for a panic, which would end the process.
  const typed = 'PANIC:  typed by somebody'
  await expect(db.execute(sql.raw(`select '${typed}\n] ${typed}'::int`))).rejects.toThrow()
  expect(exit, 'after an error that quotes a text').not.toHaveBeenCalled()
  // The next write needs a new file of the database's log.
  await db.execute(sql`select pg_switch_wal()`)
  const write = vi.spyOn(fs, 'writeSync').mockImplementation(() => {
    throw Object.assign(new Error(), { code: 'ENOSPC' })
  })
  await expect(db.execute(sql`select nextval('record_ids')`)).rejects.toThrow()
  expect(exit).toHaveBeenCalledWith(1)
  // `reasonOf` gets an empty error here, so only the words of the panic tell that the disk is
  // full.
  expect(say.mock.calls).toEqual([[`数据库已停止：磁盘已满（${join(fullFolder, 'database')}），请腾出空间`]])
  for (const mock of [exit, say, write]) mock.mockRestore()
})
