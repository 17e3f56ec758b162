import { onMounted, onUnmounted } from 'vue'
import { useFrame } from './page'
import { currentPage, settledPage, unsavedInput } from './stack'
import type { StackedPage } from './stackedPage'
import { earlierInput, keyOfUploads } from './storedInput'

/**
 * Keeps input in case the phone drops the app. `unsaved` returns the input, or a falsy value if there is none. `name`
 * identifies a dialog or picker on its page; the page's form needs no name.
 */
export function keepInput<Input extends object>(unsaved: () => Input | undefined | false | '', name = () => '') {
  const { page } = useFrame()
  const key = () => (name() ? `${page.inputKey} ${name()}` : page.inputKey)
  /** The input from before the app was loaded anew; undefined if there was none, or once it was taken. */
  const earlier = () => earlierInput[key()] as Input | undefined
  onUnmounted(addInput(page, key, unsaved))
  return {
    earlier,
    takeEarlier() {
      // After a reload, pickers close by themselves. The person finds the input when they open the picker again.
      const isClosing = currentPage() === page && settledPage() !== page
      if (isClosing) return undefined
      const taken = earlier()
      delete earlierInput[key()]
      return taken
    },
  }
}

/**
 * Asks before the person goes back, if `result` no longer returns what it returned when the page opened. Use this for
 * pages that return their input with `close`; forms ask by themselves.
 *
 * If the phone drops the app, `putBack` gets the input once the person opens the page again, unless it begins with
 * another `result` than before. `input` returns what to store if that is more than the result, such as half a number.
 */
export function askBeforeLosing<Input>(
  result: () => unknown,
  putBack: (input: Input) => unknown,
  input = result as () => Input,
) {
  const { page } = useFrame()
  const { unsavedNotice: noticeOfForm } = page
  const inText = () => JSON.stringify(result())
  let first: string
  const isChanged = () => inText() !== first
  const kept = keepInput(
    () => isChanged() && { first, input: input() },
    () => 'picked',
  )
  onMounted(() => {
    // Vant's fields turn numbers and null into texts when they are mounted: that must not count as a change.
    first = inText()
    const earlier = kept.takeEarlier()
    if (earlier?.first === first) putBack(earlier.input)
  })
  page.unsavedNotice = () => noticeOfForm?.() || (isChanged() ? unsavedInput : '')
}

function addInput(page: StackedPage, key: () => string, unsaved: () => unknown) {
  const read = () => [key(), unsaved()] as const
  page.inputs.add(read)
  return () => void page.inputs.delete(read)
}

/**
 * Notes that the page has unfinished uploads: if the phone drops the app, the page asks the person to add these files
 * again. Returns a function that ends this.
 */
export const noteUploads = (page: StackedPage, areUnfinished = () => true) =>
  addInput(page, () => keyOfUploads(page), areUnfinished)
