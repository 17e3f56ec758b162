import { showConfirmDialog, showDialog, type DialogOptions } from 'vant/es/dialog'
import 'vant/es/dialog/style'

/** Options of every dialog. The back button must not close it, or the caller would wait for the result forever. */
const modal = (message: string) => ({ title: '提示', message, 'aria-label': message, closeOnPopstate: false })

/** Shows a message and resolves when the person has closed it. */
export const tell = (message: string, options: DialogOptions = {}) => showDialog({ ...modal(message), ...options })

/** Asks a question and returns whether the person agreed. The button names the action: `confirm('确定要删除吗?', '删除')`. */
export const confirm = (message: string, action: string, options: DialogOptions = {}) =>
  showConfirmDialog({ ...modal(message), confirmButtonText: action, ...options }).then(
    () => true,
    () => false,
  )
