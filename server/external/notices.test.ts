import { eq } from 'drizzle-orm'
import { afterEach, expect, test, vi } from 'vitest'
import { settings } from '../settings'
import { accountLogin } from '../tables/people'
import { openTestServer } from '../testing/server'
import { deliverNotices, notify } from './notices'

const { db, signIn } = await openTestServer()
const people = [await signIn('lin'), await signIn('sun'), await signIn('zhou')].map(({ userId }) => userId)
settings.notices = { address: 'http://127.0.0.1/notices', secret: '暗号' }
afterEach(() => vi.restoreAllMocks())

async function reached() {
  const post = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response())
  await notify(db, people, { text: '您收到一条新线索', page: '/crm/lead/info' })
  await deliverNotices(db)
  const message = JSON.parse(String(post.mock.lastCall![1]!.body)) as { people: { weChatId: string }[] }
  return message.people.map(({ weChatId }) => weChatId).sort()
}

test('a notice goes to each person’s WeChat id, but on a public server not to sample people', async () => {
  expect(await reached()).toEqual(['lin', 'sun', 'zhou'])
  await db.update(accountLogin).set({ subject: 'real' }).where(eq(accountLogin.userId, people[2]!))
  settings.publicUrl = 'https://dizi.example'
  expect(await reached()).toEqual(['real'])
})
