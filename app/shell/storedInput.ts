/**
 * Cheap phones drop the app while it lies in the background, and load it anew. The unsaved input of all open pages is
 * stored meanwhile: each page gets it back when it opens again. Pickers get it only when the person opens them again,
 * and a form that led to WeChat's sign-in page only after the person has signed in.
 */

import { isPhoneApp } from '../phone/platform'
import { getValue } from '../utils/localstore'
import type { StackedPage } from './stackedPage'

/** Android deletes `sessionStorage` when it ends the app. */
const storage = isPhoneApp ? localStorage : sessionStorage
const storedAs = 'unsavedInput'
const person = () => getValue<string>('ALL', 'userId')

interface StoredInput {
  userId?: string
  /** Input by the page's `inputKey`; null if nothing on the page was unsaved. */
  pages: Record<string, unknown>
  /** The pages that were open, from the lowest to the one on top. Only the phone app stores them. */
  opened?: { key: string; route: string }[]
  time?: number
}

function readStored(): StoredInput {
  try {
    const found = JSON.parse(storage.getItem(storedAs)!) as StoredInput
    if (found.userId === person()) return found
  } catch {
    // Nothing is stored.
  }
  return { pages: {} }
}

/** What was stored before the app was loaded anew. */
export const earlierInput = readStored()
/** Input from before the app was loaded anew, until its page opens again. */
const stored = earlierInput.pages
const owner = person()

/** Returns the input that a page had before the app was loaded anew, but only once: later, it would be outdated. */
export function takeStoredInput(inputKey: string) {
  if (person() !== owner) return undefined
  // The person has left this page since, and opens it from the beginning: so do the pickers above it.
  if (!(inputKey in stored)) {
    for (const key of Object.keys(stored)) if (key.startsWith(`${inputKey} `)) delete stored[key]
  }
  const input = stored[inputKey] ?? undefined
  delete stored[inputKey]
  return input
}

/** Keeps the input of a page that closes by itself, until the person opens the page again. */
export const keepStoredInput = ({ inputKey, storedInput = null }: StackedPage) => (stored[inputKey] = storedInput)

/**
 * Stores the unsaved input of these pages, in place of what was stored before. Forms call this when they are sent and
 * when the reply arrives: after a crash, a saved form would otherwise come back as unsaved.
 */
export function storeInput(pages: readonly StackedPage[]) {
  // While the app starts, the pages from before aren't open yet: they would be forgotten.
  if (!pages.length) return
  // A page that hasn't loaded since the last reload still has its stored input.
  const inputOf = ({ storedInput, unsavedNotice, inputToStore }: StackedPage) =>
    storedInput ?? (unsavedNotice?.() ? inputToStore?.() : null) ?? null
  const all: StoredInput = {
    userId: person(),
    pages: {
      ...Object.fromEntries(pages.map((page) => [page.inputKey, inputOf(page)])),
      ...Object.fromEntries(pages.flatMap(({ otherInput }) => [...otherInput].flatMap((entries) => entries()))),
      ...(person() === owner && stored),
    },
    ...(isPhoneApp && { opened: pages.map(({ key, route }) => ({ key, route })), time: Date.now() }),
  }
  // Old input must not stay there: it may have been saved since.
  storage.removeItem(storedAs)
  try {
    storage.setItem(storedAs, JSON.stringify(all))
  } catch {
    // If the storage is full, the input is simply not remembered.
  }
}
