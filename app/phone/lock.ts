import { currentPage, relaunch, router, stack } from '../shell/stack'
import { isPhoneApp } from './platform'

const lockPage = '/salary/common/soterauth'

/** Pages that are for one pair of eyes have `meta: { isPersonal: true }`, and open with a fingerprint. */
let isLocked = false

/** Locks them when the app starts, and again whenever it was out of sight. */
export function lockPersonalPages() {
  isLocked = true
  router.beforeEach(({ meta, query }) =>
    isLocked && meta.isPersonal ? { path: lockPage, query: { teamId: query.teamId } } : true,
  )
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) isLocked = true
    else if (isLocked && stack.some(({ meta }) => meta.isPersonal)) {
      relaunch(lockPage, { teamId: currentPage()!.query.teamId })
    }
  })
}

/** Asks for the fingerprint; a phone that knows none lets everybody in, as its owner has chosen. */
export async function unlock() {
  if (isPhoneApp) {
    const { BiometricAuth } = await import('@aparajita/capacitor-biometric-auth')
    const { isAvailable } = await BiometricAuth.checkBiometry().catch(() => ({ isAvailable: false }))
    const reason = '请用指纹解锁'
    if (isAvailable) await BiometricAuth.authenticate({ reason, androidTitle: reason, cancelTitle: '取消' })
  }
  isLocked = false
}
