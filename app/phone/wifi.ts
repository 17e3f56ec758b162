import { explainLocation, locationAccess } from './location'
import { isPhoneApp } from './platform'

/**
 * Why the app can't find out which Wi-Fi network the phone uses. Phones reveal it only to apps that may use the
 * position.
 */
export type WifiObstacle = 'browser' | 'notPermitted' | 'locationIsOff' | 'notConnected'

interface Wifi {
  ssid: string
  /** MAC address of the access point. */
  bssid: string
}

/** Returns the Wi-Fi network that the phone is connected to, or why it is unknown. Browsers never reveal it. */
export async function findWifiOrObstacle(): Promise<Wifi | WifiObstacle> {
  if (!isPhoneApp) return 'browser'
  // While positioning is off, Android names no network, and iPhones may leave a request for the permission unanswered.
  if ((await locationAccess()) === 'off') return 'locationIsOff'
  await explainLocation()
  const { CapacitorWifi } = await import('@capgo/capacitor-wifi')
  const { location } = await CapacitorWifi.requestPermissions()
  if (location !== 'granted') return 'notPermitted'
  const found = await CapacitorWifi.getWifiInfo().catch(() => undefined)
  // Android returns this name until the phone is connected.
  if (!found || found.ssid === '<unknown ssid>') return 'notConnected'
  const { ssid, bssid = '' } = found
  return { ssid, bssid }
}
