import { tell } from '../shell/dialogs'
import { getValue, setValue } from '../utils/localstore'
import { isIphoneApp, isPhoneApp } from './platform'

/**
 * Tells the person why the app needs the camera, before Android first asks for permission. iPhones show a reason
 * themselves.
 */
export async function explainCamera() {
  if (!isPhoneApp || isIphoneApp || getValue('ALL', 'hasExplainedCamera')) return
  await tell('相机用于扫描条码、拍摄照片和视频。手机接下来会询问是否允许使用相机。')
  setValue('ALL', 'hasExplainedCamera', true)
}

/** Returns the video stream of the phone's rear camera, without sound. */
export async function openCameraStream() {
  await explainCamera()
  const video = { facingMode: 'environment', width: { ideal: 1280 }, height: { ideal: 720 } }
  return navigator.mediaDevices.getUserMedia({ video })
}
