import { tell } from '../shell/dialogs'
import { getValue, setValue } from '../utils/localstore'
import { isOnIphone, isPhoneApp } from './platform'

/** Explains why the app needs the camera before Android first asks. iPhones say it in their question. */
export async function explainCamera() {
  if (!isPhoneApp || isOnIphone || getValue('ALL', 'hasExplainedCamera')) return
  await tell('相机用于扫描条码、拍摄照片和视频。手机接下来会询问是否允许使用相机。')
  setValue('ALL', 'hasExplainedCamera', true)
}

/** The camera at the back of the phone, without sound. */
export async function openCamera() {
  await explainCamera()
  const video = { facingMode: 'environment', width: { ideal: 1280 }, height: { ideal: 720 } }
  return navigator.mediaDevices.getUserMedia({ video })
}
