/*
 * Checks the lookup of a position by calling `/map/lookAt` as a signed-in person, with a local
 * HTTP server in place of the map service. A test puts the reply into `answer`, makes the call,
 * and can then read in `asked` what was sent. The tests share state and depend on their order: the
 * first points `settings.maps` at the local server, the second blanks the address and puts it
 * back, and the third needs it again.
 */
import { eq } from 'drizzle-orm'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, expect, test } from 'vitest'
import { settings } from '../settings'
import { usedAllowance } from '../tables/limits'
import { openTestServer } from '../testing/server'

/** The last query to the map service, and its next reply. */
let asked: URLSearchParams
let answer: object | string

const service = createServer((request, response) => {
  asked = new URL(request.url!, 'http://localhost').searchParams
  response.end(typeof answer === 'string' ? answer : JSON.stringify(answer))
})
await new Promise<void>((listening) => service.listen(0, '127.0.0.1', listening))
const testServer = await openTestServer()
const lin = await testServer.signIn('lin')
afterAll(() => void service.close())

const lookAt = (position: object) => lin('/map/lookAt', position)

test('a position is named after the nearest place, or else by its address', async () => {
  const { port } = service.address() as AddressInfo
  settings.maps = { serviceAddress: `http://127.0.0.1:${port}/around`, serviceKey: 'the-key', tileAddress: '' }
  const cafe = { title: '茶馆', address: '湖滨路3号', _distance: 25, location: { lat: 30.25, lng: 120.16 } }

  const named = { formatted_addresses: { recommend: '西湖区' } }
  answer = { result: { ...named, pois: [cafe], address_component: { province: '浙江省', city: '杭州市' } } }
  const found = await lookAt({ latitude: '30.2501', longitude: 120.1602, page: 2 })
  expect(found.obj).toEqual({
    location: '茶馆(湖滨路3号)',
    places: [cafe],
    address: '西湖区',
    region: '浙江省,杭州市',
  })
  expect(Object.fromEntries(asked)).toEqual({
    location: '30.2501,120.1602',
    get_poi: '1',
    poi_options: 'address_format=short;radius=300;page_size=20;page_index=2',
    key: 'the-key',
  })

  // Without `pois`, the list of places must be empty, and the recommended address becomes the
  // location.
  answer = { result: named }
  expect((await lookAt({ latitude: 30, longitude: 120 })).obj).toMatchObject({ location: '西湖区', places: [] })

  // The loop assigns to the shared `answer` itself. Neither reply yields a `result`: the first
  // lacks it, and the second can't be parsed, which counts as an empty object.
  for (answer of [{ message: 'wrong key' }, 'no JSON']) {
    const refused = await lookAt({ latitude: 30, longitude: 120 })
    expect(refused).toMatchObject({ state: 'error', msg: '根据GPS获取位置失败' })
  }
  expect((await lookAt({ latitude: 91, longitude: 120 })).msg).toBe('纬度不正确')
})

test('a server without a map service answers without names, except in a trial', async () => {
  const { maps } = settings
  settings.maps = { ...maps, serviceAddress: '' }
  const position = { latitude: 30, longitude: 120 }
  // The invented row has 24 places, of which a page holds 20.
  expect((await lookAt(position)).obj.places).toHaveLength(20)
  settings.publicUrl = 'https://dizi.example.com'
  const { state, obj } = await lookAt(position)
  settings.publicUrl = ''
  settings.maps = maps
  expect({ state, obj }).toEqual({ state: 'success', obj: { places: [], location: '', address: '', region: '' } })
})

test('each person may look up a thousand positions a day', async () => {
  const zhao = await testServer.signIn('zhao')
  answer = { result: {} }
  // An update adds no row, so this relies on lin's count from earlier lookups. After 999, the next
  // call is the thousandth and passes; the one after it is refused.
  await testServer.db.update(usedAllowance).set({ used: 999 }).where(eq(usedAllowance.kind, 'map lookup'))
  const position = { latitude: 30, longitude: 120 }
  expect((await lookAt(position)).state).toBe('success')
  expect(await lookAt(position)).toMatchObject({ state: 'error', msg: '今天查询位置的次数太多了，请明天再试' })
  expect((await zhao('/map/lookAt', position)).state).toBe('success')
})
