import { productGroups } from './types'
import type { ChoiceRow, NumberRow, Product, ProductId, SettingRow, SwitchRow, TourPage } from './types'

const files = import.meta.glob<Product>(['./*.ts', '!./index.ts', '!./types.ts', '!./families.ts', '!./*.test.ts'], {
  eager: true,
  import: 'default',
})

/** All products by their id. A new file in this folder is a new product. */
export const products: Readonly<Record<ProductId, Product>> = Object.fromEntries(
  Object.values(files).map((product) => [product.projectId, product]),
)

export const isProduct = (projectId: string) => Object.hasOwn(products, projectId)

export const goodsNoun = (projectId: ProductId) => products[projectId]?.goodsNoun ?? '商品'

/** Products for which people can create teams. */
export const offeredProducts = Object.values(products).filter(({ group }) => group)

/** Returns a message if only a company's other software can create teams of this product; else "". */
export const creationRefusal = (projectId: ProductId) =>
  products[projectId]?.group ? '' : '这种团队由公司的其他系统创建，请联系公司的管理员'

export const offeredProductsByGroup = productGroups.map((name) => ({
  name,
  products: Object.values(products).filter((product) => product.group === name),
}))

/** Puts fields of a record into a text: "新增{cusLabel}" becomes "新增客户". */
export const fillTemplate = (text: string, record: Readonly<Record<string, unknown>>) =>
  text.replace(/\{(\w+)\}/g, (_, field: string) => String(record[field] ?? ''))

/** Role of a new member unless another one was chosen. */
export const ordinaryRole = (product: Product) => product.roles[product.roles.length - 1]!

/**
 * Whether a member can be given this role. Nobody can be made "管理员": that role only passes on when the team is handed
 * over.
 */
export const isAssignableRole = (product: Product, role: string) => product.roles.includes(role)

/** Returns the rows that this product adds to the team settings page. */
export function productSettingRows({ teamSettings }: Product): SettingRow[] {
  const groups = [...(teamSettings.beforeBackup ?? []), ...(teamSettings.afterBackup ?? [])]
  return [...(teamSettings.besideApplicants ?? []), ...groups.flatMap((group) => group.rows)]
}

const switches = (product: Product) => productSettingRows(product).filter((row) => row.kind === 'switch')

/** How a request changes a setting: to a fixed `value`, or to the value of the request's field `sentAs`. */
export type SettingChange =
  { row: SwitchRow; value: 'Y' | 'N' } | { row: SwitchRow | ChoiceRow | NumberRow; sentAs: string }

/**
 * Maps the last part of each server path `<projectId>/team/…`, such as "updateIfEnableApply", to the change that it
 * makes.
 */
export const settingChangesByPath = (product: Product): Record<string, SettingChange> =>
  Object.assign({}, ...productSettingRows(product).map(changesOf))

function changesOf(row: SettingRow): Record<string, SettingChange> {
  if (row.kind === 'link' || row.kind === 'printer') return {}
  if ('update' in row.paths) return { [row.paths.update]: { row, sentAs: row.paths.field } }
  return row.kind === 'switch' ? { [row.paths.on]: { row, value: 'Y' }, [row.paths.off]: { row, value: 'N' } } : {}
}

/** Returns the switches to turn off together with this one, because they depend on it directly or indirectly. */
export function dependentFlags(product: Product, flag: string): string[] {
  const direct = switches(product).filter((row) => row.needs?.flag === flag)
  return direct.flatMap((row) => [row.flag, ...dependentFlags(product, row.flag)])
}

export function newTeamSettings(product: Product): Record<string, string | number> {
  const settings: Record<string, string | number> = { ...product.otherSettings }
  for (const row of productSettingRows(product)) {
    if (row.kind === 'switch') settings[row.flag] = row.initially ?? 'N'
    if (row.kind === 'choice') settings[row.field] = row.initially
    if (row.kind === 'number') settings[row.field] = 0
  }
  return settings
}

/** Permissions in the format of the permission editor. */
export const permitCatalogue = (product: Product) =>
  Object.entries(product.permits?.catalogue ?? {}).map(([name, permits]) => ({
    name,
    actList: Object.entries(permits).map(([id, name]) => ({ id, name })),
  }))

export const allPermitsOf = (product: Product) =>
  Object.values(product.permits?.catalogue ?? {}).flatMap((permits) => Object.keys(permits))

/**
 * Permissions of a new member. Supervisors ("主管") get every permission in products in which they need permissions
 * (`bindSupervisors`). Elsewhere they may do everything anyway: they get those of an ordinary member, in case they
 * become one later.
 */
export const newMemberPermits = (product: Product, role: string): readonly string[] =>
  product.permits?.bindSupervisors && role === '主管' ? allPermitsOf(product) : (product.permits?.initially ?? [])

const commonTour: readonly TourPage[] = [
  { page: 'home/main', leadsOn: '下面将进入设置' },
  { page: 'setting/main', leadsOn: '下面进入团队设置', push: true },
  { page: 'team/main', leadsOn: '下面进入成员设置', push: true },
  { page: 'user/main' },
]

export const tourOf = (product: Product) => product.tour ?? commonTour

export type * from './types'
