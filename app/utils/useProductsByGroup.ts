import { request } from './request'
import { useLoaded } from './useLoaded'

/** Loads the products for which people can create teams, by group. */
export const useProductsByGroup = () =>
  useLoaded(() => request('/center/project/getListByGroup'), { cachedAs: 'products' })
