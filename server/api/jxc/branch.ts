import { administrator } from '../../calls/guards'
import { dictionary } from '../../subjects/dictionary'
import { branchList } from '../../subjects/inventoryExchange'
import { quotation } from '../../tables/inventory'

/** They come with the documents that name them. */
export const { getList } = dictionary({
  list: branchList,
  id: 'branchId',
  name: 'branchName',
  noun: '店铺',
  changedBy: administrator,
  usedIn: quotation.branchId,
})
