import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'
import { allPermitsOf, newTeamSettings, products } from '../products'
import { entrySigns, formSignAt } from '../rules/entrySigns'
import { productsOfFolder } from '../scripts/family-routes'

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
const sourcesIn = (...folders: string[]) =>
  folders
    .flatMap((folder) => readdirSync(join(root, folder), { recursive: true, withFileTypes: true }))
    .map((file) => join(file.parentPath, file.name))
    .filter((path) => /^(?!.*\/pages\/components\/).*(?<!\.test)\.(ts|vue)$/.test(path))
    .map((path) => ({ path, text: readFileSync(path, 'utf8') }))
const sources = sourcesIn('app', 'products')
const routes = sources
  .map(({ path }) => /app\/pages(\/.*\/[a-z][^/]*)\.vue$/.exec(path)?.[1])
  .filter((route) => route !== undefined)
const pages = routes.filter((route) => !/\[\w+\]$/.test(route))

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

/**
 * Checks the names that `pattern` finds in the sources. Names that are put together while the app runs are left out.
 * Also fails if there are fewer than `atLeast`, because the pattern no longer fits the sources then.
 */
function expectToExist(pattern: RegExp, atLeast: number, exists: (name: string) => boolean, within = sources) {
  const named = within.flatMap(({ path, text }) =>
    (text.match(pattern) ?? []).map((name) => ({ name, where: `${relative(root, path)}: ${name}` })),
  )
  expect(named.length).toBeGreaterThanOrEqual(atLeast)
  expect(named.filter(({ name }) => !exists(name)).map(({ where }) => where)).toEqual([])
}

test('every switch that the app or the server names exists', () => {
  const settings = Object.values(products).flatMap((product) => Object.keys(newTeamSettings(product)))
  const pattern = /(?<=isOn\('|flags: \[')\w+|(?<=(?<!name: |field\()')if(Enable|Free)[A-Z]\w+/g
  expectToExist(pattern, 60, (name) => settings.includes(name))
  // `ifEnableCreatorEdit` is a column of forms, not a team's switch.
  const inServer = /(?<=settingsOf\([\w.]+\)\.)if\w+|if(Enable|Free)(?!CreatorEdit)[A-Z]\w+/g
  expectToExist(inServer, 60, (name) => settings.includes(name), sourcesIn('server'))
})

test('every right that the app names exists', () => {
  const rights = Object.values(products).flatMap(allPermitsOf)
  expectToExist(/(?<=permit: ')\w+|(?<=[^.]has\(')\w+_\w+/g, 50, (name) => rights.includes(name))
})

test('every page that the app names exists', () => {
  // Addresses may be shortened: "/vip/cus/edit" is also "cus/edit" and "edit".
  const addresses = routes.map((route) => {
    const [, folder = '', section, page = ''] = route.split('/')
    const projectIds = productsOfFolder(folder).join('|')
    return new RegExp(`^((/?(${projectIds})/)?${section}/)?${page.replace(/\[\w+\]/, '\\w+')}$`)
  })
  const hasAlias = (name: string) => sources.some(({ text }) => text.includes(`alias: '${name}'`))
  const isInMiniProgram = (name: string) => name === '/filing/sharelink/access'
  // Finds both pages in `open(isLead ? '/crm/lead/info' : '/crm/cus/info')`, but not the "Y" in `ifCus === 'Y'`.
  const pattern =
    /(?<=(?<![.\w])(open|replace|relaunch|hasPage|pickFrom(<.*>)?)\([^(){}]*(?<!== )['`]|(page|startPage|picker|shownAt|route): ['`])[\w/-]+(?=['`?])/g
  const exists = (name: string) => addresses.some((address) => address.test(name))
  expectToExist(pattern, 400, (name) => exists(name) || hasAlias(name) || isInMiniProgram(name))
})

test('every icon that the app names exists', () => {
  const signs: string[] = [...entrySigns, ...Object.values(products).map(({ sign }) => sign)]
  expectToExist(/(?<=')mdi\w+(?=')/g, 70, (name) => signs.includes(name))
  expect(signs, 'the icon of a long list’s last form').toContain(formSignAt(99))
})

test('every callback that the app names exists', () => {
  const callbacks = sources.flatMap(({ text }) => text.match(/(?<=callbacks(\.|: {[^}]*))\w+/g) ?? [])
  expectToExist(/(?<=callback: '|callPageBelow\(')\w+/g, 10, (name) => callbacks.includes(name))
})
