import { eq } from 'drizzle-orm'
import { dictionary } from '../../families/dictionary'
import { role } from '../../guards'
import { cashRecord } from '../../tables/cash'

const categories = dictionary({
  list: 'cash/type',
  id: 'typeId',
  name: 'typeName',
  label: '分类名称',
  changedBy: role('操作员'),
  async refusesDelete(db, typeId) {
    const used = await db
      .select({ recId: cashRecord.recId })
      .from(cashRecord)
      .where(eq(cashRecord.typeId, typeId))
      .limit(1)
    return used.length ? '该分类已有收支记录，不能删除' : undefined
  },
})

export const { getList, create, rename: updateTypeName } = categories
const { remove } = categories
export { remove as delete }
