import type { RecordLine } from '@/app/components/records/recordLine'
import { parseMoney, sumMoney } from '@/rules/money'
import { formatMoney } from '@/rules/numbers'
import { auxiliaryKinds } from '../dictionaries'

/** A line of a voucher; the side without an amount is "". */
export interface VoucherLine {
  acId: string
  acName: string
  debit: string
  credit: string
  detail: string
  projectId: string
  projectName: string
  deptId: string
  deptName: string
  clerkId: string
  clerkName: string
}

/** "借:1,200.00" or "贷:1,200.00". An invalid amount stays as it was typed. */
export function sideAndAmountText({ debit, credit }: Pick<VoucherLine, 'debit' | 'credit'>) {
  const amount = debit || credit
  return `${debit ? '借' : '贷'}:${parseMoney(amount) ? formatMoney(amount) : amount}`
}

/** A voucher line for display. `noItems` is shown if the line names no auxiliary items. */
export const toRecordLine = (line: VoucherLine, noItems = ''): RecordLine => ({
  name: `${line.acId} ${line.acName}`,
  text:
    auxiliaryKinds
      .map(({ name }) => line[name])
      .filter(Boolean)
      .join(' ') || noItems,
  note: line.detail,
  end: sideAndAmountText(line),
})

/** A voucher line as one text, for comparison with a colleague's changes to the same voucher. */
export function lineText(line: VoucherLine) {
  const { name, text, note, end } = toRecordLine(line)
  return [name, text, note, end].filter(Boolean).join(' ')
}

/** Total debit and credit. Invalid amounts count as 0. */
export function voucherTotals(lines: readonly Pick<VoucherLine, 'debit' | 'credit'>[]) {
  const total = (side: 'debit' | 'credit') => sumMoney(lines.map((line) => parseMoney(line[side]) ?? '0'))
  return { debit: total('debit'), credit: total('credit') }
}
