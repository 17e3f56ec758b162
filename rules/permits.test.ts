import { expect, test } from 'vitest'
import { togglePermit } from './permits'

test.each([
  ['writing brings reading', [], 'prod_add', ['prod_add', 'prod_read']],
  ['what is held is not held twice', ['prod_read'], 'prod_edit', ['prod_read', 'prod_edit']],
  ['other actions come alone', [], 'voucher_approve', ['voucher_approve']],
  ['one without an action comes alone', ['ac_admin'], 'settle', ['ac_admin', 'settle']],
  ['writing goes alone', ['prod_read', 'prod_edit'], 'prod_edit', ['prod_read']],
  [
    'reading takes the rest along, and nothing else',
    ['stock_read', 'prod_old', 'prod_read', 'stockin_read'],
    'prod_read',
    ['stock_read', 'stockin_read'],
  ],
])('%s', (_, held, permit, after) => {
  expect(togglePermit(held, permit, ['add', 'edit', 'del'])).toEqual(after)
})
