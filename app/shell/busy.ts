import { closeToast, showLoadingToast, showToast, type ToastOptions } from 'vant/es/toast'
import 'vant/es/toast/style'
import { watch } from 'vue'
import { pause } from '../utils/pause'
import { currentPage, refreshIfOutcomeUnknown } from './stack'
import { coverTappedPlace } from './tappedPlace'

// Vant marks toasts as dialogs, which would keep screen readers from the page.
const isNotice = { role: 'status' }

/** Toasts of all work that is under way, the newest last. Vant shows only one toast at a time. */
const underWay: ToastOptions[] = []
const isBlocking = () => underWay.at(-1)?.forbidClick

/** Undefined once a message has taken the toast's place. */
let shown: ToastOptions | undefined
function show(work: ToastOptions) {
  shown = work
  showLoadingToast(work)
}

// If the person goes back while something is being saved, the next page must react to taps.
watch(currentPage, () => {
  if (!isBlocking()) return
  for (const options of underWay) options.forbidClick = false
  show(underWay.at(-1)!)
})

/** Shows a toast that blocks taps while `work` runs. */
export async function behindToast<T>(options: ToastOptions, work: () => Promise<T>) {
  const own = { ...isNotice, forbidClick: true, duration: 0, ...options }
  underWay.push(own)
  show(own)
  try {
    return await work()
  } finally {
    underWay.splice(underWay.indexOf(own), 1)
    if (shown === own) {
      if (underWay.length) show(underWay.at(-1)!)
      else closeToast()
    }
    toast(waitingMessage)
  }
}

/**
 * Shows `message` and blocks taps while `work` runs. If the server's reply is lost, refreshes the page; see
 * `refreshIfOutcomeUnknown`.
 *
 * `reload` loads the list that `work` has changed. Taps stay blocked meanwhile: rows may move up, and the next tap would
 * hit the wrong one.
 */
export const whileBusy = <T>(message: string, work: () => Promise<T>, reload?: () => unknown) =>
  behindToast({ message }, async () => {
    try {
      const result = await work()
      if (reload) await untilSeen(reload())
      else coverTappedPlace()
      return result
    } catch (error) {
      const refreshing = refreshIfOutcomeUnknown(error)
      if (reload && refreshing) await untilSeen(refreshing)
      // After a refusal, taps must work at once: a dialog tells the person about it.
      else reload?.()
      throw error
    }
  })

/**
 * Waits until the person has seen the reloaded page for a moment, but no longer than five seconds: a bad connection
 * mustn't block the page.
 */
async function untilSeen(reloading: unknown) {
  await Promise.race([reloading, pause(5000)]).catch(() => undefined)
  await pause(250)
}

/** Message to show once taps work again: before, it would replace the toast that blocks them. */
let waitingMessage = ''

export function toast(message: string) {
  waitingMessage = isBlocking() ? message : ''
  if (!message || isBlocking()) return
  shown = undefined
  // Vant's two seconds are too short to read a whole sentence.
  showToast({ ...isNotice, message, duration: Math.max(2000, message.length * 150) })
}
