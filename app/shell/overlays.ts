/**
 * Closes the topmost sheet, drawer or picture over the page, as a tap beside it would. Returns false if there is none.
 */
export function closeOverlay() {
  const overlay = [...document.querySelectorAll<HTMLElement>('.van-overlay')].filter(isShown).at(-1)
  overlay?.click()
  return !!overlay
}

/** Sheets, dialogs, drawers and pictures that lie over the page and aren't closing. Toasts don't count. */
export const getOpenOverlays = () =>
  [...document.querySelectorAll<HTMLElement>('.van-popup:not(.van-toast), .van-overlay')].filter(
    (layer) => isShown(layer) && !layer.className.includes('-leave-'),
  )

/**
 * Gives each sheet the focus when it opens: screen readers don't notice it otherwise. When the sheet closes, the focus
 * returns to what was tapped, unless that is a text field, which would open the keyboard.
 */
export function moveFocusWithSheets() {
  let tapped: HTMLElement | null
  document.addEventListener(
    'click',
    ({ target }) => {
      const part = target as Element
      if (!part.closest('.van-popup, .van-overlay')) tapped = part.closest('button, a, input, textarea, [tabindex]')
    },
    true,
  )
  for (const start of ['transitionrun', 'animationstart'])
    document.addEventListener(start, ({ target }) => {
      const sheet = target as HTMLElement
      const focused = document.activeElement!
      if (!sheet.matches('.van-popup:not(.van-toast)')) return
      const hasFocus = sheet.contains(focused)
      if (sheet.className.includes('-enter-') && !hasFocus) sheet.focus({ preventScroll: true })
      else if (sheet.className.includes('-leave-') && (hasFocus || focused.matches('body, .van-overlay'))) {
        const next = getOpenOverlays().at(-1) ?? tapped
        if (!next?.matches(':read-write')) next?.focus({ preventScroll: true })
      }
    })
}

/** Whether an overlay is visible. The document also contains hidden ones, of the pages below. */
const isShown = (overlay: HTMLElement) =>
  overlay.getClientRects().length > 0 && getComputedStyle(overlay).visibility === 'visible'
