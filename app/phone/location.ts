import gcoord from 'gcoord'
import { toast } from '../shell/busy'
import { whileCancellable } from '../shell/cancellable'
import { tell } from '../shell/dialogs'
import { getValue, setValue } from '../utils/localstore'
import { isIphoneApp, isPhoneApp, isPhoneWeChat } from './platform'
import { openPhoneSettings } from './settings'

/**
 * A position in GCJ-02, the coordinates of Chinese maps. `findPosition` converts the WGS-84 coordinates of the phone or
 * browser.
 */
export interface Position {
  latitude: number
  longitude: number
}

const roughPositions = new WeakSet<Position>()

/**
 * Whether a position may be more than a kilometre off. Phones return such positions to apps that may only use the
 * approximate position, and computers without GPS often do.
 */
export const isRough = (position: Position) => roughPositions.has(position)
export const roughnessNotice = '没有获得精确位置。如果用的是手机，请在设置中允许使用精确位置'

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
  const position = { latitude: latitude!, longitude: longitude! }
  if (coords.accuracy > 1000) roughPositions.add(position)
  return position
}

const options = { enableHighAccuracy: true, timeout: 15_000, maximumAge: 2000 }

/** Whether the browser has refused the latest request for the position. */
let wasRefused = false

async function askBrowser(timeout = options.timeout) {
  wasRefused = false
  return new Promise<GeolocationPosition>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(resolve, reject, { ...options, timeout }),
  ).catch((error: GeolocationPositionError) => {
    wasRefused = error.code === error.PERMISSION_DENIED
    throw error
  })
}

async function askDevice() {
  if (!isPhoneApp) return askBrowser()
  const { Geolocation } = await import('@capacitor/geolocation')
  if (isIphoneApp) {
    const { location } = await Geolocation.checkPermissions()
    if (location === 'prompt') {
      // The position plugin asks for the permission only once, even if its `requestPermissions` is called. After "Allow
      // Once" has expired, it would wait forever.
      const { CapacitorWifi } = await import('@capgo/capacitor-wifi')
      await CapacitorWifi.requestPermissions()
    }
    return Geolocation.getCurrentPosition(options)
  }

  const askPlugin = (timeout: number) => Geolocation.getCurrentPosition({ ...options, timeout })
  return askPlugin(5000).catch(async (error: { code?: string }) => {
    // The plugin waits for Google's services. If they are blocked, as in China, it times out indoors, while the web view
    // still finds the position.
    if (error.code !== 'OS-PLUG-GLOC-0010' || (await locationAccess()) !== 'granted') throw error
    const search = askPlugin(10_000)
    // The web view returns the first position, however rough: the plugin may still find a precise one.
    const found = askBrowser().then((position) =>
      position.coords.accuracy > 100 ? search.catch(() => position) : position,
    )
    return Promise.any([search, found])
  })
}

/**
 * Whether the app may use the phone's position, or "off" if positioning is switched off for the whole phone: then the
 * permission is unknown. "granted" also if the phone or browser would still ask the person.
 */
export async function locationAccess(): Promise<'granted' | 'refused' | 'off'> {
  if (isPhoneApp) {
    const { Geolocation } = await import('@capacitor/geolocation')
    return Geolocation.checkPermissions().then(
      // On Android, the permission for the precise position includes the one for the approximate position.
      ({ coarseLocation }) => (['granted', 'prompt'].includes(coarseLocation) ? 'granted' : 'refused'),
      () => 'off',
    )
  }
  // `navigator.permissions` may say "prompt" on iPhones although the person has refused, and some browsers lack it, such as
  // WeChat's on Android.
  if (wasRefused) return 'refused'
  const permission = await navigator.permissions?.query({ name: 'geolocation' }).catch(() => undefined)
  return permission?.state === 'denied' ? 'refused' : 'granted'
}

/**
 * Opens the phone's settings, or explains the browser's, so that the person can let the app use the position. Returns
 * whether it may do so afterwards. If not, says why: `refusal` if the person still refuses.
 */
export async function openLocationSettings(refusal: string) {
  const before = await locationAccess()
  if (isPhoneApp) await openPhoneSettings(before === 'off' ? 'Location' : 'ApplicationDetails')
  else if (before === 'refused') {
    const settings = isPhoneWeChat ? '手机设置中允许微信获取位置' : '浏览器的网站设置中允许本网站获取位置'
    await tell(`请在${settings}，然后回到这里`)
    // Only another request shows whether the person has allowed it now; see `locationAccess`.
    await askBrowser(1000).catch(() => undefined)
  }
  const access = await locationAccess()
  if (access !== 'granted') toast(access === 'off' ? 'GPS尚未开启' : refusal)
  return access === 'granted'
}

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
  if (!isPhoneApp && (await locationAccess()) === 'granted') return undefined
  return (await openLocationSettings('未授权,不能使用GPS定位')) ? locate() : undefined
}
