import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { signedIn } from '../../calls/guards'
import { canNotify } from '../../external/notices'

/**
 * Whether this server can send notices. Older versions of the app ask this for each recipient of a work report, but the
 * answer is the same for everybody.
 */
export const getSubscribeWxmpInfo = query(signedIn, { userId: fields.id }, async () =>
  canNotify() ? ('Y' as const) : ('N' as const),
)
