import type { Customer } from '@/app/components/customers/customers'
import { lastPicks } from '@/app/utils/lastPicks'
import { HandledError, request } from '@/app/utils/request'

/** What a sale takes from the member who buys. */
const asBuyer = (member: Customer) => {
  const { cusId, cusName, salesId, salesName, levelId, recManName, recMobile, recAddress } = member
  return { cusId, cusName, salesId, salesName, levelId, recManName, recMobile, recAddress }
}
export type Buyer = ReturnType<typeof asBuyer>

const noReceiver = { recManName: '', recMobile: '', recAddress: '' }
/** A parcel for one person never goes to the address of another: forms keep these together. */
export const receiverParts = Object.keys(noReceiver)

export const noBuyer: Buyer = {
  ...{ cusId: '', cusName: '', salesId: '', salesName: '', levelId: '' },
  ...noReceiver,
}

/** Prices and services depend on who buys: what was chosen for somebody else is not theirs. */
export const changeBuyer = (sale: Buyer & { itemList: unknown[] }, member: Customer) =>
  Object.assign(sale, asBuyer(member), { itemList: [] })

/**
 * Whom a new sale is for: the member that the page was opened for or, without one, who was last chosen in this store,
 * whose receiver may be another one this time. Nobody when they have been deleted.
 */
export async function loadBuyer(teamId: string, askedFor?: string) {
  const cusId = askedFor || lastPicks(teamId).cusId
  if (!cusId) return { obj: noBuyer }
  try {
    const buyer = asBuyer((await request('/vip/cus/getInfo', { cusId }, { silent: true })).obj)
    return { obj: askedFor ? buyer : { ...buyer, ...noReceiver } }
  } catch (error) {
    if (error instanceof HandledError && error.reason === 'gone') return { obj: noBuyer }
    throw error
  }
}
