/**
 * Cheap phones drop the app while it lies in the background, and load it anew. `sessionStorage` holds the unsaved input
 * of all open pages meanwhile: each page gets it back when it opens again.
 */

import { getValue } from '../utils/localstore'
import type { StackedPage } from './stackedPage'

const storedAs = 'unsavedInput'
const person = () => getValue<string>('ALL', 'userId')

interface StoredInput {
  userId?: string
  /** Input by the page's key. */
  pages: Record<string, unknown>
}

function readStored(): StoredInput['pages'] {
  try {
    const { userId, pages } = JSON.parse(sessionStorage.getItem(storedAs)!) as StoredInput
    return userId === person() ? pages : {}
  } catch {
    return {}
  }
}

const stored = readStored()

/** Returns the input that a page had before the app was loaded anew, but only once: later, it would be outdated. */
export function takeStoredInput(pageKey: string) {
  const input = stored[pageKey]
  delete stored[pageKey]
  return input
}

/**
 * Stores the unsaved input of these pages, in place of what was stored before. Forms call this when they are sent and
 * when the reply arrives: after a crash, a saved form would otherwise come back as unsaved.
 */
export function storeInput(pages: readonly StackedPage[]) {
  // A page that hasn't loaded since the last reload still has its stored input.
  const inputOf = ({ storedInput, unsavedNotice, inputToStore }: StackedPage) =>
    storedInput ?? (unsavedNotice?.() ? inputToStore?.() : undefined)
  const all: StoredInput = {
    userId: person(),
    pages: Object.fromEntries(pages.map((page) => [page.key, inputOf(page)])),
  }
  // Old input must not stay there: it may have been saved since.
  sessionStorage.removeItem(storedAs)
  try {
    sessionStorage.setItem(storedAs, JSON.stringify(all))
  } catch {
    // If the storage is full, the input is simply not remembered.
  }
}
