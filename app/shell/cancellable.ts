import { watch } from 'vue'
import { behindToast } from './busy'
import './cancellable.css'
import { currentPage } from './stack'

/**
 * Shows `message` and blocks taps while `work` runs. If the person goes back, they stay on the page: aborts the signal
 * and returns undefined. Don't use this for saving: nobody would know whether the server has done it.
 */
export function whileCancellable<T>(message: string, work: (signal: AbortSignal) => Promise<T>) {
  const canceller = new AbortController()
  const { signal } = canceller
  // If the app opens another page, such as the sign-in page, nobody waits on this one any more.
  watch(currentPage, () => canceller.abort(), { once: true })
  // The back button closes overlays first. This one lies over the page's own back arrow.
  const overlay = { overlay: true, overlayClass: 'cancel-area', closeOnClickOverlay: true }
  return behindToast({ message, ...overlay, onClose: () => canceller.abort() }, () =>
    Promise.race([
      work(signal),
      new Promise<undefined>((resolve) => signal.addEventListener('abort', () => resolve(undefined))),
    ]),
  )
}
