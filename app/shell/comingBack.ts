import { today } from '@/rules/dates'
import { currentDay } from '../utils/currentDay'
import { HandledError } from '../utils/request'
import { shownLayers } from './overlays'
import { currentPage, refreshQuietly } from './stack'

const minute = 60_000

/**
 * People put the phone away for hours and find the app as they have left it: the page on top then shows what has changed
 * meanwhile. So does one that is in sight when a new day begins.
 */
export function refreshOnComingBack() {
  document.addEventListener('visibilitychange', look)
  setInterval(look, 5000)
}

let seenAt = Date.now()
let dueSince = 0
/** A phone that has just woken often has no line: it gets a second one. */
let triesLeft = 0
let isAsking = false

async function look() {
  if (document.hidden) return
  const now = Date.now()
  const isNewDay = today() !== currentDay.value && now - dueSince > minute
  if (now - seenAt > minute || isNewDay) [dueSince, triesLeft] = [now, 2]
  seenAt = now
  // Nothing changes beneath a sheet or dialog, which may have sent the person to the camera: its turn is when that has closed.
  if (!triesLeft || isAsking || !currentPage() || shownLayers().length) return
  triesLeft--
  isAsking = true
  const error = await refreshQuietly().catch((error: unknown) => error)
  isAsking = false
  if (error instanceof HandledError && error.reason === 'network') return
  triesLeft = 0
  currentDay.value = today()
}
