import { nextTick, watch, type Ref } from 'vue'

/**
 * Closes the topmost sheet, drawer or picture over the page, as a tap beside it would. Work that can be cancelled lies
 * above them all; see cancellable.ts. Returns false if there is nothing to close.
 */
export function closeOverlay() {
  const overlays = getOpenOverlays().filter((layer) => layer.matches('.van-overlay'))
  const overlay = overlays.find((layer) => layer.matches('.cancel-area')) ?? overlays.at(-1)
  overlay?.click()
  return !!overlay
}

const overlayParts = '.van-popup:not(.van-toast), .van-overlay'

/** Runs `handler` when a sheet, a dialog or the shade behind it begins to open or close. */
export function onOverlayMove(handler: (part: HTMLElement) => unknown) {
  const heed = ({ target }: Event) => (target as HTMLElement).matches(overlayParts) && handler(target as HTMLElement)
  // If a sheet closes before it has moved, browsers only send `transitioncancel`.
  for (const type of ['transitionrun', 'transitioncancel', 'animationstart']) document.addEventListener(type, heed)
}

/** Sheets, dialogs, drawers and pictures that lie over the page and aren't closing, the topmost last. Toasts don't count. */
export const getOpenOverlays = () =>
  [...document.querySelectorAll<HTMLElement>(overlayParts)]
    .filter((layer) => isShown(layer) && !layer.className.includes('-leave-'))
    .sort((one, other) => +one.style.zIndex - +other.style.zIndex)

/** The topmost sheet or, if none is open, the content of the page on top. */
export const getTopLayer = () =>
  getOpenOverlays().at(-1) ?? document.querySelector<HTMLElement>('.page:not(.under) > main')

/**
 * Focuses the first field of a dialog as soon as it opens. iPhones show the keyboard only for a focus within the tap, not
 * after the opening animation. Returns a function that focuses the field again.
 */
export function focusOnOpening(isOpen: Ref<boolean>, fields: Ref<HTMLElement | null>) {
  async function focusFirst() {
    await nextTick()
    // Scrolling to the field would move the page, because the dialog may still be outside the screen.
    if (isOpen.value) fields.value?.querySelector<HTMLElement>('input, textarea')?.focus({ preventScroll: true })
  }
  // Vant's dialogs focus themselves after rendering. A watcher that ran before rendering would lose the focus to them.
  watch(isOpen, focusFirst, { immediate: true, flush: 'post' })
  return focusFirst
}

/** Whether an overlay is visible. The document also contains hidden ones, of the pages below. */
const isShown = (overlay: HTMLElement) =>
  overlay.getClientRects().length > 0 && getComputedStyle(overlay).visibility === 'visible'
