import { getOpenOverlays } from './overlays'
import { settledPage } from './stack'

/**
 * Ignores the second tap of a double tap if the first one has changed what is on screen: it was meant for what was
 * there before.
 */
export function ignoreStrayDoubleTaps() {
  let last = { layers: layersOnScreen(), time: -Infinity, x: 0, y: 0 }
  const isStray = (tap: typeof last) =>
    tap.time - last.time < 350 &&
    Math.hypot(tap.x - last.x, tap.y - last.y) < 30 &&
    (tap.layers.length !== last.layers.length || tap.layers.some((layer, depth) => layer !== last.layers[depth]))

  const heedClick = (event: MouseEvent) => {
    if (!event.isTrusted) return
    const tap = { layers: layersOnScreen(), time: event.timeStamp, x: event.clientX, y: event.clientY }
    if (!isStray(tap)) last = tap
    else {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  }
  window.addEventListener('click', heedClick, { capture: true })

  // Vant's picture viewer reacts to touch events instead of clicks: hide those of an ignored tap from it, too. The
  // browser still gets them, so people can scroll.
  let isIgnored = false
  const heedTouch = (event: TouchEvent) => {
    if (event.type === 'touchstart') {
      const { clientX: x, clientY: y } = event.touches[0]!
      isIgnored = isStray({ layers: layersOnScreen(), time: event.timeStamp, x, y })
    }
    if (isIgnored) event.stopImmediatePropagation()
  }
  for (const type of ['touchstart', 'touchmove', 'touchend', 'touchcancel'] as const) {
    window.addEventListener(type, heedTouch, { capture: true, passive: true })
  }

  // Never ignores the next tap after typing: people who type know what is on screen.
  window.addEventListener('input', () => (last.time = -Infinity), { capture: true })
}

const layersOnScreen = () => [settledPage(), ...getOpenOverlays()]
