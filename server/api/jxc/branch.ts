import { administrator } from '../../calls/guards'
import { dictionary } from '../../domain/dictionary'
import { branchListName } from '../../domain/jxc/exchange'
import { quotation } from '../../tables/jxc'

/** Branches have no endpoint to create them: they are added with the documents that name them. */
export const { getList } = dictionary({
  list: branchListName,
  id: 'branchId',
  name: 'branchName',
  noun: '店铺',
  changedBy: administrator,
  usedIn: quotation.branchId,
})
