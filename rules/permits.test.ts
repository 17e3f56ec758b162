/*
 * Checks that granting a write action brings reading along, and that withdrawing reading takes the
 * other permissions for the same records with it.
 */
import { expect, test } from 'vitest'
import { togglePermit } from './permits'

test.each([
  ['granting a write action also grants reading', [], 'prod_add', ['prod_add', 'prod_read']],
  ['reading isn’t granted twice', ['prod_read'], 'prod_edit', ['prod_read', 'prod_edit']],
  ['other actions are granted alone', [], 'voucher_approve', ['voucher_approve']],
  ['a permission without an action is granted alone', ['ac_admin'], 'settle', ['ac_admin', 'settle']],
  ['a write action is withdrawn alone', ['prod_read', 'prod_edit'], 'prod_edit', ['prod_read']],
  [
    'withdrawing reading withdraws all actions on these records, and no others',
    ['stock_read', 'prod_old', 'prod_read', 'stockin_read'],
    'prod_read',
    ['stock_read', 'stockin_read'],
  ],
])('%s', (_, held, permit, after) => {
  // `toEqual` also compares the order: the granted permission goes behind those held, and the read
  // permission it brings comes last.
  expect(togglePermit(held, permit, ['add', 'edit', 'del'])).toEqual(after)
})
