import { watch } from 'vue'
import { getOpenOverlays, onOverlayMove } from './overlays'
import { currentPage } from './stack'

/** The element that people tapped last, by page or sheet. */
const tapped = new WeakMap<Element, HTMLElement | null>()

export function rememberTapped(part: Element) {
  const layer = part.closest('.page, .van-popup, .van-overlay')
  if (layer) tapped.set(layer, part.closest<HTMLElement>('button, a, input, textarea, [tabindex]'))
}

/**
 * Gives the focus to what lies on top: screen readers don't notice a sheet otherwise, and keys would do nothing. When a
 * sheet closes or people come back to a page, the focus returns to what they had tapped there.
 */
export function moveFocus() {
  // A tap also makes the app click the hidden field that opens the file chooser.
  const heedClick = ({ target, isTrusted }: MouseEvent) => isTrusted && rememberTapped(target as Element)
  document.addEventListener('click', heedClick, true)

  onOverlayMove((sheet) => {
    if (!sheet.matches('.van-popup')) return
    const focused = document.activeElement!
    const hasFocus = sheet.contains(focused)
    if (sheet.className.includes('-enter-') && !hasFocus) sheet.focus({ preventScroll: true })
    else if (sheet.className.includes('-leave-') && (hasFocus || focused.matches('body, .van-overlay'))) returnFocus()
  })

  // A page that has just opened takes the focus itself as soon as its script has loaded; see PageFrame.vue.
  watch(currentPage, () => tapped.has(pageOnTop()) && returnFocus(), { flush: 'post' })
}

const pageOnTop = () => document.querySelector('.page:not(.under)')!

function returnFocus() {
  const page = pageOnTop()
  const sheet = getOpenOverlays().at(-1)
  const layer = sheet ?? page
  const next = tapped.get(layer)
  // Focusing a text field would open the phone's keyboard.
  if (!next?.matches(':read-write')) next?.focus({ preventScroll: true })
  // The tapped element may have vanished, such as a deleted row.
  if (!layer.contains(document.activeElement)) (sheet ?? page.querySelector('main')!).focus({ preventScroll: true })
}
