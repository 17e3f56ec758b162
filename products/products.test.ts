/*
 * Checks the product descriptions against each other and against the rules that the types can't
 * express. A block of checks runs once for each entry of `products`, so a new product file is
 * covered without being added here. It looks at colours, icons, settings, permissions and the
 * tour. The tests after it use a few named products as worked examples for the helper functions of
 * the index.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { describe, expect, it } from 'vitest'
import { families } from './families'
import {
  allPermitsOf,
  dependentFlags,
  isProduct,
  newMemberPermits,
  newTeamSettings,
  products,
  settingChangesByPath,
  productSettingRows,
  tourOf,
} from './index'

/**
 * The path is relative to the working directory, so the tests have to run from the project's root.
 */
const iconStyles = readFileSync('node_modules/vant/lib/icon/index.css', 'utf8')

/**
 * Contrast ratio as WCAG defines it, from 1 for white to 21 for black. The colour must have the
 * form #rrggbb: a short form such as #fff gives NaN, which fails the comparison.
 */
function contrastWithWhite(color: string) {
  // The offsets skip the "#": "#4d7a35" gives 4d, 7a and 35, and 4d becomes 77 / 255, about 0.302.
  const channels = [1, 3, 5].map((start) => parseInt(color.slice(start, start + 2), 16) / 255)
  const [red, green, blue] = channels.map((value) =>
    value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4,
  )
  // White has luminance 1, so the numerator is 1 + 0.05.
  return 1.05 / (0.2126 * red! + 0.7152 * green! + 0.0722 * blue! + 0.05)
}

/**
 * A `Set` keeps the first of equal values, so ['a', 'b', 'a'] is compared with ['a', 'b'] and
 * fails.
 */
const unique = (values: string[]) => expect(values).toEqual([...new Set(values)])

it('finds a product in every file of the folder', () => {
  const names = readdirSync('products').map((file) => file.replace('.ts', ''))
  // 'shared' is a folder, which the glob in the index doesn't enter; the other names are excluded
  // there as well.
  const files = names.filter((name) => !['index', 'types', 'families', 'shared', 'products.test'].includes(name))
  // Also fails if a `projectId` differs from its file name, or if two files use the same id, since
  // one would replace the other.
  expect(Object.keys(products).sort()).toEqual(files.sort())
  // Every object inherits `constructor`, so a lookup that includes inherited keys would take it
  // for a product.
  expect(isProduct('constructor')).toBe(false)
  unique(Object.values(products).map((product) => product.color))
})

describe.each(Object.entries(products))('%s', (_, product) => {
  it('has readable colours and known icons', () => {
    expect(contrastWithWhite(product.color)).toBeGreaterThan(4.5)
    for (const tab of product.tabs) expect(iconStyles).toContain(`.van-icon-${tab.icon}:before`)
  })

  it('has settings with unique names, and switches that depend only on earlier switches', () => {
    const rows = productSettingRows(product).filter((row) => row.kind !== 'link' && row.kind !== 'printer')
    // `settingChangesByPath` merges all rows into one object, where a repeated path would silently
    // replace the earlier row.
    unique(rows.flatMap(({ paths }) => ('update' in paths ? [paths.update] : [paths.on, paths.off])))
    unique(rows.map((row) => (row.kind === 'switch' ? row.flag : row.field)))
    rows.forEach((row, index) => {
      // The first row has no earlier flags, so it can't need anything. This order also rules out
      // cycles, on which `dependentFlags` would recurse without end.
      const flags = rows.slice(0, index).map((earlier) => earlier.kind === 'switch' && earlier.flag)
      if (row.kind === 'switch' && row.needs) expect(flags).toContain(row.needs.flag)
    })
  })

  it('shows only settings that a new team has, and asks only for permissions that exist', () => {
    const links = productSettingRows(product).filter((row) => row.kind === 'link')
    const shown = links.flatMap((row) => [...(row.lines ?? []), ...(row.value ? [row.value] : [])])
    for (const { field } of shown) expect(newTeamSettings(product)).toHaveProperty(field)

    // Only the object form of `needs` names a permission; 'supervisor' or no condition adds
    // nothing.
    const asked = product.tabs.flatMap(({ needs }) => (typeof needs === 'object' ? [needs.permit] : []))
    const permits = allPermitsOf(product)
    unique(permits)
    // Order and additional permissions don't matter here, only that each requested id is in the
    // catalogue.
    expect(permits).toEqual(expect.arrayContaining([...asked, ...(product.permits?.initially ?? [])]))
  })

  it('links to the permission editor only if it has permissions and people can create its teams', () => {
    // Both are required: jxc has permissions but no group, so it must have neither the row nor a
    // place in `families.permits`.
    const areGrantedHere = Boolean(product.permits && product.group)
    const rows = product.members?.rows?.map(({ page }) => page) ?? []
    expect(rows.includes('user/editpermit'), 'members.rows leads to user/editpermit').toBe(areGrantedHere)
    // Widened to strings, because `includes` on the literal tuple wouldn't accept an arbitrary
    // product id.
    const family: readonly string[] = families.permits
    expect(family.includes(product.projectId), 'families.permits has the product').toBe(areGrantedHere)
  })

  it('has a guided tour in which every page but the last leads to another', () => {
    const tour = tourOf(product)
    // For a tour of four pages, the expected list is true, true, true, false.
    expect(tour.map((stop) => Boolean(stop.leadsOn))).toEqual(tour.map((_, index) => index < tour.length - 1))
  })
})

it('maps server paths to the settings that they change', () => {
  const { stock, vip, star } = products
  // A switch with separate paths carries a fixed value; the next two take theirs from a request
  // field, whose name may differ from the setting's.
  expect(settingChangesByPath(stock!).setUnEnablePrice).toMatchObject({ row: { flag: 'ifEnablePrice' }, value: 'N' })
  expect(settingChangesByPath(vip!).updateIfEnableNegativeStock).toMatchObject({ sentAs: 'ifEnable' })
  expect(settingChangesByPath(star!).updateMonthStarQty).toMatchObject({
    row: { field: 'monthStarQty' },
    sentAs: 'qty',
  })
})

it('finds every switch that depends on another one, directly or indirectly', () => {
  // The result is depth-first: each dependent switch is followed by its own dependents.
  expect(dependentFlags(products.vip!, 'ifEnableSo')).toEqual(['ifEnableOnlineSo', 'ifEnableOnlineWxPay'])
})

it('grants supervisors every permission only if they can’t do everything anyway', () => {
  const { acct, stock } = products
  expect(newMemberPermits(acct!, '主管')).toEqual(allPermitsOf(acct!))
  // stock doesn't set `bindSupervisors`, so even a supervisor gets the `initially` list, which
  // lacks prod_del.
  expect(newMemberPermits(stock!, '主管')).not.toContain('prod_del')
})
