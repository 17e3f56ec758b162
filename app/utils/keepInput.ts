import { onUnmounted, watch } from 'vue'
import { toast } from '../shell/busy'
import { useFrame } from '../shell/page'
import { stack } from '../shell/stack'
import type { StackedPage } from '../shell/stackedPage'
import { storeInput, takeStoredInput } from '../shell/storedInput'

const keyOf = ({ inputKey }: StackedPage, name: string) => `${inputKey} ${name}`

/**
 * Adds to what the device stores of a page in case the phone drops the app. `name` identifies the input on the page;
 * `input` returns a falsy value if there is none. Returns a function that ends this.
 */
function addToStoredInput(page: StackedPage, name: () => string, input: () => unknown) {
  const entries = (): [string, unknown][] => {
    const found = input()
    return found ? [[keyOf(page, name()), found]] : []
  }
  page.otherInput.add(entries)
  return () => page.otherInput.delete(entries)
}

/** Returns what was stored of the page under this name before the app was loaded anew, but only once. */
const takeFromStoredInput = (page: StackedPage, name: string) => takeStoredInput(keyOf(page, name))

/**
 * Lets `tellLostUploads` know if the phone drops the app while the page has unfinished uploads: their files are lost.
 * Returns a function that ends this.
 */
export const noteUploads = (page: StackedPage, areUnfinished = () => true) =>
  addToStoredInput(page, () => 'uploads', areUnfinished)

/** Asks the person to add files again if the phone has dropped the app before they were uploaded. */
export const tellLostUploads = (page: StackedPage) =>
  takeFromStoredInput(page, 'uploads') && toast('有文件还没有上传，请重新添加')

/**
 * Keeps input outside of the page's form, such as a comment, if the phone drops the app. `input` returns undefined once
 * it was sent or given up. Returns a function for when the input is shown again: it returns what was stored, but only
 * once, and tells of lost uploads.
 */
export function keepInput<Input extends object>(name: () => string, input: () => Input | undefined) {
  const { page } = useFrame()
  onUnmounted(addToStoredInput(page, name, input))
  // After a crash, input that was sent or given up would otherwise come back.
  watch(
    () => !input(),
    () => storeInput(stack),
  )
  return () => {
    tellLostUploads(page)
    return takeFromStoredInput(page, name()) as Input | undefined
  }
}
