import { query } from '../../calls/endpoint'
import { recordGuard } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { sale } from '../../tables/vip'

/** Always refuses: only a payment provider could tell whether a member has paid online, and none is connected. */
export const confirmPay = query(recordGuard(sale, 'saleId'), {}, async () =>
  refuse('尚未接通微信支付，无法查询支付状态'),
)
