const fullWidthDigits = /[０-９]/g
const invisibleMarks = /\p{Cf}/gu
const separators = /[\s()（）.−\p{Pd}]/gu

/** With digits that everybody reads alike, and without the marks that phones copy along and nobody sees. */
export const withPlainDigits = (text: string) =>
  text
    .replace(invisibleMarks, '')
    .replace(fullWidthDigits, (digit) => String.fromCharCode(digit.charCodeAt(0) - '０'.charCodeAt(0) + 48))

/**
 * A phone number as it was typed or copied. A mobile number is its eleven digits; others, such as one of a landline with its
 * extension, or two in one field, keep their blanks and hyphens.
 */
export function parsePhone(typed: string) {
  const text = withPlainDigits(typed).trim()
  return /^(?:(?:[+＋]|00)?86)?(1\d{10})$/.exec(text.replace(separators, ''))?.[1] ?? text
}
