import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { signedIn } from '../../calls/guards'
import { canNotify } from '../../external/notices'

/** Whether notices can be sent. This depends on the server alone, though pages ask for a person. */
export const getSubscribeWxmpInfo = query(signedIn, { userId: fields.id }, async () =>
  canNotify() ? ('Y' as const) : ('N' as const),
)
