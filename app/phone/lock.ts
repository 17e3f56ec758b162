import { currentPage, relaunch, router, stack } from '../shell/stack'
import { isPhoneApp } from './platform'

const lockPage = '/salary/common/soterauth'

/** Whether pages with `meta: { isPersonal: true }`, such as payslips, ask for a fingerprint before they open. */
let isLocked = false

/** Locks pages marked `isPersonal`, such as payslips, now and again whenever the app leaves the screen. */
export function autoLockPersonalPages() {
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

/**
 * Asks for the fingerprint and unlocks personal pages, or throws if it doesn't match. Phones without a fingerprint
 * reader unlock them at once.
 */
export async function unlockPersonalPages() {
  if (isPhoneApp) {
    const { BiometricAuth } = await import('@aparajita/capacitor-biometric-auth')
    const { isAvailable } = await BiometricAuth.checkBiometry().catch(() => ({ isAvailable: false }))
    const reason = '请用指纹解锁'
    if (isAvailable) await BiometricAuth.authenticate({ reason, androidTitle: reason, cancelTitle: '取消' })
  }
  isLocked = false
}
