import { currentPage } from './stack'

/** The second half of a double tap is meant for the page that the first half has left. Every other tap counts at once. */
export function ignoreSecondHalves() {
  let last = { page: currentPage(), time: 0, x: 0, y: 0 }

  const heed = (event: MouseEvent) => {
    if (!event.isTrusted) return
    const tap = { page: currentPage(), time: event.timeStamp, x: event.clientX, y: event.clientY }
    const isSecondHalf =
      tap.page !== last.page && tap.time - last.time < 350 && Math.hypot(tap.x - last.x, tap.y - last.y) < 30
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
