import { confirm, tell } from '../shell/dialogs'
import { getValue, setValue } from '../utils/localstore'
import { isIphoneApp, isPhoneApp } from './platform'
import { openPhoneSettings } from './settings'

/**
 * Tells the person why the app needs the camera, before Android first asks for permission. iPhones show a reason
 * themselves.
 */
export async function explainCamera() {
  if (!isPhoneApp || isIphoneApp || getValue('ALL', 'hasExplainedCamera')) return
  await tell('相机用于扫描条码、拍摄照片和视频。手机接下来会询问是否允许使用相机。')
  setValue('ALL', 'hasExplainedCamera', true)
}

/**
 * Call this before the phone's camera should open, and the returned function if the person has taken no picture: it says
 * so if the app may not use the camera. Android then opens nothing, without a word.
 */
export function watchForCamera() {
  let hasOpened = false
  // The camera is an app of its own, which hides this one. Android's question for the permission doesn't hide it.
  document.addEventListener('visibilitychange', () => (hasOpened = true), { once: true })
  return async () => {
    if (hasOpened || !isPhoneApp || isIphoneApp) return
    if (await confirm('尚未授权,不能使用相机', '去授权')) await openPhoneSettings()
  }
}

/** Returns the video stream of the phone's rear camera, without sound. */
export async function openCameraStream() {
  await explainCamera()
  const video = { facingMode: 'environment', width: { ideal: 1280 }, height: { ideal: 720 } }
  return navigator.mediaDevices.getUserMedia({ video })
}
