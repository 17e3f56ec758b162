import { closeToast, showLoadingToast, showToast } from 'vant/es/toast'
import 'vant/es/toast/style'
import { refreshIfOutcomeUnknown } from './stack'

// Vant marks toasts as dialogs, which would keep screen readers from the page.
const isNotice = { role: 'status' }

/**
 * Shows `message` and blocks taps while `work` runs. If the server's reply is lost, refreshes the page; see
 * `refreshIfOutcomeUnknown`.
 */
export async function whileBusy<T>(message: string, work: () => Promise<T>) {
  showLoadingToast({ ...isNotice, message, forbidClick: true, duration: 0 })
  try {
    return await work()
  } catch (error) {
    refreshIfOutcomeUnknown(error)
    throw error
  } finally {
    closeToast()
  }
}

export const toast = (message: string) => message && showToast({ ...isNotice, message })
