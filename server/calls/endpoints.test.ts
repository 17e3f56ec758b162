import { expect, test } from 'vitest'
import { allPermits, products } from '../../products'
import { groupBy } from '../groupBy'
import { allEndpoints, sharedPath } from './endpoints'
import { callersOf } from './guards'

const rows = allEndpoints().map((one) => {
  const { file, endpoint, projectId = '' } = one
  return { shared: sharedPath(one), file, projectId, who: callersOf(endpoint.guard, projectId) }
})

/** `npm run endpoints` writes the list anew: a review sees in it who gets a new right. */
test('the list of endpoints is as the code is', async () => {
  const rowsOf = groupBy(rows, 'shared')
  const lines = [...new Set(rows.map(({ shared }) => shared))].sort().map((path) => {
    const found = rowsOf(path)
    const rights = new Set(found.map(({ who }) => who))
    const who = rights.size > 1 ? found.map(({ projectId, who }) => `${projectId}: ${who}`).join('; ') : [...rights][0]
    return `${path.padEnd(45)} ${found[0]!.file.padEnd(32)} ${who}`
  })
  await expect(lines.join('\n') + '\n').toMatchFileSnapshot('../api/endpoints.txt')
})

test('every permission and role that an endpoint asks for is one that its product knows', () => {
  const unknown = rows.filter(({ who, projectId }) => {
    const product = products[projectId]
    const [, permits] = /^permit (.*)/.exec(who) ?? []
    if (permits) return !product || permits.split(/ or | and /).some((permit) => !allPermits(product).includes(permit))
    // "主管" is asked for on paths that all products share, also by those that have none.
    const roles = who.startsWith('管理员, ') ? who.split(', ').slice(1) : []
    return product && !roles.every((role) => role === '主管' || product.roles.includes(role))
  })
  expect(unknown).toEqual([])
})
