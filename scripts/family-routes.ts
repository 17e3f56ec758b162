import { existsSync, readdirSync } from 'node:fs'
import type { EditableTreeNode } from 'vue-router/unplugin'
import { families } from '../products/families.ts'

const notProducts = ['index.ts', 'types.ts', 'families.ts']
const productIds = readdirSync('products')
  .filter((file) => /^[a-z]+\.ts$/.test(file) && !notProducts.includes(file))
  .map((file) => file.replace('.ts', ''))

const familyNames = Object.keys(families) as (keyof typeof families)[]

/** Returns the products whose pages are in this folder of app/pages. */
export const productsOfFolder = (folder: string): readonly string[] =>
  folder === '[projectId]' ? productIds : (families[folder.slice(1, -1) as keyof typeof families] ?? [folder])

/**
 * True if the product's family (see products/families.ts) has its own version of a page. That version takes precedence
 * over the one that all products share.
 */
const hasFamilyPage = (projectId: string, below: string) =>
  familyNames.some(
    (family) =>
      (families[family] as readonly string[]).includes(projectId) && existsSync(`app/pages/[${family}]/${below}.vue`),
  )

/**
 * Limits the addresses of shared folders to their products, so that `[projectId]` matches neither /office/… nor a
 * mistyped address. Pages always get the product as `params.projectId`.
 */
export function limitRouteToProducts(route: EditableTreeNode) {
  // Names of routes are like "/[goods]/unit/pick", or "/[goods]" for the folder itself.
  const [, folder = '', ...rest] = String(route.name).split('/')
  const below = rest.join('/')
  if (!folder.startsWith('[')) return
  if (!below) route.path = `/:projectId(${productsOfFolder(folder).join('|')})`
  const others = productIds.filter((projectId) => !hasFamilyPage(projectId, below))
  if (folder === '[projectId]' && others.length < productIds.length) {
    route.path = `/:projectId(${others.join('|')})/${below}`
  }
}
