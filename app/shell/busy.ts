import { closeToast, showLoadingToast, showToast } from 'vant/es/toast'
import 'vant/es/toast/style'

/** Says what is being done, and keeps taps from the page until it has ended. */
export async function whileBusy<T>(message: string, work: () => Promise<T>) {
  showLoadingToast({ message, forbidClick: true, duration: 0 })
  try {
    return await work()
  } finally {
    closeToast()
  }
}

export const toast = (message: string) => message && showToast(message)
