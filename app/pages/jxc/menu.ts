import type { ObjOf } from '@/app/utils/request'

export type MenuGroup = ObjOf<'/jxc/user/getPermitActMenuForWeb'>[number]
export interface Module {
  name: string
  path: string
}

/** Names are made to fit under a picture: what the group says already is left out. */
function shorten(group: string, name: string) {
  if (name.length <= 5) return name
  const spare = { 销售: '统计', 采购: '统计', 库存: '商品' }[group]
  if (!spare) return name.slice(2)
  return name.replace(name.includes(group) ? group : spare, '')
}

/** Notes by which goods come back have no entry of their own in the menu. */
const returns: Record<string, Module> = {
  销售出库: { name: '销售退库', path: '/jxc/sdt/edit' },
  采购入库: { name: '采购退库', path: '/jxc/prt/edit' },
}

export const enterShop = '进入网店'

/** What the home shows of the menu, and what can be added. Reports have a page of their own, the shop a group. */
export function arrange(menu: readonly MenuGroup[]) {
  const additions: Module[] = []
  const shop: { name: string; children: Module[] }[] = []
  const groups = menu.map(({ name: group, children }) => ({
    name: group,
    children: children?.flatMap(({ type, addPath, path, name: whole }) => {
      const name = shorten(group, whole)
      if (addPath) additions.push({ name, path: addPath }, ...(returns[name] ? [returns[name]] : []))
      if (name === '网店') {
        shop.push({ name, children: ['网店装修', enterShop].map((name) => ({ name, path })) })
        return []
      }
      return type === 'report' ? [] : [{ name, path }]
    }),
  }))
  return { groups: [...groups, ...shop], additions }
}

export const reportsIn = (menu: readonly MenuGroup[]) =>
  menu.map(({ name, children }) => ({ name, children: children?.filter(({ type }) => type === 'report') }))

/** Groups that have a section of their own; what is set up there is for the computer. */
export const shown = <Group extends { name: string; children?: readonly Module[] }>(groups: readonly Group[]) =>
  groups.flatMap(({ name, children }) => (children && name !== '系统设置' ? [{ name, children }] : []))
