import gcoord from 'gcoord'
import { toast } from '../shell/busy'
import { whileCancellable } from '../shell/cancellable'
import { tell } from '../shell/dialogs'
import { getValue, setValue } from '../utils/localstore'
import { isIphoneApp, isPhoneApp } from './platform'

/**
 * A position in GCJ-02, the coordinates of Chinese maps. `findPosition` converts the WGS-84 coordinates of the phone or
 * browser.
 */
export interface Position {
  latitude: number
  longitude: number
}

/**
 * Tells the person why the app needs the position, before Android first asks for permission. iPhones show a reason
 * themselves.
 */
export async function explainLocation() {
  if (!isPhoneApp || isIphoneApp || getValue('ALL', 'hasExplainedLocation')) return
  await tell('位置信息用于打卡、签到和查看附近的客户。手机接下来会询问是否允许获取位置。')
  setValue('ALL', 'hasExplainedLocation', true)
}

/**
 * Returns the phone's position. Throws if it can't be found or the app may not use it. `locate` also helps the person
 * to allow it.
 */
export async function findPosition(): Promise<Position> {
  await explainLocation()
  const { coords } = await askDevice()
  const [longitude, latitude] = gcoord
    .transform<[number, number]>([coords.longitude, coords.latitude], gcoord.WGS84, gcoord.GCJ02)
    .map((degrees) => Number(degrees.toFixed(6)))
  return { latitude: latitude!, longitude: longitude! }
}

const options = { enableHighAccuracy: true, timeout: 15_000, maximumAge: 2000 }

const askBrowser = () =>
  new Promise<GeolocationPosition>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(resolve, reject, options),
  )

async function askDevice() {
  if (!isPhoneApp) return askBrowser()
  const { Geolocation } = await import('@capacitor/geolocation')
  return Geolocation.getCurrentPosition(options).catch((error: { code?: string }) => {
    // On Android, the plugin waits for Google's services. If they are blocked, as in China, it times out indoors, while
    // the web view still finds the position.
    if (isIphoneApp || error.code !== 'OS-PLUG-GLOC-0010') throw error
    return askBrowser()
  })
}

/**
 * Whether the app has the permission to use the phone's position. If positioning is switched off for the whole phone,
 * the permission is unknown: returns true. In a browser, returns true unless the person has refused.
 */
export async function mayLocate() {
  if (isPhoneApp) {
    const { Geolocation } = await import('@capacitor/geolocation')
    return Geolocation.checkPermissions().then(
      ({ location, coarseLocation }) => [location, coarseLocation].includes('granted'),
      () => true,
    )
  }
  try {
    return (await navigator.permissions.query({ name: 'geolocation' })).state !== 'denied'
  } catch {
    // Older browsers can't say whether the position is permitted: assume that it is.
    return true
  }
}

/**
 * Opens the phone's settings, or explains the browser's, so that the person can let the app use the position. Returns
 * whether it may do so afterwards.
 */
export async function openLocationSettings() {
  if (isPhoneApp) {
    const { AndroidSettings, IOSSettings, NativeSettings } = await import('capacitor-native-settings')
    await NativeSettings.open({ optionAndroid: AndroidSettings.ApplicationDetails, optionIOS: IOSSettings.App })
    await returned()
  } else if (!(await mayLocate())) {
    await tell('请在浏览器的网站设置中允许本网站获取位置，然后回到这里')
  }
  return mayLocate()
}

const returned = () =>
  new Promise<void>((resolve) => {
    document.addEventListener('visibilitychange', function notice() {
      if (document.hidden) return
      document.removeEventListener('visibilitychange', notice)
      resolve()
    })
  })

/**
 * Finds the phone's position while the person waits. Returns "failed" if that is impossible, and undefined if the
 * person cancels by going back.
 */
export async function searchPosition() {
  await explainLocation()
  return whileCancellable('定位中...', findPosition).catch(() => 'failed' as const)
}

/**
 * Returns the phone's position. If it can't be found, leads the person to the settings and tries again. Returns
 * undefined if that doesn't help either, or if the person cancels.
 */
export async function locate(): Promise<Position | undefined> {
  const position = await searchPosition()
  if (position !== 'failed') return position
  await tell('定位失败,请检查是否有授权,以及是否允许GPS定位')
  // If the browser already permits positioning, its settings can't help. Without this line, `locate` would call itself
  // forever.
  if (!isPhoneApp && (await mayLocate())) return undefined
  if (await openLocationSettings()) return locate()
  toast('未授权,不能使用GPS定位')
  return undefined
}
