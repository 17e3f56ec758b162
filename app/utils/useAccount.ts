import { request } from './request'
import { useLoaded } from './useLoaded'

/** Loads the signed-in person's account, which is the same in all teams. */
export const useAccount = () => useLoaded(() => request('/center/my/getInfo'), { cachedAs: 'account' })
