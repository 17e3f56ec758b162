/*
 * Runs one form through three proposals in a row, so each expectation depends on what the step
 * before left in `cusNo`.
 */
import { expect, it } from 'vitest'
import { useFormContent } from './formContent'
import { useProposedNumbers } from './proposedNumbers'

it('replaces a proposed number when the form is loaded again, but not a number that was typed', async () => {
  const content = useFormContent({ cusNo: '' })
  const { propose } = useProposedNumbers(content)
  const proposed = async (obj: string) => {
    await propose('cusNo', async () => ({ obj }))
    return content.record.cusNo
  }
  expect(await proposed('CRM100001')).toBe('CRM100001')
  expect(await proposed('CRM100002')).toBe('CRM100002')
  // Written straight to the record instead of through `propose`, so it counts as typed.
  content.record.cusNo = 'A1'
  expect(await proposed('CRM100003')).toBe('A1')
})
