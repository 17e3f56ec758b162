import { request } from './request'
import { useLoaded } from './useLoaded'

/** Loads the list of all products, by group. */
export const useProductsByGroup = () =>
  useLoaded(() => request('/center/project/getListByGroup'), { cachedAs: 'products' })
