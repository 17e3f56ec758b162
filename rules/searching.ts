import { bracketVariants } from './names'
import { parsePhone } from './phones'

/** Blanks and hyphens: people type or omit them in names and phone numbers as they like. */
export const ignoredInSearches = ' \u00a0\u3000‐‑–—−－-'

const ignored = new RegExp(`[${ignoredInSearches}]`, 'g')

/** Removes blanks and hyphens, unless the text consists of nothing else. */
export const withoutBlanks = (text: string) => text.replace(ignored, '') || text

/** Returns a text as `matcherOf` searches it: it contains one of the `searchTerms` if it matches. */
export const searchable = (text = '') => `${text}\n${withoutBlanks(text)}`.toLowerCase()

/**
 * Returns the texts that a search must look for: the typed words and, if it differs, the phone number that they may
 * mean, both with every kind of brackets. Names such as "７天连锁酒店" keep their full-width digits, so the phone number
 * alone wouldn't find them.
 */
export const searchTerms = (typed: string) => [
  ...new Set([typed.trim(), parsePhone(typed)].map(withoutBlanks).flatMap(bracketVariants)),
]

/** Returns a function that tells whether one of several texts contains what somebody has typed into a search box. */
export function matcherOf(typed: string) {
  const terms = searchTerms(typed.toLowerCase())
  return (...texts: (string | undefined)[]) =>
    texts.map(searchable).some((text) => terms.some((term) => text.includes(term)))
}
