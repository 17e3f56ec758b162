import { now, today } from '@/rules/dates'
import { currentDay, currentTime } from '../utils/currentDay'
import { HandledError } from '../utils/request'
import { shownLayers } from './overlays'
import { currentPage, refreshQuietly } from './stack'

const minute = 60_000

/**
 * People put the phone away for hours and find the app as they have left it: the page on top then shows what has changed
 * meanwhile. So does one that is in sight when a new day begins.
 */
export function refreshOnResume() {
  document.addEventListener('visibilitychange', look)
  setInterval(look, 5000)
}

let seenAt = Date.now()
/** A phone that has just woken often has no line: it tries twice. On a new day it does so again each minute. */
let triesLeft = 0
let triesSince = 0
let isAsking = false

async function look() {
  if (document.hidden) return
  const time = Date.now()
  const isNewDay = today() !== currentDay.value && time - triesSince > minute
  if (time - seenAt > minute || isNewDay) [triesSince, triesLeft] = [time, 2]
  seenAt = time
  // A sheet or dialog may have sent the person to the camera: nothing changes beneath until it has closed.
  if (shownLayers().length) return
  currentTime.value = now()
  // Below a form that asks for nothing, lists stay as they are: whether there is a line shows only when it has closed.
  if (!triesLeft || isAsking || !currentPage()?.onShow.length) return
  triesLeft--
  isAsking = true
  const error = await refreshQuietly().catch((error: unknown) => error)
  isAsking = false
  if (error instanceof HandledError && error.reason === 'network') return
  triesLeft = 0
  currentDay.value = today()
}
