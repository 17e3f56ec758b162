import type { Customer } from '@/app/components/customers/customers'
import { lastPicks } from '@/app/utils/lastPicks'
import { HandledError } from '@/app/shell/handledError'
import { request } from '@/app/utils/request'

/** Returns the fields that a sale copies from its customer. */
const asBuyer = (customer: Customer) => {
  const { cusId, cusName, salesId, salesName, levelId, recManName, recMobile, recAddress } = customer
  return { cusId, cusName, salesId, salesName, levelId, recManName, recMobile, recAddress }
}
export type Buyer = ReturnType<typeof asBuyer>

export const noReceiver = { recManName: '', recMobile: '', recAddress: '' }
/**
 * Fields of a parcel's receiver. Forms never mix two people's changes to them: the parcel could go to a wrong address.
 */
export const receiverFieldNames = Object.keys(noReceiver)

export const noBuyer: Buyer = { cusId: '', cusName: '', salesId: '', salesName: '', levelId: '', ...noReceiver }

/**
 * Changes the customer in `sale` itself and removes its goods, because prices and prepaid services depend on the
 * customer.
 */
export const changeBuyerAndClearGoods = (sale: Buyer & { itemList: unknown[] }, customer: Customer) =>
  Object.assign(sale, asBuyer(customer), { itemList: [] })

/**
 * Loads the customer with the id `wantedId` for a new sale. Without an id, loads the customer chosen last in this
 * store, but leaves the receiver of a parcel empty. Returns `noBuyer` if there is no such customer.
 */
export async function loadInitialBuyer(teamId: string, wantedId?: string) {
  const cusId = wantedId || lastPicks(teamId).cusId
  if (!cusId) return { obj: noBuyer }
  try {
    const buyer = asBuyer((await request('/vip/cus/getInfo', { cusId }, { silent: true })).obj)
    return { obj: wantedId ? buyer : { ...buyer, ...noReceiver } }
  } catch (error) {
    if (error instanceof HandledError && error.reason === 'gone') return { obj: noBuyer }
    throw error
  }
}
