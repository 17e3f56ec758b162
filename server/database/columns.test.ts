import { sql } from 'drizzle-orm'
import { readMigrationFiles } from 'drizzle-orm/migrator'
import { expect, test } from 'vitest'
import { settings } from '../settings'
import { storedFile } from '../tables/files'
import { notice } from '../tables/notice'
import { openSampleTeam } from '../testing/server'

const { testServer, lin, sun, teamId } = await openSampleTeam('notice')
const { db } = testServer

test('pictures on this server still open after it has moved, and others keep their address', async () => {
  const file = { fileId: `${'ab'.repeat(16)}.png`, teamId, userId: lin.userId, fileType: '.png', fileSize: 1 }
  await db.insert(storedFile).values(file)
  const [ours, theirs] = [file.fileId, `${'cd'.repeat(16)}.png`].map((fileId) => `/files/${teamId}/${fileId}`)
  const detailAt = (server: string) =>
    `<p>https://first.example${ours}</p><img src="${server}${ours}" /><img src="https://other.example${theirs}" />`
  const avatarAt = (server: string) => `${server}/files/0/${'ef'.repeat(16)}.jpg`
  const fromWeChat = 'https://wechat.example/files/0/132'

  // Store full addresses, as the database held them before the migration that is applied below.
  const { noticeId } = (await lin('/notice/notice/create', { teamId, subject: '图' })).obj
  await db.execute(
    sql`update ${notice} set detail = ${detailAt('https://first.example')} where notice_id = ${noticeId}`,
  )
  const people = { [lin.userId]: avatarAt('https://first.example'), [sun.userId]: fromWeChat }
  for (const [userId, address] of Object.entries(people)) {
    await db.execute(sql`update account set avatar_url = ${address}, small_avatar_url = ${address} || '@!wh200'
      where user_id = ${userId}`)
  }
  const migrations = readMigrationFiles({ migrationsFolder: 'server/migrations' }).map((file) => file.sql)
  const change = migrations.find(([first]) => first!.includes('avatar_url = regexp_replace'))!
  await db.transaction(async (open) => {
    for (const statement of change) await open.execute(sql.raw(statement))
  })

  for (const server of ['https://second.example', 'https://third.example', '']) {
    settings.publicUrl = server
    const { obj } = await lin('/notice/notice/getInfo', { noticeId })
    expect(obj.detail).toBe(detailAt(server))
    expect((await lin('/center/my/getInfo')).obj.smallAvatarUrl).toBe(`${avatarAt(server)}@!wh200`)
    expect((await sun('/center/my/getInfo')).obj.avatarUrl).toBe(fromWeChat)
    // Save the notice as the edit form does, with this server's name in its addresses. In the next round, the server
    // has another name, which the addresses must then contain.
    expect((await lin('/notice/notice/update', { ...obj, noticeId })).state).toBe('success')
  }
})
