import type { PayColumns, PaySheet } from '@/rules/paySheet'
import { comparableTitle } from '@/rules/payTitles'

/**
 * Returns the columns of the names and the net pay. If the sheet leaves a doubt, those of the newest payroll are chosen. But
 * if other amounts now follow the net pay, such as a rent, they may change it: the office then chooses.
 */
export function chooseColumns({ titles, found, lastAmount }: PaySheet, newest: PayColumns): PayColumns {
  const findTitle = (earlier: string) => {
    const same = titles.filter((title) => comparableTitle(title) === comparableTitle(earlier))
    return same.length === 1 ? same[0]! : ''
  }
  const netPay = findTitle(newest.payAmtField)
  return {
    userNameField: found.userNameField || findTitle(newest.userNameField),
    payAmtField: found.payAmtField || (netPay === lastAmount ? netPay : ''),
  }
}
