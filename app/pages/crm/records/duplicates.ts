import { confirm } from '@/app/shell/dialogs'

/**
 * Asks whether to go on although the server has found a similar record. `duplicateFields` holds the values that both
 * have.
 */
export async function confirmDuplicate(
  duplicateFields: object,
  noun: string,
  question: { heading: string; goOn: string; title?: string },
) {
  const { heading, goOn, ...options } = question
  const lines = {
    cusNo: '编号值重复',
    cusName: `${noun}名重复`,
    manName: '联系人重复',
    mobile: '手机号重复',
    tel: '座机号重复',
  }
  const found = Object.entries(lines).flatMap(([name, line]) => (name in duplicateFields ? line : []))
  return !(await confirm([heading, '', ...found].join('\n'), '重新编辑', { cancelButtonText: goOn, ...options }))
}
