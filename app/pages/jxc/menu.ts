import type { ObjOf } from '@/app/utils/request'

export type MenuGroup = ObjOf<'/jxc/user/getPermitActMenuForWeb'>[number]
export interface Module {
  name: string
  path: string
}

/** Shortens a module's name to fit under its picture, by leaving out what the name of its group says already. */
function shorten(group: string, name: string) {
  if (name.length <= 5) return name
  const spare = { 销售: '统计', 采购: '统计', 库存: '商品' }[group]
  if (!spare) return name.slice(2)
  return name.replace(name.includes(group) ? group : spare, '')
}

/**
 * Pages for returning goods. The menu from the server lacks them: each is offered after the page for the delivery or
 * purchase that it reverses.
 */
const returns: Record<string, Module> = {
  销售出库: { name: '销售退库', path: '/jxc/sdt/edit' },
  采购入库: { name: '采购退库', path: '/jxc/prt/edit' },
}

export const shopEntryName = '进入网店'

/** Splits the menu into groups of modules for the home page, and documents that can be created. Leaves out reports. */
export function homeMenu(menu: readonly MenuGroup[]) {
  const additions: Module[] = []
  const shop: { name: string; children: Module[] }[] = []
  const groups = menu.map(({ name: group, children }) => ({
    name: group,
    children: children?.flatMap(({ type, addPath, path, name: whole }) => {
      const name = shorten(group, whole)
      if (addPath) additions.push({ name, path: addPath }, ...(returns[name] ? [returns[name]] : []))
      if (name === '网店') {
        shop.push({ name, children: ['网店装修', shopEntryName].map((name) => ({ name, path })) })
        return []
      }
      return type === 'report' ? [] : [{ name, path }]
    }),
  }))
  return { groups: [...groups, ...shop], additions }
}

/** Returns all groups of the menu, each with only its reports. Groups without reports stay, with no children. */
export const reportMenu = (menu: readonly MenuGroup[]) =>
  menu.map(({ name, children }) => ({ name, children: children?.filter(({ type }) => type === 'report') }))

/** Groups to show as sections. "系统设置" is left out, because it works only on computers. */
export const shownGroups = <Group extends { name: string; children?: readonly Module[] }>(groups: readonly Group[]) =>
  groups.flatMap(({ name, children }) => (children && name !== '系统设置' ? [{ name, children }] : []))
