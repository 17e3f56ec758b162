import { showConfirmDialog, showDialog, type DialogOptions } from 'vant/es/dialog'
import 'vant/es/dialog/style'

/** Whoever asks waits for the answer: the back button gives none. Screen readers begin with the message. */
const modal = (message: string) => ({ title: '提示', message, 'aria-label': message, closeOnPopstate: false })

/** Tells something that must be read; ends when it was. */
export const tell = (message: string, options: DialogOptions = {}) => showDialog({ ...modal(message), ...options })

/** Asks before something that can't be undone. The button names what it does: `confirm('确定要删除吗?', '删除')`. */
export const confirm = (message: string, act: string, options: DialogOptions = {}) =>
  showConfirmDialog({ ...modal(message), confirmButtonText: act, ...options }).then(
    () => true,
    () => false,
  )
