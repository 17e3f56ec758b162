/**
 * Cheap phones drop the app while it lies in the background, and load it anew. The unsaved input of all open pages is
 * stored meanwhile: `keepInput` names what to store. A form gets it back when its page opens again, a picker or dialog only
 * when the person opens it again, and a form that led to WeChat's sign-in page only after the person has signed in.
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
  /** Unsaved input by its key (see `keepInput`), and null for each open page whose form had none. */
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

/**
 * Content of the storage when the app started. Later, input leaves `earlierInput` once it is back on its page or given up,
 * and is added for a form that opens with it, such as a saved record with later edits.
 */
export const { pages: earlierInput, opened: earlierPages = [], time: earlierTime = 0 } = readStored()

export function forgetEarlierInput(keys = Object.keys(earlierInput)) {
  for (const key of keys) delete earlierInput[key]
}

const keysAbove = (inputKey: string) => Object.keys(earlierInput).filter((key) => key.startsWith(`${inputKey} `))

/**
 * Must be called when a page opens. If it has already been open since the app was loaded anew, the person has left it, and it
 * starts from the beginning: so do the pickers above it.
 */
export function forgetInputIfReopened(inputKey: string) {
  if (!(inputKey in earlierInput)) forgetEarlierInput(keysAbove(inputKey))
  if (earlierInput[inputKey] === null) delete earlierInput[inputKey]
}

/**
 * Keeps the input of a page's pickers for when the person opens the page again. Must be called if the page closes by itself
 * after the app was loaded anew.
 */
export const expectReopening = (inputKey: string) => (earlierInput[inputKey] ??= null)

/** Key of a page's unfinished uploads, which can't be stored: the person has to choose the files again. */
export const keyOfUploads = ({ inputKey }: StackedPage) => `${inputKey} uploads`

/** Returns a message about earlier input that the page doesn't show, such as a comment; "" if there is none. */
export function messageAboutEarlierInput(page: StackedPage) {
  const found = keysAbove(page.inputKey).filter((key) => earlierInput[key])
  if (!found.includes(keyOfUploads(page))) return found.length ? '上次填写的内容还在' : ''
  forgetEarlierInput([keyOfUploads(page)])
  return '有文件还没有上传，请重新添加'
}

/**
 * Stores the unsaved input of these pages, in place of what was stored before. Must also be called when input was saved or
 * given up: after a crash, it would otherwise come back as unsaved.
 */
export function storeInput(pages: readonly StackedPage[]) {
  // While the app starts, the pages from before aren't open yet: they would be forgotten.
  if (!pages.length) return
  const all: StoredInput = {
    userId: person(),
    pages: {
      ...Object.fromEntries(pages.map(({ inputKey }) => [inputKey, null])),
      ...Object.fromEntries(
        pages.flatMap(({ inputs }) => [...inputs].map((read) => read())).filter(([, input]) => input),
      ),
      // A form that hasn't loaded since the last reload, or a dialog that wasn't opened, still needs its earlier input.
      ...earlierInput,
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
