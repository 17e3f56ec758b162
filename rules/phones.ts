const fullWidthDigits = /[０-９]/g
const invisibleMarks = /\p{Cf}/gu
const separators = /[\s()（）.−\p{Pd}]/gu

/** Turns full-width digits into ordinary ones and removes the invisible marks that phones copy along. */
export const withPlainDigits = (text: string) =>
  text
    .replace(invisibleMarks, '')
    .replace(fullWidthDigits, (digit) => String.fromCharCode(digit.charCodeAt(0) - '０'.charCodeAt(0) + 48))

/**
 * Tidies a typed or copied phone number; a mobile number becomes its eleven digits. Refuses nothing: other texts, such
 * as a landline number with an extension, keep their blanks and hyphens.
 */
export function parsePhone(typed: string) {
  const text = withPlainDigits(typed).trim()
  return /^(?:(?:[+＋]|00)?86)?(1\d{10})$/.exec(text.replace(separators, ''))?.[1] ?? text
}
