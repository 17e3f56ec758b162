import { closeToast, showLoadingToast, showToast } from 'vant/es/toast'
import 'vant/es/toast/style'
import { showOutcome } from './stack'

// Vant takes them for dialogs, which keep screen readers from the page.
const isNotice = { role: 'status' }

/** Says what is being done, and keeps taps from the page until it has ended. After a lost reply, the page is refreshed. */
export async function whileBusy<T>(message: string, work: () => Promise<T>) {
  showLoadingToast({ ...isNotice, message, forbidClick: true, duration: 0 })
  try {
    return await work()
  } catch (error) {
    showOutcome(error)
    throw error
  } finally {
    closeToast()
  }
}

export const toast = (message: string) => message && showToast({ ...isNotice, message })
