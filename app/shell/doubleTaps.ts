import { shownLayers } from './overlays'
import { currentPage } from './stack'

/**
 * The second half of a double tap is meant for what the first half has left: a page, or what lay over it or didn't yet.
 * Every other tap counts at once.
 */
export function ignoreSecondHalves() {
  let last = { place: placeOfTap(), time: 0, x: 0, y: 0 }

  const heed = (event: MouseEvent) => {
    if (!event.isTrusted) return
    const tap = { place: placeOfTap(), time: event.timeStamp, x: event.clientX, y: event.clientY }
    const isSecondHalf =
      tap.time - last.time < 350 &&
      Math.hypot(tap.x - last.x, tap.y - last.y) < 30 &&
      (tap.place.length !== last.place.length || tap.place.some((part, depth) => part !== last.place[depth]))
    if (!isSecondHalf) last = tap
    else {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  }
  window.addEventListener('click', heed, { capture: true })
  // Whoever has typed on the new page knows where they are.
  window.addEventListener('input', () => (last.time = 0), { capture: true })
}

const placeOfTap = () => [currentPage(), ...shownLayers()]
