import { permit } from '../../calls/guards'
import { entryType } from '../../domain/acct/books'
import { dictionary } from '../../domain/dictionary'
import { acctLine } from '../../tables/acct'

/** Endpoints for auxiliary items: the projects, departments and clerks to which voucher lines can be assigned. */
const { getCountedList, create, rename, remove } = dictionary({
  list: 'acct/assit',
  id: 'entryId',
  name: 'entryName',
  details: { entryType },
  noun: '核算项目',
  changedBy: permit('assit_admin'),
  usedIn: [acctLine.projectId, acctLine.deptId, acctLine.clerkId],
})
export { getCountedList as getList, create, rename as updateEntryName, remove as delete }
