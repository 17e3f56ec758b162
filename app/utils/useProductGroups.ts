import { request } from './request'
import { useLoaded } from './useLoaded'

/** All products in their groups. */
export const useProductGroups = () =>
  useLoaded(() => request('/center/project/getListByGroup'), { cachedAs: 'products' })
