import { onOverlayMove } from './overlays'

/**
 * After each tap, an invisible cover waits at its place. When something new appears on the screen, the cover catches taps
 * there for a moment: they were meant for what was there before.
 */
const cover = document.body.appendChild(document.createElement('div'))
cover.className = 'tapped-place'
// Without a click handler, browsers would pass taps near the cover's edge on to a neighbour.
cover.addEventListener('click', () => {})

const show = (milliseconds: number) => cover.animate({ visibility: ['visible', 'visible'] }, milliseconds)

/** When the cover over something new last ended, on the clock of events' `timeStamp`. */
let endedAt = 0

export function coverTappedPlace(milliseconds = 300) {
  const animation = show(milliseconds)
  animation.onfinish = () => (endedAt = Math.max(endedAt, Number(animation.startTime) + milliseconds))
}
/** Catches taps everywhere for half a second: a question has replaced another one that somebody may be about to answer. */
export function coverScreen() {
  const frame = { visibility: 'visible', left: 0, top: 0, width: '100vw', height: '100vh', margin: 0 }
  cover.animate([frame, frame], 500)
}
/** Whether something new has just appeared. */
export const isCovering = () => cover.getAnimations().length > 0

function follow({ isTrusted, detail, clientX, clientY, target }: MouseEvent) {
  // Clicks without `detail` come from keys, and have no place.
  if (!isTrusted || !detail) return
  Object.assign(cover.style, { left: `${clientX}px`, top: `${clientY}px` })
  // On slow phones, the next tap may come before the screen shows what this one has done.
  show(50)
  const button = (target as Element).closest('button, a, [tabindex]')
  // If the button has deleted its row, the next row's button may have moved to its place.
  setTimeout(() => button?.isConnected === false && coverTappedPlace())
}
addEventListener('click', follow, { capture: true })

let isLate = false
/** Catches a tap that began while the cover was there, but that a slow phone handles only now. */
function catchLateTap({ type, timeStamp }: PointerEvent) {
  // In some browsers, `timeStamp` counts from another moment.
  if (type === 'pointerdown') isLate = timeStamp < endedAt && timeStamp > endedAt - 2000
  if (isLate) show(50)
}
for (const type of ['pointerdown', 'pointerup'] as const) addEventListener(type, catchLateTap, { capture: true })

// A second tap mustn't answer a question that nobody has read.
onOverlayMove((part) => coverTappedPlace(part.matches('.van-dialog[class*="-enter-"]') ? 500 : 300))
