/*
 * Builds the endpoints for a team's cash accounts from the shared dictionary, which refuses to
 * delete accounts in use.
 */
import { role } from '../../calls/guards'
import { dictionary } from '../../domain/dictionary'
import { cashRecord } from '../../tables/cash'

const { getList, create, rename, remove } = dictionary({
  list: 'cash/ac',
  id: 'acId',
  name: 'acName',
  noun: '账户',
  changedBy: role('操作员'),
  usedIn: cashRecord.acId,
})
/**
 * `delete` is a reserved word, so it can be a name for export but not for a constant.
 */
export { getList, create, rename as updateAcName, remove as delete }
