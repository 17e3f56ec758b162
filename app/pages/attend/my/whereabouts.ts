import { reactive } from 'vue'
import {
  findPosition,
  isRough,
  locationAccess,
  openLocationSettings,
  roughnessNotice,
  type Position,
} from '@/app/phone/location'
import { isIphoneApp } from '@/app/phone/platform'
import { findWifiOrObstacle, type WifiObstacle } from '@/app/phone/wifi'
import { toast } from '@/app/shell/busy'
import { confirm, tell } from '@/app/shell/dialogs'
import type { HandledError } from '@/app/shell/handledError'
import { useFrame, usePage } from '@/app/shell/page'
import { untilOnTop } from '@/app/shell/untilOnTop'
import { pause } from '@/app/utils/pause'
import { request } from '@/app/utils/request'

/** Finds the network and position from which somebody clocks in or out. If that fails, says why and closes the page. */
export function useClockingLocation() {
  const { page } = useFrame()
  const { close } = usePage()
  const nowhere = { longitude: '', latitude: '', location: '', ssid: '', bssid: '' }
  const found = reactive({ ...nowhere })

  // The first failure is retried without a question: most problems pass within a second.
  let mayTryAgain = true
  async function tryAgain(message: string, attempt: () => Promise<void>) {
    mayTryAgain = false
    toast(message)
    await pause(1500)
    return attempt()
  }

  async function tellAndClose(message: string) {
    await untilOnTop(page)
    await tell(message)
    close()
  }

  async function permit(attempt: () => Promise<void>) {
    await tell('尚未授权', { confirmButtonText: '去授权' })
    if (await openLocationSettings('未授权GPS')) return attempt()
    await pause(1000)
    close()
  }

  let hasRoughPosition = false
  function take(position: Position) {
    found.longitude = position.longitude.toFixed(4)
    found.latitude = position.latitude.toFixed(4)
    hasRoughPosition = isRough(position)
  }

  async function findPlace(): Promise<void> {
    const position = await findPosition().catch(() => undefined)
    await untilOnTop(page)
    if (!position) {
      if ((await locationAccess()) === 'refused') return permit(findPlace)
      // If a link from another app interrupts the question, the page closes once the person is back.
      const again = await confirm('定位失败,请检查是否开启了GPS', '再试试').catch(() => false)
      return again ? findPlace() : close()
    }
    take(position)
    try {
      const { obj } = await request('/map/lookAt', { ...position, page: 1 }, { silent: true })
      found.location = obj.location
    } catch {
      await untilOnTop(page)
      if (mayTryAgain) return tryAgain('重新定位中...', findPlace)
      await tell('根据GPS获取位置失败')
    }
  }

  async function findNetwork(names: string): Promise<void> {
    const wifi = await findWifiOrObstacle()
    await untilOnTop(page)
    if (typeof wifi === 'string') return overcome(wifi, names)
    if (!names.split(',').includes(wifi.ssid)) return tellAndClose(`当前WIFI(${wifi.ssid})不是打卡点`)
    Object.assign(found, wifi)
    return findPlace()
  }

  async function overcome(obstacle: WifiObstacle, names: string) {
    const attempt = () => findNetwork(names)
    switch (obstacle) {
      case 'browser':
        return tellAndClose('浏览器不能识别WIFI，请用手机App打卡')
      case 'notPermitted':
        // If the app may use only the approximate position, Android refuses to name the network.
        return (await locationAccess()) === 'granted' ? tellAndClose(roughnessNotice) : permit(attempt)
      case 'locationIsOff':
        return tellAndClose('GPS尚未开启')
      case 'notConnected':
        if (mayTryAgain) return tryAgain('重新连接中...', attempt)
        // If the app may use only the approximate position, iPhones report that there is no network.
        if (isIphoneApp && (await findPosition().then(isRough, () => false))) return tellAndClose(roughnessNotice)
        return tellAndClose(`WIFI尚未开启,请连接${names}`)
    }
  }

  return {
    found,
    /** Updates the position before clocking. If that takes more than 3 seconds, the new position counts for the next tap. */
    catchUp: () => Promise.race([findPosition().then(take, () => undefined), pause(3000)]),
    /** Handles a refusal to clock: with a rough position, the distance in the server's message is wrong. */
    explainRefusal(failure: HandledError): never {
      if (hasRoughPosition && failure.reason === 'error') {
        failure.isTold = true
        tell(`${roughnessNotice}\n${failure.message}`)
      }
      throw failure
    },
    /** `names`: the team's networks, joined by commas. */
    async find(method: string, names: string) {
      await untilOnTop(page)
      Object.assign(found, nowhere)
      return method === 'WIFI' ? findNetwork(names) : method ? findPlace() : undefined
    },
  }
}
