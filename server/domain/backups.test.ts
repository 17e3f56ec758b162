/*
 * Tests backups through the server's calls and then looks at the files in the data folder. The
 * tests share one sample team, its user `lin` and that folder, and they build on their order: the
 * first expects its backup to be the only file, and the second fills the same folder up to the
 * limit.
 */
import { eq } from 'drizzle-orm'
import { strFromU8, unzipSync } from 'fflate'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { settings } from '../settings'
import { cashRecord } from '../tables/cash'
import { usedAllowance } from '../tables/limits'
import { tableNamesWithoutTeam } from '../database/teamTables'
import { openSampleTeam, teamIdOfProduct } from '../testing/server'

const { testServer, lin, teamId } = await openSampleTeam('cash')

const listed = async () => (await lin('/center/backup/getList', { teamId, page: 1, rows: 30 })).obj.list

test('a backup holds every row of the team, and none of another', async () => {
  // Quotes, a comma and a line break would each damage a CSV cell that isn't quoted and escaped.
  const detail = '面粉, "高筋"\n两袋'
  const other = await teamIdOfProduct(lin, 'crm')
  const ours = { teamId, isInOut: 'out' as const, amount: '0.10', recDate: '2026-01-31', detail, creatorId: lin.userId }
  // `writeBackup` reads keys in slices of 1000, so 2500 rows take slices of 1000, 1000 and 500.
  // Rows lost or repeated where slices meet would change the count below.
  await testServer.db
    .insert(cashRecord)
    .values([...Array.from({ length: 2500 }, () => ours), { ...ours, teamId: other, detail: 'not ours' }])

  expect(await lin('/center/backup/create', { teamId })).toMatchObject({ state: 'success', msg: '备份成功' })
  const [{ fileName, backupDate }] = await listed()
  expect(backupDate).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)

  const folder = join(settings.dataFolder, 'backups', teamId)
  const files = unzipSync(readFileSync(join(folder, fileName)))
  const records = strFromU8(files['cash_record.csv']!)
  // Splitting gives one part more than there are matches: 2501 parts for 2500 rows. In the file,
  // the quotes are doubled.
  expect(records.split(detail.replaceAll('"', '""')).length - 1).toBe(2500)
  expect(records).toContain('"0.10"')
  expect(records).not.toContain('not ours')
  expect(strFromU8(files['team_member.csv']!)).toContain('赵立春')
  expect(readdirSync(folder)).toEqual([fileName])

  // A backup of many records takes thousands of steps, which must not count as so many calls.
  const counted = await testServer.db.select().from(usedAllowance).where(eq(usedAllowance.who, lin.userId))
  expect(counted.find(({ kind }) => kind === 'saving')?.used ?? 0).toBeLessThan(500_000)
})

const unfinished = () =>
  readdirSync(join(settings.dataFolder, 'backups'), { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('.unfinished'),
  )

test('other calls are answered while backups are written one at a time, and only the latest 30 stay', async () => {
  const folder = join(settings.dataFolder, 'backups', teamId)
  // These names need only match the pattern and sort by text, so "2025-01-40" will do. With the
  // first test's backup there are 31 files, and the new one makes deletion necessary, starting
  // with "2025-01-11".
  for (let day = 1; day <= 30; day++) writeFileSync(join(folder, `2025-01-${day + 10}_120000_早.zip`), '')
  let underWay = 2
  // Not awaited here, so that both backups are under way during the loop, which ends when
  // `underWay` reaches 0.
  const backups = [teamId, await teamIdOfProduct(lin, 'crm')].map(async (team) => {
    const { state } = await lin('/center/backup/create', { teamId: team })
    underWay--
    return state
  })
  /** Number of calls answered while a backup was being written: the same unfinished file was there before and after. */
  let answered = 0
  while (underWay) {
    const before = unfinished()
    await lin('/cash/team/getInfo', { teamId })
    const after = unfinished()
    // Two unfinished files at once would mean that the teams' backups don't wait for each other.
    expect(after.length).toBeLessThan(2)
    // Checks the length first, because with no files both sides would be undefined and count as
    // equal.
    if (after.length && after[0] === before[0]) answered++
  }
  // A single call might have been answered before the backup began to read the tables.
  expect(answered).toBeGreaterThan(1)
  expect(await Promise.all(backups)).toEqual(['success', 'success'])
  expect(readdirSync(folder).length).toBe(30)
  expect(readdirSync(folder)).not.toContain('2025-01-11_120000_早.zip')
})

test('a backup that can’t be written leaves nothing and says so', async () => {
  const before = await listed()
  const folder = settings.dataFolder
  // The data folder becomes a plain file, in which no folder for backups can be created. The real
  // path must be back before the list is read again.
  settings.dataFolder = join(folder, 'a file')
  writeFileSync(settings.dataFolder, '')
  expect(await lin('/center/backup/create', { teamId })).toMatchObject({ state: 'error', msg: expect.any(String) })
  settings.dataFolder = folder
  expect(await listed()).toEqual(before)
})

test('only the administrator makes and sees backups', async () => {
  const zhao = await testServer.signIn('zhao')
  for (const name of ['getList', 'create']) {
    expect((await zhao(`/center/backup/${name}`, { teamId })).state).toBe('noPermit')
  }
})

test('backups include every table, except these, whose rows belong to no team', () => {
  // In alphabetical order, to match `sort`. A further table without a team makes this fail until
  // it is added here.
  expect(tableNamesWithoutTeam.sort()).toEqual([
    'account',
    'account_login',
    'added_formula',
    'answered_form',
    'company',
    'exam_score',
    'password_tries',
    'server_secret',
    'service_message',
    'session',
    'sms_code',
    'unsent_notice',
    'used_allowance',
  ])
})
