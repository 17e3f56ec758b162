import { shallowRef } from 'vue'
import { getValue, setValue } from './localstore'
import { request, type ObjOf } from './request'

/** All products in their groups: at once as the device knows them, then as the server does. */
export function useProductGroups() {
  const groups = shallowRef(getValue<ObjOf<'/center/project/getListByGroup'>>('ALL', 'products'))
  async function reload() {
    groups.value = (await request('/center/project/getListByGroup')).obj
    setValue('ALL', 'products', groups.value)
  }
  reload()
  return { groups, reload }
}
