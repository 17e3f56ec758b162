import { bracketVariants } from './names'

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

/** Blanks and hyphens: people type or omit them in names and phone numbers as they like. */
export const ignoredInSearches = ' \u00a0\u3000‐‑–—−－-'

const ignored = new RegExp(`[${ignoredInSearches}]`, 'g')

/** Removes blanks and hyphens, unless the text consists of nothing else. */
export const withoutBlanks = (text: string) => text.replace(ignored, '') || text

/** Returns a text as the app searches it: it contains one of the `searchTerms` if it matches. */
export const searchable = (text = '') => `${text}\n${withoutBlanks(text)}`.toLowerCase()

/**
 * Returns the texts that a search must look for: the typed words and, if it differs, the phone number that they may
 * mean, both with every kind of brackets. Names such as "７天连锁酒店" keep their full-width digits, so the phone number
 * alone wouldn't find them.
 */
export const searchTerms = (typed: string) => [
  ...new Set([typed.trim(), parsePhone(typed)].map(withoutBlanks).flatMap(bracketVariants)),
]
