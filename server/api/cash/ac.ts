import { eq } from 'drizzle-orm'
import { dictionary } from '../../families/dictionary'
import { role } from '../../guards'
import { cashRecord } from '../../tables/cash'

const accounts = dictionary({
  list: 'cash/ac',
  id: 'acId',
  name: 'acName',
  label: '账户名称',
  changedBy: role('操作员'),
  async refusesDelete(db, acId) {
    const used = await db.select({ recId: cashRecord.recId }).from(cashRecord).where(eq(cashRecord.acId, acId)).limit(1)
    return used.length ? '该账户已有收支记录，不能删除' : undefined
  },
})

export const { getList, create, rename: updateAcName } = accounts
const { remove } = accounts
export { remove as delete }
