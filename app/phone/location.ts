import gcoord from 'gcoord'
import { whileBusy, toast } from '../shell/busy'
import { tell } from '../shell/dialogs'
import { getValue, setValue } from '../utils/localstore'
import { isOnIphone, isPhoneApp } from './platform'

/** A position in GCJ-02, the coordinates of Chinese maps. Phones and browsers report WGS-84. */
export interface Position {
  latitude: number
  longitude: number
}

/** Explains why the app needs the position before Android first asks. iPhones say it in their question. */
export async function explainLocation() {
  if (!isPhoneApp || isOnIphone || getValue('ALL', 'hasExplainedLocation')) return
  await tell('位置信息用于打卡、签到和查看附近的客户。手机接下来会询问是否允许获取位置。')
  setValue('ALL', 'hasExplainedLocation', true)
}

/** Returns the phone's position. Throws if it can't be found or isn't permitted; `locate` then helps. */
export async function findPosition(): Promise<Position> {
  await explainLocation()
  const { coords } = await askDevice()
  const [longitude, latitude] = gcoord
    .transform<[number, number]>([coords.longitude, coords.latitude], gcoord.WGS84, gcoord.GCJ02)
    .map((degrees) => Number(degrees.toFixed(6)))
  return { latitude: latitude!, longitude: longitude! }
}

const options = { enableHighAccuracy: true, timeout: 15_000, maximumAge: 2000 }

async function askDevice() {
  if (isPhoneApp) {
    const { Geolocation } = await import('@capacitor/geolocation')
    return Geolocation.getCurrentPosition(options)
  }
  return new Promise<GeolocationPosition>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(resolve, reject, options),
  )
}

/** Whether the app may use the position. Also true if positioning is switched off for the whole phone. */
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
    // Older browsers can't say whether the position is permitted.
    return true
  }
}

/** Opens the settings for the position. Returns whether the app may use it when the person comes back. */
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

/** Finds the position, after opening the settings if it isn't permitted. Returns undefined if that fails. */
export async function locate(): Promise<Position | undefined> {
  await explainLocation()
  const position = await whileBusy('定位中...', findPosition).catch(() => undefined)
  if (position) return position
  await tell('定位失败,请检查是否有授权,以及是否允许GPS定位')
  // If a permitted browser finds no position, no setting would help: asking again and again would trap the person.
  if (!isPhoneApp && (await mayLocate())) return undefined
  if (await openLocationSettings()) return locate()
  toast('未授权,不能使用GPS定位')
  return undefined
}
