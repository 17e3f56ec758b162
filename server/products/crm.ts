import { addFirstEntries } from '../subjects/firstEntries'
import type { ProductWork } from './types'

const status = (sysStatus: string, ...names: string[]) => ({ list: 'crm/cusstatus', details: { sysStatus }, names })

/** What most sales go through, one status for each of the system's stages. */
const firstEntries = [
  status('阶段一', '初步接触'),
  status('阶段二', '需求确认'),
  status('阶段三', '方案报价'),
  status('阶段四', '商务谈判'),
  status('阶段五', '准备签约'),
  status('结束-成单', '已成交'),
  status('结束-输单', '已流失'),
  status('结束-无效', '无效'),
  { list: 'crm/cuslevel', names: ['重要', '普通', '一般'] },
]

export default {
  addFirstRecords: (db, teamId) => addFirstEntries(db, teamId, firstEntries),

  /** The words by which a bakery sorts those who buy a lot. */
  addSampleRecords: (db, teamId) =>
    addFirstEntries(db, teamId, [{ list: 'crm/custag', names: ['咖啡馆', '企业下午茶', '生日蛋糕', '老客户介绍'] }]),
} satisfies ProductWork
