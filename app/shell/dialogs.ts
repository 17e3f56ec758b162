import { showConfirmDialog, showDialog, type DialogOptions } from 'vant/es/dialog'
import 'vant/es/dialog/style'

/** Tells something that must be read; ends when it was. */
export const tell = (message: string, options: DialogOptions = {}) => showDialog({ title: '提示', message, ...options })

/** Asks before something that can't be undone. */
export const confirm = (message: string, options: DialogOptions = {}) =>
  showConfirmDialog({ title: '提示', message, ...options }).then(
    () => true,
    () => false,
  )
