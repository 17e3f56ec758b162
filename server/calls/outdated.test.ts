import { beforeAll, expect, test } from 'vitest'
import { openSampleTeam } from '../testing'

const { lin, teamId } = await openSampleTeam('cash')
const refused = { state: 'error', isOutdated: true }

let recId: string
const content = { inOut: 'out', amount: '100', recDate: '2026-01-31' }
beforeAll(async () => {
  recId = (await lin('/cash/rec/create', { teamId, ...content })).obj.recId
})

const look = async () => (await lin('/cash/rec/getInfo', { recId })).asOf
const save = (amount: string, more: object = {}) => lin('/cash/rec/update', { recId, ...content, amount, ...more })
const readAmount = async () => (await lin('/cash/rec/getInfo', { recId })).obj.amount

test('nobody writes over what others have changed since they looked', async () => {
  const [before, other] = [await look(), await look()]
  expect(await save('200', { asOf: before })).toMatchObject({ state: 'success' })
  expect(await save('300', { asOf: other })).toMatchObject(refused)
  expect(await lin('/cash/rec/delete', { recId, asOf: other })).toMatchObject(refused)
  expect(await readAmount()).toBe('200.00')
  expect(await save('300', { asOf: await look() })).toMatchObject({ state: 'success' })
})

test('what one has changed oneself is no surprise', async () => {
  const before = await look()
  const { wrote } = await save('1', { asOf: `${before}:` })
  expect(await save('2', { asOf: `${before}:${wrote}` })).toMatchObject({ state: 'success' })
})

test('of several who save at the same moment, one does', async () => {
  const asOf = await look()
  const states = (await Promise.all(['3', '4', '5'].map((amount) => save(amount, { asOf })))).map(({ state }) => state)
  expect(states.sort()).toEqual(['error', 'error', 'success'])
})

test('a form whose reply was lost isn’t outdated by itself', async () => {
  const form = { formId: 'lost', asOf: await look() }
  const first = await save('6', form)
  expect(await save('6', form)).toEqual(first)
})

test('one number of a form sent to two paths does the work of both', async () => {
  const form = { formId: 'both', teamId }
  const create = (path: string, more: object) => lin(path, { ...form, ...more })
  const [record, account] = [
    await create('/cash/rec/create', content),
    await create('/cash/ac/create', { acName: '备用金' }),
  ]
  expect([record.state, account.state]).toEqual(['success', 'success'])
  expect(record.obj).not.toEqual(account.obj)
})

test.each([
  ['none', undefined],
  ['something else', '1:2; drop'],
])('callers that name %s as their state are served as they come', async (_, asOf) => {
  await look()
  expect(await save('7', { asOf })).toMatchObject({ state: 'success' })
})

test('a state of another database proves nothing', async () => {
  expect(await save('8', { asOf: '900000000:900000000:' })).toMatchObject(refused)
})
