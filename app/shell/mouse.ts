import { getTopLayer } from './overlays'

const draggable = '.van-picker-column, .van-swipe-cell, .van-swipe__track, .van-image-preview__swipe-item'

/** Distance in pixels that the mouse may move during a click. */
const clickTolerance = 5

/** Distance in pixels that turns a date wheel by one row. A notch of a mouse's wheel is longer, a touchpad's steps shorter. */
const wheelStep = 40

/** Lets people drag and turn with a mouse what Vant's components move only with a finger. */
export function supportMouse() {
  passDragsAsTouches()
  clearFields()
  turnDateWheels()
  scrollBesideApp()
}

/** Sends touch events to Vant's wheels, rows and pictures while a mouse drags them. */
function passDragsAsTouches() {
  let dragged: Element | null = null
  let start = { clientX: 0, clientY: 0 }
  let hasMoved = false

  function send(type: string, touches: { clientX: number; clientY: number }[]) {
    const target = dragged ?? document.body
    // Vant closes an open row when a touch begins elsewhere, and listens for that on the document. If later events
    // bubbled inside a page, they would also pull the page down and refresh it.
    const bubbles = type === 'touchstart' || !target.closest('.page')
    target.dispatchEvent(Object.assign(new Event(type, { bubbles, cancelable: true }), { touches }))
  }

  function release() {
    if (!dragged) return
    send('touchend', [])
    dragged = null
    // The click that ends a drag follows before any timer.
    setTimeout(() => (hasMoved = false))
  }

  window.addEventListener('pointerdown', ({ target, pointerType, button, clientX, clientY }) => {
    const part = target as Element
    if (pointerType !== 'mouse' || button) return
    // In text fields, dragging selects text.
    dragged = part.closest('input, textarea') ? null : part.closest(draggable)
    start = { clientX, clientY }
    send('touchstart', [start])
  })
  window.addEventListener('pointermove', ({ buttons, clientX, clientY }) => {
    if (!dragged) return
    // On Macs, Ctrl and a click open a menu, and `pointerup` never comes: the row would follow the mouse.
    if (!buttons) return release()
    hasMoved ||= Math.hypot(clientX - start.clientX, clientY - start.clientY) > clickTolerance
    if (hasMoved) send('touchmove', [{ clientX, clientY }])
  })
  window.addEventListener('pointerup', release)
  window.addEventListener('pointercancel', release)

  // Browsers would otherwise select the text under the mouse, or drag a picture out of the page.
  for (const type of ['selectstart', 'dragstart']) {
    window.addEventListener(type, (event) => dragged && event.preventDefault())
  }

  const ignoreAfterDrag = (click: MouseEvent) => {
    if (!hasMoved) return
    click.preventDefault()
    click.stopImmediatePropagation()
  }
  window.addEventListener('click', ignoreAfterDrag, { capture: true })
}

/** Empties a text field when a mouse clicks its ×. Vant heeds only touches there. */
function clearFields() {
  const clear = (event: MouseEvent) => {
    const cross = (event.target as Element).closest('.van-field__clear')
    if (!cross || event.button) return
    // The field would otherwise lose the focus: the × would vanish, and search boxes would search for the text.
    event.preventDefault()
    cross.dispatchEvent(Object.assign(new Event('touchstart', { cancelable: true }), { touches: [event] }))
  }
  window.addEventListener('mousedown', clear)
}

/** Turns the date wheel under the mouse when the mouse's own wheel turns. */
function turnDateWheels() {
  let distance = 0
  const turn = ({ target, deltaY }: WheelEvent) => {
    const chosen = (target as Element)
      .closest('.van-picker-column')
      ?.querySelector('.van-picker-column__item--selected')
    if (!chosen) return
    distance += deltaY
    if (Math.abs(distance) < wheelStep) return
    const next = distance > 0 ? chosen.nextElementSibling : chosen.previousElementSibling
    distance = 0
    if (next instanceof HTMLElement) next.click()
  }
  window.addEventListener('wheel', turn, { passive: true })
}

/** On wide screens, the app is a column. Beside it, the mouse's wheel scrolls what lies on top. */
function scrollBesideApp() {
  const canScroll = (part: Element) =>
    part.scrollHeight > part.clientHeight && /auto|scroll/.test(getComputedStyle(part).overflowY)
  const scroll = ({ clientX, deltaY, ctrlKey }: WheelEvent) => {
    const { left, right } = document.querySelector('#app')!.getBoundingClientRect()
    // With Ctrl, browsers zoom.
    if (ctrlKey || (clientX >= left && clientX < right)) return
    const top = getTopLayer()
    if (top) [top, ...top.querySelectorAll('*')].find(canScroll)?.scrollBy(0, deltaY)
  }
  window.addEventListener('wheel', scroll, { passive: true })
}
