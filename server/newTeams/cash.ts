/*
 * Writes the entries in `first` into the dictionary of a new team, with a single insert.
 */
import type { Database } from '../database'
import { dictionaryEntry } from '../tables/dictionary'

const first = {
  'cash/ac': { '': ['现金', '微信', '支付宝', '银行卡'] },
  'cash/type': {
    in: ['销售收入', '服务收入', '其他收入'],
    out: ['进货', '房租', '水电', '工资', '办公', '交通', '餐饮', '其他支出'],
  },
}

/** The accounts and categories with which most small businesses start. */
export default async function addFirstRecords(db: Database, teamId: string) {
  // Each name becomes a row of its own, 15 in all: '进货' gives list 'cash/type', isInOut 'out'.
  const entries = Object.entries(first).flatMap(([list, sides]) =>
    Object.entries(sides).flatMap(([isInOut, names]) => names.map((name) => ({ teamId, list, isInOut, name }))),
  )
  await db.insert(dictionaryEntry).values(entries)
}
