import { watch } from 'vue'
import { currentPage, replace, router, stack } from '../shell/stack'
import { isIphoneApp, isPhoneApp } from './platform'

const lockPage = '/salary/common/soterauth'

/** Whether pages with `meta: { isPersonal: true }`, such as payslips, ask for a fingerprint before they open. */
let isLocked = false

/**
 * Locks pages marked `isPersonal`, such as payslips, now and again whenever the app leaves the screen. All other pages
 * stay open, with what was typed in them.
 */
export function autoLockPersonalPages() {
  isLocked = true
  // A payslip may be destroyed once it has loaded: it must not open before its owner has unlocked it.
  router.beforeEach(({ meta, query }) =>
    isLocked && meta.isPersonal && !isGoingBack() ? { path: lockPage, query: { teamId: query.teamId } } : true,
  )
  router.afterEach((_to, _from, failure) => failure || lockCurrentPage())
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) isLocked = true
    else lockCurrentPage()
  })
  // On Android, MainActivity hides all pages in the list of open apps.
  if (isIphoneApp) watch(() => !stack.some(({ meta }) => meta.isPersonal), allowSnapshots, { immediate: true })
}

/** Whether the browser's history now points to a page below the one on top. */
const isGoingBack = () => stack.slice(0, -1).some(({ key }) => key === history.state.pageKey)

function lockCurrentPage() {
  const page = currentPage()
  if (isLocked && page?.meta.isPersonal) replace(lockPage, { teamId: page.query.teamId })
}

/**
 * Asks for the fingerprint and unlocks personal pages, or throws if it doesn't match. Phones without a fingerprint
 * reader unlock them at once.
 */
export async function unlockPersonalPages() {
  if (isPhoneApp) await askForFingerprint()
  isLocked = false
}

async function askForFingerprint() {
  const { BiometricAuth, BiometryErrorType } = await import('@aparajita/capacitor-biometric-auth')
  const { isAvailable, biometryType, deviceIsSecure, code } = await BiometricAuth.checkBiometry()
  // After several wrong fingers, or if somebody has denied the app Face ID, iPhones report the sensor as unavailable.
  // Unless the app then asks for the passcode, anybody could open the payslips.
  const isBlocked = !!biometryType && deviceIsSecure && code !== BiometryErrorType.biometryNotEnrolled
  if (!isAvailable && !isBlocked) return
  const reason = '请用指纹解锁'
  const texts = { reason, androidTitle: reason, cancelTitle: '取消' }
  const ask = (allowDeviceCredential: boolean) => BiometricAuth.authenticate({ ...texts, allowDeviceCredential })
  // iPhones offer the passcode after a failed Face ID. Unless the app allows it, choosing it only leads to an error.
  await ask(isIphoneApp || !isAvailable).catch((error: { code?: string }) => {
    // Android reports a blocked sensor as available. Allowing the passcode from the start would replace the button "取消".
    if (error.code !== BiometryErrorType.biometryLockout) throw error
    return ask(true)
  })
}

/**
 * Lets an iPhone show snapshots of the app in the list of open apps and during the swipe back, or stops both; see
 * scripts/AppViewController.swift.
 */
function allowSnapshots(isAllowed: boolean) {
  const { webkit } = window as unknown as IphoneWindow
  // Updates also reach older apps from the store, which lack this message handler.
  webkit.messageHandlers.swipeBack?.postMessage(isAllowed)
}

interface IphoneWindow {
  /** Receivers of messages in the app's Swift code. */
  webkit: { messageHandlers: { swipeBack?: { postMessage(isOn: boolean): void } } }
}
