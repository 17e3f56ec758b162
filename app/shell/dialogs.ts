import { showConfirmDialog, showDialog, type DialogOptions } from 'vant/es/dialog'
import 'vant/es/dialog/style'

// Whoever asks waits for the answer: the back button gives none.
const isModal = { closeOnPopstate: false }

/** Tells something that must be read; ends when it was. */
export const tell = (message: string, options: DialogOptions = {}) =>
  showDialog({ title: '提示', message, ...isModal, ...options })

/** Asks before something that can't be undone. The button names what it does: `confirm('确定要删除吗?', '删除')`. */
export const confirm = (message: string, act: string, options: DialogOptions = {}) =>
  showConfirmDialog({ title: '提示', message, confirmButtonText: act, ...isModal, ...options }).then(
    () => true,
    () => false,
  )
