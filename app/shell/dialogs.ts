import { closeDialog, showConfirmDialog, showDialog, type DialogOptions } from 'vant/es/dialog'
import 'vant/es/dialog/style'
import { HandledError } from './handledError'
import { getOpenOverlays } from './overlays'
import { coverScreen } from './tappedPlace'

/** Options of every dialog. The back button must not close it, or the caller would wait for the result forever. */
function modal(message: string) {
  const replaced = getOpenOverlays().find((layer) => layer.matches('body > .van-dialog'))?.ariaLabel
  if (replaced && replaced !== message) coverScreen()
  return { title: '提示', message, 'aria-label': message, closeOnPopstate: false }
}

/** Shows a message and resolves when the person has closed it. */
export const tell = (message: string, options: DialogOptions = {}) => showDialog({ ...modal(message), ...options })

let interrupt = () => {}

/**
 * Asks a question and returns whether the person agreed. The button names the action: `confirm('确定要删除吗?', '删除')`.
 * Throws if another page has opened before they answered.
 */
export const confirm = (message: string, action: string, options: DialogOptions = {}) =>
  new Promise<boolean>((resolve, reject) => {
    interrupt = () => reject(new HandledError('interrupted'))
    showConfirmDialog({ ...modal(message), confirmButtonText: action, ...options }).then(
      () => resolve(true),
      () => resolve(false),
    )
  })

/**
 * Closes questions, choices, pictures and the scanner, which would otherwise lie over a page that has just opened. Questions
 * stay unanswered: even "取消" may save something.
 */
export function closeQuestions() {
  const layers = getOpenOverlays().filter((layer) => !layer.closest('.page'))
  if (layers.some((layer) => layer.querySelector('.van-dialog__cancel'))) {
    closeDialog()
    interrupt()
  }
  for (const layer of layers) if (layer.matches('.van-overlay')) layer.click()
}

/**
 * Asks a question that works even while something is being saved. Once `isOpen` returns false, the question closes, and
 * false is returned.
 */
export async function confirmWhile(isOpen: () => boolean, ...question: Parameters<typeof confirm>) {
  const [message, action, options] = question
  const answer = confirm(message, action, { ...options, className: 'over-toast' })
  let timer = 0
  const outdated = new Promise<false>((resolve) => {
    // Not everything that could be lost is reactive, such as the texts in a pop-up.
    timer = window.setInterval(() => {
      // Vant has a single dialog: a later message may have replaced this question.
      const isShown = document.querySelector('.over-toast')
      if (isShown && isOpen()) return
      if (isShown) closeDialog()
      resolve(false)
    }, 100)
  })
  return Promise.race([answer, outdated]).finally(() => clearInterval(timer))
}
