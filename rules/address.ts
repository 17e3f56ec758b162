/*
 * Cuts the phone number out of the pasted text first, then splits the rest at labels and
 * separators, and takes the shorter of the first two parts as the name.
 */
import { withPlainDigits } from './phones'

const mobileNumber = /86-1\d{10}|861\d{10}|1\d{10}/
const telephoneNumber = /\d{3,4}-\d{7,8}|\d{7,12}/
const labelsAndSeparators = /所在地区|(?:详细)?(?:收货)?地址|收货人|收件人|收货|邮编|电话|手机|号码|[：:；;，,。\s]/g

/** Splits a text copied from a chat or an order into name, phone number and address. */
export function parseReceiver(pasted: string) {
  let rest = withPlainDigits(pasted)
    .replace(/\+86[- ]?/g, '')
    .replace(/(\d{3})([- \u3000])(\d{4})\2(\d{4})/g, '$1$3$4')
  let mobile = ''
  for (const pattern of [mobileNumber, telephoneNumber]) {
    const found = rest.match(pattern)?.[0]
    if (!found) continue
    mobile = found
    // The space keeps the texts before and after the number apart; it is a separator below.
    rest = rest.replace(found, ' ')
  }

  const [first = '', second = '', ...others] = rest.replace(labelsAndSeparators, ',').split(',').filter(Boolean)
  // If only one part is left, it becomes the address and the name stays empty.
  const nameComesFirst = second !== '' && first.length <= second.length
  const name = nameComesFirst ? first : second
  const address = [nameComesFirst ? second : first, ...others].join(' ')
  return { name, mobile, address }
}
