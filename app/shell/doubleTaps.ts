import { endedWork } from './busy'
import { isPress } from './keyboard'
import { getOpenOverlays } from './overlays'
import { settledPage } from './stack'

/** A place far from every tap. */
const nowhere = { x: Infinity, y: Infinity }

/**
 * Ignores the second tap of a double tap if the first one has changed what is on screen: it was meant for what was
 * there before.
 */
export function ignoreStrayDoubleTaps() {
  let last = { layers: layersOnScreen(), time: 0, ...nowhere }
  function isStray(tap: typeof last, target: EventTarget | null) {
    const hasChanged =
      tap.layers.length !== last.layers.length || tap.layers.some((layer, depth) => layer !== last.layers[depth])
    if (!hasChanged || Math.hypot(tap.x - last.x, tap.y - last.y) > 30) return false
    const pause = tap.time - last.time
    const decision = (target as Element).closest<HTMLElement>('.decision-form')
    if (!decision) return pause < 350
    // Nobody can undo a decision: its buttons must have been on screen for a while, however slowly they have loaded.
    return Math.min(pause, performance.now() - Number(decision.dataset.shownSince)) < 1500
  }

  const heedTap = (event: MouseEvent | KeyboardEvent) => {
    if (!event.isTrusted) return
    // All keys count as the same place. A click that a key has caused has no `detail`.
    const { x, y } = event instanceof MouseEvent && event.detail ? event : { x: 0, y: 0 }
    const tap = { layers: layersOnScreen(), time: event.timeStamp, x, y }
    if (!isStray(tap, event.target)) last = tap
    else {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  }
  window.addEventListener('click', heedTap, { capture: true })

  // Vant's picture viewer reacts to touch events instead of clicks: hide those of an ignored tap from it, too. The
  // browser still gets them, so people can scroll.
  let isIgnored = false
  const heedTouch = (event: TouchEvent) => {
    if (event.type === 'touchstart') {
      const { clientX: x, clientY: y } = event.touches[0]!
      isIgnored = isStray({ layers: layersOnScreen(), time: event.timeStamp, x, y }, event.target)
    }
    if (isIgnored) event.stopImmediatePropagation()
  }
  for (const type of ['touchstart', 'touchmove', 'touchend', 'touchcancel'] as const) {
    window.addEventListener(type, heedTouch, { capture: true, passive: true })
  }

  // Never ignores the next tap after typing or moving the focus: people who do so know what is on screen.
  const forgetTap = () => Object.assign(last, nowhere)
  window.addEventListener('input', forgetTap, { capture: true })
  window.addEventListener('keydown', (event) => (isPress(event) ? heedTap(event) : forgetTap()), { capture: true })
}

const layersOnScreen = () => [
  settledPage(),
  document.querySelector('.page:not(.under) .decision-form'),
  // A second tap would repeat what has just been saved, even if the page looks the same.
  endedWork,
  ...getOpenOverlays(),
]
