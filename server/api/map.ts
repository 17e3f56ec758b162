import { errand, query } from '../calls/endpoint'
import * as fields from '../calls/fields'
import { signedIn } from '../calls/guards'
import { lookAround, tileAddress } from '../outside/maps'

/** The places around a position, twenty a page, and what to call the position itself. */
export const lookAt = errand(
  signedIn,
  { latitude: fields.degrees('纬度', 90), longitude: fields.degrees('经度', 180), page: fields.paging.page },
  async ({ call }, { page, ...position }) => {
    const { pois, formatted_addresses: addresses } = await lookAround(position, page, call.isLocal)
    const [nearest] = pois
    return { places: pois, location: nearest ? `${nearest.title}(${nearest.address})` : (addresses?.recommend ?? '') }
  },
)

export const getTileAddress = query(signedIn, {}, async ({ call }) => tileAddress(call.isLocal))
