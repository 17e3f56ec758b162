import type { Position } from '../../rules/places'
import { refuse } from '../calls/refusal'
import { settings } from '../settings'
import { mayStandIn } from './standIns'
import { logFailure } from '../log'

/** A place on the map, as the map service describes it. */
export interface Place {
  title: string
  address: string
  /** Metres from the position that was asked for. */
  _distance: number
  location: { lat: number; lng: number }
}

interface Surroundings {
  /** Places nearby, the nearest first. */
  pois: Place[]
  formatted_addresses?: { recommend?: string }
  address_component?: { province?: string; city?: string; district?: string }
}

const placesAPage = 20

/**
 * Asks the map service for the address of a position in GCJ-02, the coordinates of Chinese maps, and for a page of the places within 300 metres. If no service is
 * set up, returns no names; in a trial, requests from this machine get invented places.
 */
export async function findSurroundings(
  { latitude, longitude }: Position,
  page: number,
  isLocalRequest: boolean,
): Promise<Surroundings> {
  const { serviceAddress, serviceKey } = settings.maps
  if (!serviceAddress) {
    return isLocalRequest && mayStandIn() ? sampleSurroundings({ latitude, longitude }, page) : { pois: [] }
  }
  const query = new URLSearchParams({
    location: `${latitude},${longitude}`,
    get_poi: '1',
    poi_options: `address_format=short;radius=300;page_size=${placesAPage};page_index=${page}`,
    key: serviceKey,
  })
  const failed = (reason: unknown): never => {
    logFailure('map service failed; check MAP_SERVICE_URL and MAP_SERVICE_KEY', reason)
    refuse('根据GPS获取位置失败')
  }
  const response = await fetch(`${serviceAddress}?${query}`, { signal: AbortSignal.timeout(10_000) })
    // The address holds the key, and must not reach the log with the error.
    .catch(() => failed('not reached'))
  const { result, message } = (await response.json().catch(() => ({}))) as { result?: Surroundings; message?: string }
  if (!response.ok || !result) return failed(message ?? `answered ${response.status}`)
  return { ...result, pois: result.pois ?? [] }
}

const kinds = ['便利店', '药店', '茶馆', '书店', '邮局', '小学', '菜场', '银行']

/** Invented places in a row to the east, for a server without a map service. */
function sampleSurroundings({ latitude, longitude }: Position, page: number): Surroundings {
  const all = Array.from({ length: 24 }, (_, position) => ({
    title: `示例${kinds[position % kinds.length]}${Math.floor(position / kinds.length) + 1}`,
    address: `示例路${position + 1}号`,
    _distance: position * 12,
    location: { lat: latitude, lng: Number((longitude + position * 0.00012).toFixed(6)) },
  }))
  return {
    pois: all.slice((page - 1) * placesAPage, page * placesAPage),
    formatted_addresses: { recommend: '示例市示例路' },
    address_component: { province: '浙江省', city: '杭州市', district: '西湖区' },
  }
}

/**
 * Address pattern of the map's tiles. If no tile server is set up, requests from this machine get invented tiles. For
 * others, the pattern is "", and pages show no map.
 */
export const tileAddressPattern = (isLocalRequest: boolean) =>
  settings.maps.tileAddress || (isLocalRequest && mayStandIn() ? '/outside/tile?z={z}&x={x}&y={y}' : '')
