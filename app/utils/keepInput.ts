import { onUnmounted, watch } from 'vue'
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

/**
 * Notes that the page has unfinished uploads: if the phone drops the app, `usePage` asks the person to add these files
 * again. Returns a function that ends this.
 */
export const noteUploads = (page: StackedPage, areUnfinished = () => true) =>
  addToStoredInput(page, () => 'uploads', areUnfinished)

/**
 * Keeps input outside of the page's form, such as a comment, if the phone drops the app. `input` returns undefined once
 * it was sent or given up. Returns a function that returns the input from before the app was loaded anew, but only once.
 */
export function keepInput<Input extends object>(name: () => string, input: () => Input | undefined) {
  const { page } = useFrame()
  onUnmounted(addToStoredInput(page, name, input))
  // After a crash, input that was sent or given up would otherwise come back.
  watch(
    () => !input(),
    () => storeInput(stack),
  )
  return () => takeStoredInput(keyOf(page, name())) as Input | undefined
}
