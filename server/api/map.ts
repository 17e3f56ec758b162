import { dailyLimiterOfCallers } from '../calls/allowance'
import { outsideTransaction, query } from '../calls/endpoint'
import * as fields from '../calls/fields'
import { signedIn } from '../calls/guards'
import { findSurroundings, tileAddressPattern } from '../external/maps'

/**
 * Lookups cost the operator money. A whole office may try the demo from one IP address, so that visitors there may use
 * as much as a person.
 */
const useAllowance = dailyLimiterOfCallers(
  'map lookup',
  { person: 1000, visitor: 1000 },
  '今天查询位置的次数太多了，请明天再试',
)

/** Places near a position, twenty a page, with a name for the position itself. */
export const lookAt = outsideTransaction(
  signedIn,
  { latitude: fields.degrees('纬度', 90), longitude: fields.degrees('经度', 180), page: fields.paging.page },
  async ({ inDatabase, call }, { page, ...position }) => {
    await inDatabase((db) => useAllowance(db, call))
    const found = await findSurroundings(position, page, call.isLocal)
    const { pois, formatted_addresses: addresses, address_component: { province, city, district } = {} } = found
    const address = addresses?.recommend ?? ''
    const [nearest] = pois
    return {
      places: pois,
      location: nearest ? `${nearest.title}(${nearest.address})` : address,
      address,
      region: [province, city, district].filter(Boolean).join(),
    }
  },
)

export const getTileAddress = query(signedIn, {}, async ({ call }) => tileAddressPattern(call.isLocal))
