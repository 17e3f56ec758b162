/** Closes the sheet, picture or drawer that lies over the page, as a tap beside it would; false when there is none. */
export function closeOverlay() {
  const overlay = [...document.querySelectorAll<HTMLElement>('.van-overlay')].filter(isShown).at(-1)
  overlay?.click()
  return !!overlay
}

/** Sheets, dialogs, drawers and pictures that lie over the page and aren't closing. Notices pass by themselves. */
export const shownLayers = () =>
  [...document.querySelectorAll<HTMLElement>('.van-popup:not(.van-toast), .van-overlay')].filter(
    (layer) => isShown(layer) && !layer.className.includes('-leave-'),
  )

/** Those of the pages below are only hidden. */
const isShown = (overlay: HTMLElement) =>
  overlay.getClientRects().length > 0 && getComputedStyle(overlay).visibility === 'visible'
