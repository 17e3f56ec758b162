import { explainLocation } from './location'
import { isPhoneApp } from './platform'

/** What keeps the app from telling the network; phones tell it only to apps that may know the position. */
export type WifiObstacle = 'browser' | 'notPermitted' | 'locationIsOff' | 'notConnected'

export interface Wifi {
  ssid: string
  /** The address of the very device that the phone is connected to. */
  bssid: string
}

/** The network that the phone is connected to. No browser tells it. */
export async function findWifi(): Promise<Wifi | WifiObstacle> {
  if (!isPhoneApp) return 'browser'
  await explainLocation()
  const { CapacitorWifi } = await import('@capgo/capacitor-wifi')
  const { location } = await CapacitorWifi.requestPermissions()
  if (location !== 'granted') return 'notPermitted'
  const found = await CapacitorWifi.getWifiInfo().catch(() => undefined)
  if (!found) return 'notConnected'
  const { ssid, bssid = '' } = found
  // Android's way to say that the position is switched off for all apps.
  return ssid === '<unknown ssid>' ? 'locationIsOff' : { ssid, bssid }
}
