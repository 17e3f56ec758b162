import { outsideTransaction, query } from '../calls/endpoint'
import * as fields from '../calls/fields'
import { signedIn } from '../calls/guards'
import { findSurroundings, tileAddressPattern } from '../external/maps'

/** Places near a position, twenty a page, with a name for the position itself. */
export const lookAt = outsideTransaction(
  signedIn,
  { latitude: fields.degrees('纬度', 90), longitude: fields.degrees('经度', 180), page: fields.paging.page },
  async ({ call }, { page, ...position }) => {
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
