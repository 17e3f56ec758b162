/*
 * Turns every endpoint into a row with its route pattern, file, product and admitted callers. The
 * first test groups the rows by pattern and compares the list with a snapshot; the second looks up
 * the names in `who` in the row's product. It parses that text, so rewording what `callersOf`
 * returns can leave names unchecked.
 */
import { expect, test } from 'vitest'
import { allPermitsOf, products } from '../../products'
import { createGroupFinder } from '../createGroupFinder'
import { allEndpoints, routePatternOf } from './endpoints'
import { callersOf } from './guards'

const rows = allEndpoints().map((one) => {
  const { file, endpoint, projectId = '' } = one
  return { shared: routePatternOf(one), file, projectId, who: callersOf(endpoint.guard, projectId) }
})

/** `npm run endpoints` updates the list. Its diff shows whose access to which endpoints has changed. */
test('endpoints.txt lists all endpoints as they are in the code', async () => {
  const rowsOf = createGroupFinder(rows, 'shared')
  const lines = [...new Set(rows.map(({ shared }) => shared))].sort().map((path) => {
    const found = rowsOf(path)
    const rights = new Set(found.map(({ who }) => who))
    // If products sharing a pattern admit different callers, each is listed with its own;
    // otherwise the common text appears once.
    const who = rights.size > 1 ? found.map(({ projectId, who }) => `${projectId}: ${who}`).join('; ') : [...rights][0]
    return `${path.padEnd(45)} ${found[0]!.file.padEnd(32)} ${who}`
  })
  await expect(lines.join('\n') + '\n').toMatchFileSnapshot('../api/endpoints.txt')
})

test('every permission and role that a guard asks for exists in its product', () => {
  const unknown = rows.filter(({ who, projectId }) => {
    const product = products[projectId]
    const [, permits] = /^permit (.*)/.exec(who) ?? []
    // 'permit a or b' gives a and b: one unknown name reports the row, as does a permit without a
    // product.
    if (permits)
      return !product || permits.split(/ or | and /).some((permit) => !allPermitsOf(product).includes(permit))
    // Endpoints that all products share admit the role "主管", though some products don't have it.
    const roles = who.startsWith('管理员, ') ? who.split(', ').slice(1) : []
    return product && !roles.every((role) => role === '主管' || product.roles.includes(role))
  })
  expect(unknown).toEqual([])
})
