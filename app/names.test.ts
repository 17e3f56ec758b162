import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

/** Pages that no other page opens. They stay because people have saved links to them and other programs open them. */
const openedByAddress = [
  '/appr/apply/search',
  '/appr/form/icon_pick',
  '/appr/form/scan',
  '/attend/user/userrank',
  '/attend/work/search',
  '/cash/rec/main',
  '/crm/cus/search',
  '/crm/oppt/main',
  '/vip/prod/edit_detail',
  '/vip/prod/pickcode',
  '/vip/report/stockRec',
  '/vip/stock/available',
  '/vip/stockin/search',
  '/vip/stockout/search',
  '/vip/team/editadmin',
  '/workrept/report/tableview',
]

const root = join(import.meta.dirname, '..')
const sources = ['app', 'products']
  .flatMap((folder) => readdirSync(join(root, folder), { recursive: true, withFileTypes: true }))
  .filter(({ name }) => /(?<!\.test)\.(ts|vue)$/.test(name))
  .map((file) => join(file.parentPath, file.name))
  .map((path) => ({ path, text: readFileSync(path, 'utf8') }))
const pages = sources
  .map(({ path }) => /app(\/pages\/(?!components\/).*\/[a-z][^/[]*)\.vue$/.exec(path)?.[1]?.slice('/pages'.length))
  .filter((route) => route !== undefined)

/** Whether a source file other than the page's own contains an address that ends with `words`, such as "cus/edit". */
const isNamed = (route: string, words: string) =>
  sources.some(({ path, text }) => !path.endsWith(`${route}.vue`) && new RegExp(`['"\`/}]${words}['"\`?]`).test(text))

test('every page is opened by another one or listed in openedByAddress', () => {
  const forgotten = pages.filter((route) => !isNamed(route, route.split('/').at(-1)!))
  expect(forgotten.filter((route) => !openedByAddress.includes(route))).toEqual([])
})

test('every page in openedByAddress exists, and no other page opens it', () => {
  expect(openedByAddress.filter((route) => !pages.includes(route) || isNamed(route, route.slice(1)))).toEqual([])
})
