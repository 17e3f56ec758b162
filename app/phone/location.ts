import gcoord from 'gcoord'
import { whileBusy, toast } from '../shell/busy'
import { tell } from '../shell/dialogs'
import { getValue, setValue } from '../utils/localstore'
import { isOnIphone, isPhoneApp } from './platform'

/** In gcj02, the coordinates of Chinese maps; phones and browsers tell theirs in WGS-84. */
export interface Position {
  latitude: number
  longitude: number
}

/** Says what the position is for before Android first asks; iPhones say it as they ask. */
export async function explainLocation() {
  if (!isPhoneApp || isOnIphone || getValue('ALL', 'hasExplainedLocation')) return
  await tell('位置信息用于打卡、签到和查看附近的客户。手机接下来会询问是否允许获取位置。')
  setValue('ALL', 'hasExplainedLocation', true)
}

/** Where the person is; throws when the phone can't or may not tell. `locate` also leads to the permission. */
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

/** Whether the app may ask for the position; a phone on which it is switched off for all apps says yes. */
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
    // Older browsers don't tell.
    return true
  }
}

/** Leads the person to where the permission is given, and tells on their return whether the app has it. */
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

/** Finds the position, by way of the permission where it is missing; nothing when the person doesn't give it. */
export async function locate(): Promise<Position | undefined> {
  await explainLocation()
  const position = await whileBusy('定位中...', findPosition).catch(() => undefined)
  if (position) return position
  await tell('定位失败,请检查是否有授权,以及是否允许GPS定位')
  // A browser that may ask and gets no answer has no settings to open: asking on and on would lock the person in.
  if (!isPhoneApp && (await mayLocate())) return undefined
  if (await openLocationSettings()) return locate()
  toast('未授权,不能使用GPS定位')
  return undefined
}
