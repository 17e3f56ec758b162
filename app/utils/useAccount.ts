import { request } from './request'
import { useLoaded } from './useLoaded'

/** The signed-in person across all teams. */
export const useAccount = () => useLoaded(() => request('/center/my/getInfo'), { cachedAs: 'account' })
