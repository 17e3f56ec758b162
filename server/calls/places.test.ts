import { expect, test } from 'vitest'
import { openSampleTeam } from '../testing/server'
import { nameCaller, runInPlace } from './places'

const { lin, sun, teamId } = await openSampleTeam('cash')

test('a fifth call at once waits, but neither those of colleagues nor those to other services do', async () => {
  let fail = () => {}
  const failure = new Promise<void>((_, reject) => (fail = () => reject(new Error('failed'))))
  const four = Array.from({ length: 4 }, () => runInPlace(nameCaller(lin.session, ''), () => failure))
  let isAnswered = false
  const fifth = lin('/cash/ac/getList', { teamId }).finally(() => (isAnswered = true))

  expect(await sun('/cash/ac/getList', { teamId })).toMatchObject({ state: 'success' })
  expect(await lin('/map/lookAt', { lat: 'nowhere' })).toMatchObject({ state: 'error' })
  expect(isAnswered).toBe(false)

  // Failed calls give their places back, too.
  fail()
  await Promise.allSettled(four)
  expect(await fifth).toMatchObject({ state: 'success' })
})
