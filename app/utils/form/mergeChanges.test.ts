/*
 * Checks the three-way merge of two people's edits: fields or list entries changed by one person
 * are combined, and contradictions are reported as disputes. The tables give the changes of each
 * person, which are laid over a common starting version and passed to `mergeChanges` with the
 * settings that the case needs. When nothing is disputed, `merged` must hold both people's
 * changes. When something is, `merged` must keep the version on this phone and `withTheirs` the
 * other one, so the later tables compare both.
 */
import { expect, test } from 'vitest'
import { mergeChanges } from './mergeChanges'

/**
 * `catId` and `catName` form a group by their names alone. `lines` gets no id in the settings of
 * the first table, so two different changes to it can only be disputed as a whole.
 */
const before = {
  price: '1',
  remark: '1',
  catId: '1',
  catName: '面包',
  lines: [{ name: 'a' }],
  people: ['1', '2'],
  prices: { low: '1', high: '2' } as Record<string, string>,
  fields: [
    { id: '1', name: '姓名', isOn: 'Y' },
    { id: '2', name: '电话', isOn: 'Y' },
  ],
}
const [first, second] = before.fields as [(typeof before.fields)[0], (typeof before.fields)[0]]
type Fields = typeof before

// The last value of a case is either the changed fields expected after the merge or, as an array,
// the one group of names expected in `disputed`. In the list of ids, the texts serve as their own
// keys: the order starts from [2, 4], 1 and 3 are put in to give [1, 2, 4, 3], and 1 drops out
// because the other person removed it.
test.each<[string, Partial<Fields>, Partial<Fields>, Partial<Fields> | (keyof Fields)[]]>([
  ['different fields', { remark: '好' }, { price: '2' }, { remark: '好', price: '2' }],
  ['the same field in the same way', { price: '2' }, { price: '2' }, { price: '2' }],
  ['the same amount, written with more or fewer zeros', { price: '2' }, { price: '2.00' }, { price: '2' }],
  [
    'a name that differs only by a zero, and another field',
    { remark: '1.0' },
    { price: '2' },
    { remark: '1.0', price: '2' },
  ],
  ['the same field in different ways', { price: '2' }, { price: '3' }, ['price']],
  ['an id and its name', { catId: '2', catName: '蛋糕' }, { catId: '3', catName: '饮料' }, ['catId', 'catName']],
  [
    'other parts of a field',
    { prices: { low: '0', high: '2' } },
    { prices: { low: '1', high: '3', top: '4' } },
    { prices: { low: '0', high: '3', top: '4' } },
  ],
  ['the same part of a field', { prices: { low: '0' } }, { prices: { low: '3', high: '2' } }, ['prices']],
  ['lines without ids', { lines: [] }, { lines: [{ name: 'a' }, { name: 'b' }] }, ['lines']],
  ['a list of ids', { people: ['1', '2', '3'] }, { people: ['2', '4'] }, { people: ['2', '4', '3'] }],
  [
    'other entries of a list',
    { fields: [{ ...first, name: '名字' }, second, { id: '', name: '我的', isOn: 'Y' }] },
    { fields: [first, { id: '3', name: '新', isOn: 'Y' }, { ...second, isOn: 'N' }] },
    {
      fields: [
        { ...first, name: '名字' },
        { id: '3', name: '新', isOn: 'Y' },
        { ...second, isOn: 'N' },
        { id: '', name: '我的', isOn: 'Y' },
      ],
    },
  ],
  ['an entry that the other removed', { remark: '好' }, { fields: [first] }, { remark: '好', fields: [first] }],
  [
    'an entry that one removed and the other changed',
    { fields: [first] },
    { fields: [first, { ...second, isOn: 'N' }] },
    ['fields'],
  ],
  [
    'parts of an entry that only make sense together',
    { fields: [{ ...first, name: '名字' }, second] },
    { fields: [{ ...first, isOn: 'N' }, second] },
    ['fields'],
  ],
  [
    'a list to which both add an entry of one id',
    { fields: [first, second, { id: '3', name: '甲', isOn: 'Y' }] },
    { fields: [first, second, { id: '3', name: '乙', isOn: 'Y' }] },
    ['fields'],
  ],
  ['the order', { remark: '好' }, { fields: [second, first] }, { remark: '好', fields: [second, first] }],
])("merges two people's changes to %s, unless they contradict each other", (_, mine, theirs, expected) => {
  const versions = { before, mine: { ...before, ...mine }, theirs: { ...before, ...theirs } }
  // The group in `together` also applies inside the entries of `fields`. Without it, a new `name`
  // and a changed `isOn` of one entry would be merged instead of disputed.
  const { merged, disputed } = mergeChanges(versions, { entries: { fields: 'id' }, together: [['name', 'isOn']] })
  if (Array.isArray(expected)) expect(disputed).toEqual([expected])
  else expect({ merged, disputed }).toEqual({ merged: { ...before, ...expected }, disputed: [] })
})

// Without an expected list, the two versions must be disputed. In the third case, "待定" takes the
// place of the missing "新到" and counts as its new name, while "在做" counts as an addition because
// the next former name, "完成", is still in the list.
test.each([
  ['give one status two names', '待定,完成', '等待,完成', undefined],
  ['give two statuses new names', '待定,完成', '新到,做完', '待定,做完'],
  ['rename a status and add one behind it', '待定,完成', '新到,在做,完成', '待定,在做,完成'],
  ['rename a status and remove it', '待定,完成', '完成', undefined],
  ['move a status and rename another', '完成,新到', '待定,完成', '完成,待定'],
])('merges a list of statuses, or disputes it, when two people %s', (_, mine, theirs, expected) => {
  const named = (statuses: string) => ({ statuses: statuses.split(',').map((status) => ({ status })) })
  const versions = { before: named('新到,完成'), mine: named(mine), theirs: named(theirs) }
  const { merged, withTheirs, disputed } = mergeChanges(versions, {
    entries: { statuses: 'status' },
    identifiedByName: ['statuses'],
  })
  // In these cases a dispute leaves each person's list exactly as they had it.
  const asked = { merged: versions.mine, withTheirs: versions.theirs, disputed: [['statuses']] }
  const agreed = expected && { merged: named(expected), withTheirs: named(expected), disputed: [] }
  expect({ merged, withTheirs, disputed }).toEqual(agreed ?? asked)
})

test.each([
  ['单选框', '甜,咸,酸,辣'],
  ['公式框', undefined],
])("merges two people's changes to the content of a %s, if it has options", (fieldType, expected) => {
  const withData = (fieldData: string) => ({ fields: [{ id: '1', fieldType, fieldData }] })
  // "酸" stands where "苦" was, so it is a renaming and "辣" an addition, which gives "甜,咸,酸,辣".
  // Options are matched by former name without being listed in `identifiedByName`.
  const versions = { before: withData('甜,咸,苦'), mine: withData('甜,咸,苦,辣'), theirs: withData('甜,咸,酸') }
  const { merged, disputed } = mergeChanges(versions, { entries: { fields: 'id' } })
  expect({ merged, disputed }).toEqual(
    expected ? { merged: withData(expected), disputed: [] } : { merged: versions.mine, disputed: [['fields']] },
  )
})

const line = { id: '1', qty: '2', remark: '', isShipped: 'N' }
const sale = { lines: [line], paid: '0.00', discount: '0.00', remark: '' }
// The boolean tells whether a dispute is expected. "100" and "100.00" count as the same payment,
// so the last case has none.
test.each<[string, Partial<typeof sale>, Partial<typeof sale>, boolean]>([
  ['payment and discount', { paid: '100' }, { discount: '20' }, true],
  ['payment and quantity', { paid: '100' }, { lines: [{ ...line, qty: '1' }] }, true],
  ['goods and payment', { lines: [] }, { paid: '100' }, true],
  ['payment and shipping', { paid: '100' }, { lines: [{ ...line, isShipped: 'Y' }] }, false],
  ['payment in the same way', { paid: '100' }, { paid: '100.00', remark: '好' }, false],
])("two people's changes to %s of a sale are disputed only if its sum depends on both", (_, mine, theirs, asks) => {
  const versions = { before: sale, mine: { ...sale, ...mine }, theirs: { ...sale, ...theirs } }
  // `qty` is no field of the sale itself: it selects the part of each entry in `lines` that counts
  // for the group. `isShipped` isn't listed, so shipping doesn't conflict with a payment.
  const together = [['lines', 'qty', 'paid', 'discount']]
  const { merged, withTheirs, disputed } = mergeChanges(versions, { entries: { lines: 'id' }, together })
  // The whole group is disputed, even `lines` when only `paid` and `discount` have changed,
  // because its fields are taken from one version together.
  expect(disputed).toEqual(asks ? [['lines', 'paid', 'discount']] : [])
  // `mine` is spread last because the merge keeps this phone's spelling of an equal amount: "100",
  // not "100.00".
  expect(merged).toEqual(asks ? versions.mine : { ...sale, ...theirs, ...mine })
  expect(withTheirs).toEqual(asks ? versions.theirs : merged)
})

test('choosing either version of a disputed entry loses no changes to other entries', () => {
  const [mine, theirs] = [
    { ...first, name: '名字' },
    { ...first, name: '称呼' },
  ]
  const added = { id: '3', name: '新', isOn: 'Y' }
  // Entry 1 has two new names, entry 2 was removed by one person and changed by the other, and
  // only entry 3 is undisputed.
  const versions = {
    before,
    mine: { ...before, fields: [mine] },
    theirs: { ...before, fields: [theirs, { ...second, isOn: 'N' }, added] },
  }
  const { merged, withTheirs } = mergeChanges(versions, { entries: { fields: 'id' } })
  // Entry 2 stays removed in this version, but the other person's new entry must still be there.
  expect(merged.fields).toEqual([mine, added])
  expect(withTheirs.fields).toEqual([theirs, { ...second, isOn: 'N' }, added])
})
