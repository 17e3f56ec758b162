import { expect, test, vi } from 'vitest'
import { checkSettings } from './checkSettings'

test.each([
  ['starts', {}, []],
  ['starts', { PUBLIC_URL: 'http://192.168.1.2:8080/', TIME_ZONE: 'CST-8', PORT: '80', STAFF_USER_IDS: '1, 2,' }, []],
  ['starts', { DATABASE_URL: 'postgres://dizi@/dizi?host=/run/postgresql' }, []],
  ['ends', { PUBLIC_URL: 'app.example.com', PORT: '80a' }, ['PUBLIC_URL', 'PORT']],
  ['ends', { TIME_ZONE: 'Asia/Beijing', DATABASE_URL: 'localhost:5432/dizi' }, ['TIME_ZONE', 'DATABASE_URL']],
  ['ends', { DATABASE_URL: 'postgres://dizi:pass#word@localhost/dizi' }, ['DATABASE_URL']],
  ['starts', { NOTICE_URL: 'example.com', WECHAT_MINI_PROGRAMS: 'crm:gh_1' }, ['WECHAT_MINI_PROGRAMS', 'NOTICE_URL']],
  ['starts', { OSS_REGION: 'oss-cn-hangzhou' }, ['OSS_REGION']],
  ['starts', { WECHAT_WEB_APP_ID: 'wx1' }, ['WECHAT_WEB_APP_ID、WECHAT_WEB_APP_SECRET']],
])('a server %s with %j and names each mistake', (outcome, settings: Record<string, string>, named) => {
  const told = vi.spyOn(console, 'error').mockReturnValue()
  const ended = vi.spyOn(process, 'exit').mockReturnValue(undefined as never)
  checkSettings((name, usual = '') => settings[name] ?? usual)
  expect(told.mock.calls.map(([line]) => line.split(' ')[1])).toEqual(named)
  expect(ended).toHaveBeenCalledTimes(outcome === 'ends' ? 1 : 0)
  vi.restoreAllMocks()
})
