/*
 * Gives a new team its units and a first customer, '散客', marked by `ifSanke`. The daily report
 * comes from `moneyReportText` unchanged.
 */
import { addFirstEntries } from '../domain/firstEntries'
import { moneyReportText } from '../domain/vip/reports'
import { customer } from '../tables/vip'
import type { ProductWork } from './types'

export default {
  async addFirstRecords(db, teamId) {
    await addFirstEntries(db, teamId, [{ list: 'unit', names: ['个', '件', '盒', '箱', '袋', '条', '次'] }])
    await db.insert(customer).values({ teamId, cusName: '散客', ifSanke: 'Y' })
  },

  dailyReport: moneyReportText,
} satisfies ProductWork
